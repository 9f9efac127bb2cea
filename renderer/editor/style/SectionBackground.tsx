/*
 * Lets a section choose its background from a row of tiles and adjust the one in effect. Search
 * words and tile size belong to the caller and come back through onBrowse, while the kind in sight
 * is local state. Choices and adjustments leave through onChange as a whole section style, built
 * from the present one, so that its text, layout and transition survive. The library has to be
 * loaded before the row is built, and the row draws no more of the library than its window asks
 * for.
 */
import { ArrowUpOutlined, SearchOutlined, StopOutlined } from '@ant-design/icons'
import { Input, Spin, Tabs } from 'antd'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { RANGES } from '../../../bridge/checks/limits'
import type { BackgroundResource, ResourceType } from '../../../bridge/records/resources'
import type { BackgroundConfig, PartialSlideStyle } from '../../../bridge/records/style'
import { BackgroundTile, tileWidth } from '../../backgrounds/BackgroundTile'
import { useBackgroundName } from '../../backgrounds/LibraryTile'
import { resolveBackgroundResource } from '../../backgrounds/resolve-background'
import { ThumbnailImage } from '../../backgrounds/ThumbnailImage'
import { useThumbnailUrl } from '../../backgrounds/thumbnail-url'
import type { BackgroundLibrary } from '../../backgrounds/use-backgrounds'
import { useRowWindow } from '../../backgrounds/use-tile-window'
import { AmountField, PlainSlider } from '../../ui/controls'
import styles from './SectionBackground.module.css'
import {
  type Adjustments,
  adjustBackground,
  adjustmentsOf,
  shownBackground,
  withInheritedBackground,
} from './section-background'

/** What is looked for among the backgrounds of each kind, and how large they show. */
export interface SectionBrowsing extends Readonly<Record<ResourceType, string>> {
  /**
   * Also the base for the tile width, so changing it changes how many tiles fit in the row.
   */
  readonly tileHeight: number
}

export interface SectionBackgroundProps {
  /** the background of the item */
  readonly inherited: BackgroundConfig | null
  /**
   * Its background key has three states: absent follows the item, null means none, and an object
   * is the section's own. Absent and null must not be mixed up, since they mark different tiles.
   */
  readonly sectionStyle: PartialSlideStyle | undefined
  onChange(style: PartialSlideStyle | undefined): void
  readonly library: BackgroundLibrary
  readonly browsing: SectionBrowsing
  onBrowse(browsing: SectionBrowsing): void
}

/** the inherited background, and none */
const FIXED_TILES = 2

/**
 * Sets the order of the two kind tabs; the first one matches the kind that Choice starts with.
 */
const KINDS: readonly ResourceType[] = ['video', 'image']

/** A section follows the background of its item, has none, or has one of its own. */
export function SectionBackground(props: SectionBackgroundProps) {
  // Choice is a component of its own so that its hooks, above all the row window with its ref,
  // start when the row is really there. If loading turns true again, Choice is unmounted and the
  // kind returns to 'video', while search words and tile size stay with the caller.
  return props.library.loading ? <Spin size="small" className={styles.loading} /> : <Choice {...props} />
}

