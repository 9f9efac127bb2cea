/*
 * Draws one background of the library as a memoised tile and turns a press into choosing it,
 * fetching it from the cloud, or both. LibraryTile reduces the record and the caller's progress
 * and failure to one state object, which the hint and the signs over the picture share, so that
 * they can't disagree. The caller owns the list and its downloads: actions go out through the
 * props, and their results come back as a new record, progress or failure. The comparison given to
 * memo decides which of these redraw the tile.
 */
import {
  CloudDownloadOutlined,
  DeleteOutlined,
  EditOutlined,
  FileExclamationOutlined,
  LoadingOutlined,
  StarFilled,
  StarOutlined,
} from '@ant-design/icons'
import { App, Popconfirm } from 'antd'
import { memo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { BackgroundResource } from '../../bridge/records'
import { sameJson } from '../program/plain-data'
import { resourcesAPI } from '../system/resources'
import { inScriptOf } from '../texts/traditional'
import { usePopup } from '../ui/use-popup'
import { BackgroundTile, tileWidth } from './BackgroundTile'
import { canEditMetadata } from './can-edit'
import { isInCloud } from './is-in-cloud'
import styles from './LibraryTile.module.css'
import { ThumbnailImage } from './ThumbnailImage'
import { useThumbnailUrl } from './thumbnail-url'
import type { BackgroundLibrary } from './use-backgrounds'
import { useTurn } from './use-turn'

/** What a background is called in the interface's language, as far as it has a name there. */
export function useBackgroundName(): (resource: BackgroundResource) => string {
  // The hook gives back a function, so that one call of the hook can name many resources, also
  // inside callbacks.
  const { i18n } = useTranslation()
  // Tries nameEn in an English interface, then nameZh, then the file name. An empty name counts as
  // none, because the checks go by truthiness.
  return ({ metadata, filename, source, spaceId }) => {
    if (i18n.language === 'en' && metadata?.nameEn) return metadata.nameEn
    const name = metadata?.nameZh || filename
    // What people wrote themselves stays as they wrote it.
    return source === 'user' || spaceId ? name : inScriptOf(i18n.language, name)
  }
}

/** What can be done with a background of the library. */
export type LibraryActions = Pick<
  BackgroundLibrary,
  'downloadResource' | 'setResourceFavorite' | 'markCloudResourceDeleted' | 'reload'
>

interface LibraryTileProps {
  readonly resource: BackgroundResource
  readonly actions: LibraryActions
  /** percent, while it is being fetched */
  readonly progress: number | undefined
  /** why it could not be fetched */
  readonly failure: string | undefined
  readonly height: number
  readonly isChosen: boolean
  /** also for one that is still in the cloud, which is then on its way */
  onChoose(resource: BackgroundResource): void
  onEditMetadata?(resource: BackgroundResource): void
}

/** A background of the library: to choose, to mark as favourite, and to fetch when it is still in the cloud. */
export const LibraryTile = memo(function LibraryTile(props: LibraryTileProps) {
  const { resource, actions, progress, height, isChosen, onChoose, onEditMetadata } = props
  const toThumbnailUrl = useThumbnailUrl()
  const nameOf = useBackgroundName()
  // Holds the address that failed, not a flag: once the resource gets another thumbnail address,
  // the comparison below no longer matches and the tile counts as whole again without a reset.
  const [brokenUrl, setBrokenUrl] = useState<string>()
  const { message } = App.useApp()
  // A fast scroll passes hundreds of tiles: their names are enough until it rests.
  const isComplete = useTurn()

  const url = toThumbnailUrl(resource)
  const isVideo = resource.type === 'video'
  const isAway = isInCloud(resource)
  // Compared with undefined, since a download that has just begun may stand at 0 percent.
  const isDownloading = progress !== undefined
  // An old failure is hidden while a new attempt runs and once the file is here. What is drawn
  // below must use this value, not props.failure.
  const failure = isAway && !isDownloading ? props.failure : undefined
  // A video plays without its small picture.
  const isBroken = !isVideo && !isAway && url !== '' && brokenUrl === url
  // The local name isAway keeps the imported isInCloud callable here; in Hint and Signs the prop
  // of that name covers the import.
  const state = { resource, progress, failure, isVideo, isInCloud: isAway, isBroken }

  // The first press on a picture in the cloud chooses it and fetches it; with progress at 40, a
  // second press chooses it again but starts no second download. A video in the cloud is chosen
  // and asked for at each press. A local file is just chosen, except a picture that has a
  // progress: there the press does nothing.
  const press = () => {
    if (isAway || isVideo || !isDownloading) onChoose(resource)
    if (isAway && (isVideo || !isDownloading)) {
      actions.downloadResource(resource.id).catch((error: Error) => message.error(error.message))
    }
  }

  // Hint is a mere element here. BackgroundTile mounts it after the pointer has rested, so tiles
  // that are passed by don't pay for its translations. The picture and the extras wait for
  // isComplete; the name and the button don't.
  return (
    <BackgroundTile
      label={nameOf(resource)}
      height={height}
      isChosen={isChosen}
      onChoose={press}
      isFaint={isVideo && isAway}
      hint={<Hint {...state} />}
      extras={
        isComplete && (
          <>
            <Tags resource={resource} />
            <Signs {...state} />
            <TileButtons resource={resource} actions={actions} onEditMetadata={onEditMetadata} />
          </>
        )
      }
    >
      {isComplete && (
        <ThumbnailImage
          src={url}
          alt=""
          width={tileWidth(height)}
          height={height}
          onFailed={() => setBrokenUrl(url)}
        />
      )}
    </BackgroundTile>
  )
}, isSameTile)

/** A list that was loaded anew brings new records that mostly say the same. */
function isSameTile(
  { resource: before, ...propsBefore }: LibraryTileProps,
  { resource, ...props }: LibraryTileProps,
) {
  // Props other than the resource are compared by identity: a caller that makes a new onChoose or
  // actions object at each render has its tiles drawn again each time. When this returns true, the
  // tile goes on with the earlier record and hands that one to its callbacks, equal in contents
  // but another object.
  const keys = Object.keys(props) as (keyof typeof props)[]
  return keys.every((key) => props[key] === propsBefore[key]) && sameJson(before, resource)
}

interface TileState {
  readonly resource: BackgroundResource
  readonly progress: number | undefined
  readonly failure: string | undefined
  readonly isVideo: boolean
  readonly isInCloud: boolean
  readonly isBroken: boolean
}

/** What the pointer learns. */
function Hint({ resource, progress, failure, isVideo, isInCloud, isBroken }: TileState) {
  const { t } = useTranslation('editor')
  const nameOf = useBackgroundName()
  return (
    <>
      <div>{nameOf(resource)}</div>
      <div>{t(resource.isFavorite ? 'stylePanel.favorited' : 'stylePanel.clickToFavorite')}</div>
      {isVideo && isInCloud && <div>☁️ 云端资源，点击下载</div>}
      {!isVideo && (isInCloud || progress !== undefined) && failure === undefined && (
        <div>{t('stylePanel.downloading')}</div>
      )}
      {failure !== undefined && (
        <div>
          {t('stylePanel.downloadFailed')}: {failure}
        </div>
      )}
      {isBroken && <div>{t('stylePanel.cannotShow')}</div>}
    </>
  )
}

/** What lies over the picture while it isn't all there. */
function Signs({ progress, failure, isVideo, isInCloud, isBroken }: TileState) {
  // Progress comes first and hides the other signs; 41.6 shows as 42%.
  if (progress !== undefined) {
    return (
      <span className={styles.progress}>
        <LoadingOutlined aria-hidden />
        {Math.round(progress)}%
      </span>
    )
  }
  // The two causes exclude each other: isBroken needs a file that is here, failure one that is
  // still away. So isBroken alone tells Failure which text to show.
  if (isBroken || failure !== undefined) return <Failure isBroken={isBroken} />
  return isVideo && isInCloud ? <CloudDownloadOutlined aria-hidden className={styles.fetch} /> : null
}

function Failure({ isBroken }: Pick<TileState, 'isBroken'>) {
  const { t } = useTranslation('editor')
  return (
    <span className={styles.broken}>
      <FileExclamationOutlined aria-hidden />
      {t(isBroken ? 'stylePanel.cannotShow' : 'stylePanel.downloadFailed')}
    </span>
  )
}

/**
 * A user's own file is tagged whatever its download status, a cloud one once it is downloaded.
 * Other sources get no tag.
 */
function Tags({ resource: { source, downloadStatus } }: Pick<LibraryTileProps, 'resource'>) {
  if (source === 'user') return <span className={styles.tag}>我的</span>
  return source === 'cloud' && downloadStatus === 'downloaded' ? (
    <span className={styles.tag}>云端</span>
  ) : null
}

type TileButtonsProps = Pick<LibraryTileProps, 'resource' | 'actions' | 'onEditMetadata'>

function TileButtons({ resource, actions, onEditMetadata }: TileButtonsProps) {
  const { t } = useTranslation(['editor', 'common'])
  const { message } = App.useApp()
  const { id, type, source, downloadStatus, isFavorite } = resource
  const favoriteLabel = t(isFavorite ? 'stylePanel.unfavorite' : 'stylePanel.favorite')

  // The star isn't flipped here. It follows resource.isFavorite, so it turns when a new record
  // arrives, and after a failure it simply stays as it was.
  const toggleFavorite = () => {
    actions
      .setResourceFavorite(id, !isFavorite)
      .catch(() => message.error(t('stylePanel.updateFavoriteFailed')))
  }

  return (
    <div className={styles.buttons}>
      {type === 'video' && source === 'cloud' && downloadStatus === 'downloaded' && (
        <DeleteLocalCopy resource={resource} actions={actions} />
      )}
      {onEditMetadata && canEditMetadata(resource) && (
        <button type="button" aria-label={t('common:edit')} onClick={() => onEditMetadata(resource)}>
          <EditOutlined />
        </button>
      )}
      <button
        type="button"
        className={styles.favorite}
        aria-label={favoriteLabel}
        aria-pressed={isFavorite}
        title={favoriteLabel}
        onClick={toggleFavorite}
      >
        {isFavorite ? <StarFilled /> : <StarOutlined />}
      </button>
    </div>
  )
}

function DeleteLocalCopy({ resource, actions }: Pick<LibraryTileProps, 'resource' | 'actions'>) {
  const { t } = useTranslation(['editor', 'common'])
  const { message } = App.useApp()
  const question = usePopup()
  // The mark is set before the slow call is waited for. A failure of that call is caught and
  // shown, so the reload runs either way and the list is loaded anew even where the deletion
  // failed after the mark.
  const remove = async () => {
    actions.markCloudResourceDeleted(resource.id)
    try {
      await resourcesAPI.syncDeleteCloudResource(resource.id)
    } catch (error) {
      message.error((error as Error).message)
    }
    await actions.reload()
  }
  return (
    <Popconfirm
      {...question}
      title={t('stylePanel.deleteLocalCache')}
      description={t('stylePanel.deleteLocalCacheDesc')}
      okText={t('common:delete')}
      cancelText={t('common:cancel')}
      onConfirm={remove}
    >
      <button type="button" aria-label={t('stylePanel.deleteLocalCache')}>
        <DeleteOutlined />
      </button>
    </Popconfirm>
  )
}
