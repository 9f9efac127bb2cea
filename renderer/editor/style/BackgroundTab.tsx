/*
 * Shows the background library as a video and an image grid with search, and turns a click on a
 * tile into a whole new style. A resource that is here already is applied at once, with its best
 * preset if it has one. One that is still in the cloud is remembered in `awaited`, and an effect
 * chooses it when the library's list shows that it has arrived, provided the panel still styles
 * the same item and output. Overlay, blur and brightness of a picture or video are changed below
 * the grids and merged into the background.
 */
import { EllipsisOutlined, ImportOutlined, SearchOutlined } from '@ant-design/icons'
import { Button, Input, Popover, Select, Spin, Tabs } from 'antd'
import { useCallback, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { RANGES } from '../../../bridge/checks/limits'
import type {
  BackgroundConfig,
  BackgroundResource,
  BackgroundSort,
  ImportedBackground,
  ResourceType,
  SlideStyle,
} from '../../../bridge/records'
import { BackgroundGrid } from '../../backgrounds/BackgroundGrid'
import { isInCloud } from '../../backgrounds/is-in-cloud'
import { resolveBackgroundResource } from '../../backgrounds/resolve-background'
import type { BackgroundLibrary } from '../../backgrounds/use-backgrounds'
import { useProgramStore } from '../../program/store'
import { ColorField, SliderField, ToggleField } from '../../ui/controls'
import { ESCAPE_PRIORITY } from '../../ui/escape-chain'
import { Field } from '../../ui/Field'
import { IconButton } from '../../ui/IconButton'
import { useNewest } from '../../ui/use-newest'
import { usePopup } from '../../ui/use-popup'
import styles from './BackgroundTab.module.css'
import { useStylePresets } from './presets'

interface BackgroundTabProps {
  /** the whole style in effect */
  readonly value: SlideStyle
  /** takes the whole new style */
  onChange(style: SlideStyle): void
  readonly library: BackgroundLibrary
  onImport(): void
  /** the last import; its tile comes into view */
  readonly imported?: ImportedBackground
  /** Without it the tiles have no button for it. */
  onEditMetadata?(resource: BackgroundResource): void
}

/** Chooses what stands behind the words, and calms it where the words need that. */
export function BackgroundTab(props: BackgroundTabProps) {
  const { value, onChange, library, imported, onImport, onEditMetadata } = props
  const { t } = useTranslation('editor')
  const { bestPreset, applyPreset } = useStylePresets({ value, onChange })
  const { background } = value
  // Read on the first drawing only: an image opens the image grid; a video, a colour or no
  // background opens the video grid. A background chosen later doesn't switch the grid.
  const [type, setType] = useState<ResourceType>(background?.type === 'image' ? 'image' : 'video')
  const [keyword, setKeyword] = useState('')
  const [tileHeight, setTileHeight] = useState(80)
  const [shownImport, setShownImport] = useState(imported)
  // Set while drawing, so React starts again with the new state before the grids are drawn.
  // `shownImport` has to be set along with the rest, or the condition would stay true and the
  // drawing would never end. The keyword is emptied because it could hide the new tile. An import
  // that is there when the tab first opens counts as shown and doesn't switch the grid.
  if (imported && imported !== shownImport) {
    setShownImport(imported)
    setType(imported.type)
    setKeyword('')
  }

  // At most one background is waited for. It is a ref because a change to it has nothing to
  // redraw.
  const awaited = useRef<Awaited>(undefined)
  const choose = useChoice((resource) => {
    // Every choice ends an earlier wait. Otherwise a slow download could replace what was clicked
    // after it.
    awaited.current = undefined
    if (!resource) {
      onChange({ ...value, background: null })
      return
    }
    // The style stays untouched until the file has arrived; only the id and the place of the click
    // are kept.
    if (isInCloud(resource)) {
      awaited.current = { id: resource.id, place: describePlace() }
      return
    }
    // A fresh background with these three fields: without a preset, the overlay, blur and
    // brightness of the one before are not carried over. With a preset, both go through
    // `applyPreset` in one call.
    const chosen = { type: resource.type, path: resource.localPath, resourceId: resource.id }
    const preset = bestPreset(resource.stylePresets)
    if (preset) applyPreset(preset, chosen)
    else onChange({ ...value, background: chosen })
  })

  useEffect(() => {
    // With nothing awaited the id is undefined and matches no resource, so the effect ends here.
    // It also ends while the file is still in the cloud, and the wait goes on until the list
    // changes again.
    const arrived = library.resources.find(({ id }) => id === awaited.current?.id)
    if (!arrived || isInCloud(arrived)) return
    // Clicked for one slide and arrived after a move to another, the background is dropped instead
    // of landing on the wrong slide. The wait ends either way.
    if (awaited.current?.place === describePlace()) choose(arrived)
    awaited.current = undefined
  }, [library.resources, choose])

  useEffect(() => {
    // Somebody who was told that it failed has gone on: it must not come up by itself when another try brings it.
    if (awaited.current && awaited.current.id in library.downloadFailures) awaited.current = undefined
  }, [library.downloadFailures])

  // The spinner stands in for the first load only; during a reload the tiles stay. This return
  // must come after the hooks above, since React needs the same hooks at each drawing.
  if (library.loading && library.resources.length === 0) {
    return <Spin size="small" className={styles.loading} />
  }
  const chosenId = resolveBackgroundResource(background, library.resources)?.id
  // Each tab has a grid for its own type, while keyword, tile height and chosen tile are shared.
  // The parameter hides the state of the same name, which only says which tab is open.
  const gridOf = (type: ResourceType) => (
    <BackgroundGrid
      type={type}
      library={library}
      keyword={keyword}
      tileHeight={tileHeight}
      hasBackground={Boolean(background?.path)}
      chosenId={chosenId}
      importedId={imported?.id}
      onChoose={choose}
      onEditMetadata={onEditMetadata}
    />
  )

  return (
    <div className={styles.tab}>
      <div className={styles.library}>
        <div className={styles.tools}>
          <Input
            size="small"
            className={styles.search}
            prefix={<SearchOutlined />}
            allowClear
            placeholder={t('stylePanel.searchPlaceholder')}
            aria-label={t('stylePanel.searchPlaceholder')}
            value={keyword}
            onChange={(event) => setKeyword(event.target.value)}
          />
          <MoreMenu
            library={library}
            tileHeight={tileHeight}
            onTileHeightChange={setTileHeight}
            onImport={onImport}
          />
        </div>
        <Tabs
          classNames={{ root: styles.tabs, header: styles.header, body: styles.body }}
          size="small"
          activeKey={type}
          onChange={(key) => setType(key as ResourceType)}
          items={[
            { key: 'video', label: t('stylePanel.tabVideo'), children: gridOf('video') },
            { key: 'image', label: t('stylePanel.tabImage'), children: gridOf('image') },
          ]}
        />
      </div>
      {(background?.type === 'image' || background?.type === 'video') && (
        <Adjustments
          background={background}
          onChange={(fields) => onChange({ ...value, background: { ...background, ...fields } })}
        />
      )}
    </div>
  )
}

/** A background that was clicked in the cloud: it is chosen when it has arrived, for what was styled at the click. */
interface Awaited {
  readonly id: string
  /**
   * What `describePlace` returned at the click, to be compared with its result on arrival.
   */
  readonly place: string
}

/** The item and the output that the panel styles. */
function describePlace(): string {
  // Reads the store at the moment of the call, not at the last drawing. A draft counts before the
  // current slide, as it does in `routeStyle`. JSON makes two places comparable as plain strings,
  // and an absent id becomes `null`, so an empty programme has a place as well.
  const { creationDraft, program, currentIndex, activeProfileId } = useProgramStore.getState()
  return JSON.stringify([creationDraft?.id ?? program[currentIndex]?.id, activeProfileId])
}

/**
 * Called without a resource, it takes the background away.
 */
type Choose = (resource?: BackgroundResource) => void

/** One function for as long as the tab lives, so that a slider beside the tiles doesn't draw them all again. */
function useChoice(choose: Choose): Choose {
  // The returned function stays the same, but goes through `newest.current` at each call and so
  // works with the latest `value`. A closure kept from an earlier drawing would write an old style
  // back. The steady identity also keeps the arrival effect from running at every drawing.
  const newest = useNewest(choose)
  return useCallback((resource) => newest.current(resource), [newest])
}

/**
 * The order of the keys is the order in the menu. `satisfies` checks them against `BackgroundSort`
 * but keeps the literal names, from which `SortOrder` is made.
 */
const SORT_ORDERS = {
  'favorite-desc': 'stylePanel.sortFavoriteFirst',
  'score-desc': 'stylePanel.sortScoreDesc',
  'name-asc': 'stylePanel.sortNameAsc',
  'name-desc': 'stylePanel.sortNameDesc',
  recent: 'stylePanel.sortRecent',
  oldest: 'stylePanel.sortOldest',
} as const satisfies Partial<Record<BackgroundSort, string>>
type SortOrder = keyof typeof SORT_ORDERS

interface MoreMenuProps {
  readonly library: BackgroundLibrary
  readonly tileHeight: number
  onTileHeightChange(height: number): void
  onImport(): void
}

/** What is needed now and then: importing, and how the library is shown. */
function MoreMenu({ library, tileHeight, onTileHeightChange, onImport }: MoreMenuProps) {
  const { t } = useTranslation(['editor', 'common'])
  // The menu and the sort list inside it have separate open states, so the list can close while
  // the menu stays.
  const menu = usePopup(ESCAPE_PRIORITY.DROPDOWN + 1)
  const orders = usePopup()
  // The popover's open state is controlled, so a click on a button inside doesn't close it; that
  // has to be done here.
  const startImport = () => {
    menu.onOpenChange(false)
    onImport()
  }
  return (
    <Popover
      {...menu}
      trigger="click"
      placement="bottomRight"
      content={
        <div className={styles.menu}>
          <Button icon={<ImportOutlined aria-hidden />} block onClick={startImport}>
            {t('stylePanel.importCustomBg')}
          </Button>
          <SliderField
            label={t('stylePanel.thumbnailSize')}
            min={80}
            max={320}
            value={tileHeight}
            text={`${tileHeight}px`}
            onChange={onTileHeightChange}
          />
          <Field isQuiet label={t('stylePanel.sortBy')}>
            <Select<BackgroundSort>
              {...orders}
              size="small"
              aria-label={t('stylePanel.sortBy')}
              value={library.sort}
              onChange={library.setSort}
              options={(Object.keys(SORT_ORDERS) as SortOrder[]).map((value) => ({
                value,
                label: t(SORT_ORDERS[value]),
              }))}
            />
          </Field>
          <ToggleField
            label={t('stylePanel.favoritesOnly')}
            checked={library.filter.favoritesOnly ?? false}
            onChange={(favoritesOnly) => library.setFilter({ favoritesOnly })}
          />
        </div>
      }
    >
      <span>
        <IconButton
          label={t('common:setting')}
          icon={<EllipsisOutlined aria-hidden />}
          aria-expanded={menu.open}
        />
      </span>
    </Popover>
  )
}

interface AdjustmentsProps {
  readonly background: BackgroundConfig
  onChange(fields: Partial<BackgroundConfig>): void
}

function Adjustments({ background, onChange }: AdjustmentsProps) {
  const { t } = useTranslation('editor')
  // These values are only shown, not stored: a field enters the style when its control is moved.
  // With nothing stored, moving the blur to 12 reports `{ blur: 12 }`, and the tab adds that to
  // the background while the other fields stay absent.
  const { overlay = 0, overlayColor = '#000000', blur = 0, brightness = 100 } = background
  return (
    <section className={styles.adjustments} aria-label={t('stylePanel.backgroundAdjust')}>
      <h4>{t('stylePanel.backgroundAdjust')}</h4>
      <SliderField
        label={t('stylePanel.overlay')}
        min={0}
        max={80}
        value={overlay}
        text={`${overlay}%`}
        onChange={(value) => onChange({ overlay: value })}
      />
      <ColorField
        label={t('metadata.overlayColor')}
        value={overlayColor}
        onChange={(color) => onChange({ overlayColor: color })}
      />
      <SliderField
        label={t('stylePanel.blur')}
        min={0}
        max={RANGES.pictureBlur.max}
        value={blur}
        text={`${blur}px`}
        onChange={(value) => onChange({ blur: value })}
      />
      <SliderField
        label={t('stylePanel.brightness')}
        min={20}
        max={150}
        value={brightness}
        text={`${brightness}%`}
        onChange={(value) => onChange({ brightness: value })}
      />
    </section>
  )
}