function Choice(props: SectionBackgroundProps) {
  const { inherited, sectionStyle, onChange, library, browsing, onBrowse } = props
  const { tileHeight } = browsing
  const { t } = useTranslation('editor')
  const [type, setType] = useState<ResourceType>('video')
  const toThumbnailUrl = useThumbnailUrl()
  const nameOf = useBackgroundName()

  // Each kind has its own search word, so switching from video to image brings back what was last
  // typed there.
  const resources = offered(library, type, browsing[type])
  const row = useRef<HTMLDivElement>(null)
  const width = tileWidth(tileHeight)
  // Limits the drawn tiles to a range of the offered list, with a spacer before and after in place
  // of those left out. With first 10 and end 20 out of 50, the tiles at positions 10 to 19 are
  // drawn and both spacers appear. The two fixed tiles are drawn in any case and are not counted
  // in that range, so the hook is told of them.
  const tiles = useRowWindow(row, resources.length, width, FIXED_TILES)

  const own = sectionStyle?.background
  // What the section really shows, be it its own or the item's. The adjustments appear just for an
  // image or a video.
  const shown = shownBackground(sectionStyle, inherited)
  // Looked up in library.resources and not in the searched list, so typing a search word or
  // switching the kind does not alter it. If the chosen background is not among the tiles offered,
  // no tile is marked.
  const chosenId = resolveBackgroundResource(own, library.resources)?.id
  // Replaces the background object as a whole, so adjustments made to an earlier background of the
  // section are not carried over to the new one. The resource's localPath is stored as path and
  // its id as resourceId. The type comes from the resource here and hides the state of the same
  // name.
  const choose = ({ type, localPath, id }: BackgroundResource) =>
    onChange({ ...sectionStyle, background: { type, path: localPath, resourceId: id } })
  const searchLabel = t(
    type === 'video' ? 'stylePanel.searchVideoPlaceholder' : 'stylePanel.searchImagePlaceholder',
  )

  return (
    <div className={styles.tab}>
      <div className={styles.tools}>
        <Tabs
          size="small"
          activeKey={type}
          onChange={(key) => setType(key as ResourceType)}
          items={KINDS.map((key) => ({
            key,
            label: t(key === 'video' ? 'stylePanel.tabVideo' : 'stylePanel.tabImage'),
          }))}
        />
        <div className={styles.size} title={t('stylePanel.thumbnailSize')}>
          <PlainSlider
            label={t('stylePanel.thumbnailSize')}
            min={40}
            max={160}
            value={tileHeight}
            onChange={(height) => onBrowse({ ...browsing, tileHeight: height })}
          />
        </div>
        <Input
          size="small"
          allowClear
          className={styles.search}
          prefix={<SearchOutlined />}
          placeholder={searchLabel}
          aria-label={searchLabel}
          value={browsing[type]}
          onChange={(event) => onBrowse({ ...browsing, [type]: event.target.value })}
        />
      </div>
      <div ref={row} className={styles.tiles}>
        <BackgroundTile
          label={t('stylePanel.inherit')}
          height={tileHeight}
          isChosen={own === undefined}
          onChoose={() => onChange(withInheritedBackground(sectionStyle))}
        >
          <ArrowUpOutlined />
        </BackgroundTile>
        <BackgroundTile
          label={t('stylePanel.none')}
          height={tileHeight}
          isChosen={own === null}
          onChoose={() => onChange({ ...sectionStyle, background: null })}
        >
          <StopOutlined />
        </BackgroundTile>
        {tiles.first > 0 && <span style={tiles.before} />}
        {resources.slice(tiles.first, tiles.end).map((resource) => (
          <BackgroundTile
            key={resource.id}
            label={nameOf(resource)}
            height={tileHeight}
            isChosen={resource.id === chosenId}
            onChoose={() => choose(resource)}
          >
            <ThumbnailImage src={toThumbnailUrl(resource)} alt="" width={width} height={tileHeight} />
          </BackgroundTile>
        ))}
        {tiles.end < resources.length && <span style={tiles.after} />}
      </div>
      {(shown?.type === 'image' || shown?.type === 'video') && (
        <Enhancement
          isInherited={own === undefined}
          adjustments={adjustmentsOf(shown)}
          onChange={(changes) => onChange(adjustBackground(sectionStyle, inherited, changes))}
        />
      )}
    </div>
  )
}

/** Backgrounds that are still in the cloud are fetched where the item gets its own. */
function offered({ images, videos }: BackgroundLibrary, type: ResourceType, keyword: string) {
  // Both sides are put in lower case, so 'SEA' finds 'Seaside.jpg'. An empty keyword keeps every
  // name.
  const wanted = keyword.toLowerCase()
  // A cloud background passes only with the status 'downloaded'; the status of other sources is
  // not looked at. The name test applies to both.
  return (type === 'video' ? videos : images).filter(
    ({ source, downloadStatus, filename }) =>
      (source !== 'cloud' || downloadStatus === 'downloaded') && filename.toLowerCase().includes(wanted),
  )
}

interface EnhancementProps {
  /**
   * Adds a note to the heading while the values still come from the item.
   */
  readonly isInherited: boolean
  readonly adjustments: Adjustments
  /**
   * Receives the one field that changed, such as { blur: 4 }. The parent passes it to
   * adjustBackground along with the inherited background, because a section that follows its item
   * has no background of its own to start from.
   */
  onChange(changes: Partial<Adjustments>): void
}

function Enhancement({ isInherited, adjustments, onChange }: EnhancementProps) {
  const { t } = useTranslation('editor')
  const { overlay, blur, brightness } = adjustments
  const heading = t('stylePanel.backgroundEnhance')
  return (
    <section className={styles.enhancement} aria-label={heading}>
      <h3>{isInherited ? `${heading} (${t('stylePanel.overrideInherit')})` : heading}</h3>
      <AmountField
        label={t('stylePanel.overlay')}
        min={0}
        max={80}
        unit="%"
        value={overlay}
        usual={0}
        onChange={(overlay) => onChange({ overlay })}
      />
      <AmountField
        label={t('stylePanel.blur')}
        min={0}
        max={RANGES.pictureBlur.max}
        unit="px"
        value={blur}
        usual={0}
        onChange={(blur) => onChange({ blur })}
      />
      <AmountField
        label={t('stylePanel.brightness')}
        min={20}
        max={150}
        unit="%"
        value={brightness}
        usual={100}
        onChange={(brightness) => onChange({ brightness })}
      />
    </section>
  )
}
