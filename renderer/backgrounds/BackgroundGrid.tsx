import { StopOutlined } from '@ant-design/icons'
import { Button, Empty } from 'antd'
import { memo, useEffect, useMemo, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import type { BackgroundResource, BackgroundSort, ResourceType } from '../../bridge/records'
import { isCloudThere, useNetworkStore } from '../system/network-store'
import i18n from '../texts'
import { inScriptOf } from '../texts/traditional'
import { Notice } from '../ui/Notice'
import styles from './BackgroundGrid.module.css'
import { BackgroundTile, tileSize } from './BackgroundTile'
import { type LibraryActions, LibraryTile } from './LibraryTile'
import type { BackgroundLibrary } from './use-backgrounds'
import { useTileWindow } from './use-tile-window'

interface BackgroundGridProps {
  readonly type: ResourceType
  readonly library: BackgroundLibrary
  readonly keyword: string
  readonly tileHeight: number
  readonly hasBackground: boolean
  /** the library's record of the background in use */
  readonly chosenId: string | undefined
  readonly importedId: string | undefined
  /** nothing stands for no background */
  onChoose(resource?: BackgroundResource): void
  onEditMetadata?(resource: BackgroundResource): void
}

/** All pictures or all videos of the library, and the tile that takes the background away. */
export const BackgroundGrid = memo(function BackgroundGrid(props: BackgroundGridProps) {
  const { type, library, keyword, tileHeight, hasBackground, chosenId, importedId, onChoose } = props
  const { t } = useTranslation('editor')
  const all = type === 'image' ? library.images : library.videos
  const chosenTile = useRef<HTMLDivElement>(null)
  const firstTile = useRef<HTMLDivElement>(null)
  useShownOnce(chosenTile, chosenId)
  useBeginning(firstTile, keyword, library.sort)

  const actions = useActions(library)
  const shown = useMemo(() => all.filter((resource) => filterByKeyword(resource, keyword)), [all, keyword])
  const grid = useRef<HTMLDivElement>(null)
  // The tile for no background is the first one.
  const tiles = useTileWindow(grid, all.length === 0 ? 0 : shown.length + 1, tileSize(tileHeight))

  if (all.length === 0) return <EmptyLibrary type={type} library={library} />
  return (
    <div ref={grid} className={styles.grid} style={tiles.style}>
      <div ref={firstTile} className={styles.place} style={tiles.placeOf(0)}>
        <BackgroundTile
          label={t('stylePanel.none')}
          height={tileHeight}
          isChosen={!hasBackground}
          onChoose={() => onChoose()}
        >
          <StopOutlined />
        </BackgroundTile>
      </div>
      {shown.map((resource, index) => {
        // These two are looked for wherever they stand.
        const isWanted = resource.id === importedId || resource.id === chosenId
        if (!isWanted && !tiles.isNear(index + 1)) return null
        return (
          <div
            key={resource.id}
            ref={resource.id === importedId ? reveal : resource.id === chosenId ? chosenTile : undefined}
            className={styles.place}
            style={tiles.placeOf(index + 1)}
          >
            <LibraryTile
              resource={resource}
              actions={actions}
              progress={library.downloadProgress[resource.id]}
              failure={library.downloadFailures[resource.id]}
              height={tileHeight}
              isChosen={resource.id === chosenId}
              onChoose={onChoose}
              onEditMetadata={props.onEditMetadata}
            />
          </div>
        )
      })}
    </div>
  )
})

/** The same object while the library is only loaded anew or something is on its way, so that the tiles stay as they are. */
function useActions(library: BackgroundLibrary): LibraryActions {
  const { downloadResource, setResourceFavorite, markCloudResourceDeleted, reload } = library
  return useMemo(
    () => ({ downloadResource, setResourceFavorite, markCloudResourceDeleted, reload }),
    [downloadResource, setResourceFavorite, markCloudResourceDeleted, reload],
  )
}

const reveal = (tile: HTMLElement | null) => tile?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })

export function filterByKeyword({ filename, metadata }: BackgroundResource, keyword: string): boolean {
  const wanted = keyword.toLowerCase()
  const { nameZh = '', nameEn = '', keywordsZh = [], keywordsEn = [] } = metadata ?? {}
  return [filename, nameZh, nameEn, ...keywordsZh, ...keywordsEn].some(
    (text) =>
      text.toLowerCase().includes(wanted) || inScriptOf(i18n.language, text).toLowerCase().includes(wanted),
  )
}

/**
 * Brings the chosen tile into view once; after that the operator decides where the list stands. The first choice
 * after none counts anew: the adjustments come up beside the list, which gets narrower and moves its tiles.
 */
function useShownOnce(tile: React.RefObject<HTMLElement | null>, chosenId: string | undefined): void {
  const wasShown = useRef(false)
  useEffect(() => {
    if (chosenId === undefined) wasShown.current = false
    if (wasShown.current || !tile.current) return
    wasShown.current = true
    reveal(tile.current)
  }, [chosenId, tile])
}

/** What a search finds, and a new order, are read from their beginning. */
function useBeginning(
  tile: React.RefObject<HTMLElement | null>,
  keyword: string,
  sort: BackgroundSort,
): void {
  const shownSort = useRef(sort)
  useEffect(() => {
    if (!keyword && sort === shownSort.current) return
    shownSort.current = sort
    tile.current?.scrollIntoView({ block: 'nearest' })
  }, [tile, keyword, sort])
}

function EmptyLibrary({ type, library }: Pick<BackgroundGridProps, 'type' | 'library'>) {
  const { t } = useTranslation(['editor', 'common'])
  const isOnline = useNetworkStore(isCloudThere)
  if (library.error) {
    return (
      <p className={styles.failure} role="alert">
        {library.error}
        <Button size="small" onClick={library.reload}>
          {t('common:retry')}
        </Button>
      </p>
    )
  }
  if (!isOnline) {
    return (
      <Notice tone="warning" title={t('stylePanel.networkRequiredMessage')}>
        {t('stylePanel.networkRequiredDesc')}
      </Notice>
    )
  }
  return (
    <Empty
      image={Empty.PRESENTED_IMAGE_SIMPLE}
      description={t(type === 'image' ? 'stylePanel.noImages' : 'stylePanel.noVideos')}
    />
  )
}
