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
import { type CSSProperties, type Ref, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { BackgroundResource } from '../../bridge/records'
import { resourcesAPI } from '../system/resources'
import { usePopup } from '../ui/use-popup'
import { BackgroundTile, tileWidth } from './BackgroundTile'
import { canEditMetadata } from './can-edit'
import styles from './LibraryTile.module.css'
import { ThumbnailImage } from './ThumbnailImage'
import { useThumbnailUrl } from './thumbnail-url'
import type { BackgroundLibrary } from './use-backgrounds'

export const displayName = ({ metadata, filename }: BackgroundResource) => metadata?.nameZh || filename

interface LibraryTileProps {
  readonly resource: BackgroundResource
  readonly library: BackgroundLibrary
  readonly height: number
  readonly isChosen: boolean
  onChoose(): void
  onEditMetadata?(resource: BackgroundResource): void
  readonly place?: CSSProperties
  readonly ref?: Ref<HTMLDivElement>
}

/** A background of the library: to choose, to mark as favourite, and to fetch when it is still in the cloud. */
export function LibraryTile(props: LibraryTileProps) {
  const { resource, library, height, isChosen, onChoose, onEditMetadata, place, ref } = props
  const { t } = useTranslation('editor')
  const toThumbnailUrl = useThumbnailUrl()
  const [brokenUrl, setBrokenUrl] = useState<string>()
  const { message } = App.useApp()

  const name = displayName(resource)
  const url = toThumbnailUrl(resource)
  const isVideo = resource.type === 'video'
  const isInCloud = resource.source === 'cloud' && resource.downloadStatus !== 'downloaded'
  const progress = library.downloadProgress[resource.id]
  const isDownloading = progress !== undefined
  const failure = isInCloud && !isDownloading ? library.downloadFailures[resource.id] : undefined
  // A video plays without its small picture.
  const isBroken = !isVideo && !isInCloud && url !== '' && brokenUrl === url

  const press = () => {
    if (!isInCloud && (isVideo || !isDownloading)) onChoose()
    else if (isVideo || !isDownloading) {
      library.downloadResource(resource.id).catch((error: Error) => message.error(error.message))
    }
  }

  return (
    <BackgroundTile
      ref={ref}
      place={place}
      label={name}
      height={height}
      isChosen={isChosen}
      onChoose={press}
      isFaint={isVideo && isInCloud}
      hint={
        <>
          <div>{name}</div>
          <div>{t(resource.isFavorite ? 'stylePanel.favorited' : 'stylePanel.clickToFavorite')}</div>
          {isVideo && isInCloud && <div>☁️ 云端资源，点击下载</div>}
          {!isVideo && (isInCloud || isDownloading) && failure === undefined && (
            <div>{t('stylePanel.downloading')}</div>
          )}
          {failure !== undefined && (
            <div>
              {t('stylePanel.downloadFailed')}: {failure}
            </div>
          )}
          {isBroken && <div>{t('stylePanel.cannotShow')}</div>}
        </>
      }
      extras={
        <>
          <Tags resource={resource} />
          {(isBroken || failure !== undefined) && (
            <span className={styles.broken}>
              <FileExclamationOutlined aria-hidden />
              {t(isBroken ? 'stylePanel.cannotShow' : 'stylePanel.downloadFailed')}
            </span>
          )}
          {isDownloading ? (
            <span className={styles.progress}>
              <LoadingOutlined aria-hidden />
              {Math.round(progress)}%
            </span>
          ) : (
            isVideo &&
            isInCloud &&
            failure === undefined && <CloudDownloadOutlined aria-hidden className={styles.fetch} />
          )}
          <TileButtons resource={resource} library={library} onEditMetadata={onEditMetadata} />
        </>
      }
    >
      <ThumbnailImage
        src={url}
        alt=""
        width={tileWidth(height)}
        height={height}
        onFailed={() => setBrokenUrl(url)}
      />
    </BackgroundTile>
  )
}

function Tags({ resource: { source, downloadStatus } }: Pick<LibraryTileProps, 'resource'>) {
  if (source === 'user') return <span className={styles.tag}>我的</span>
  return source === 'cloud' && downloadStatus === 'downloaded' ? (
    <span className={styles.tag}>云端</span>
  ) : null
}

type TileButtonsProps = Pick<LibraryTileProps, 'resource' | 'library' | 'onEditMetadata'>

function TileButtons({ resource, library, onEditMetadata }: TileButtonsProps) {
  const { t } = useTranslation(['editor', 'common'])
  const { message } = App.useApp()
  const { id, type, source, downloadStatus, isFavorite } = resource
  const favoriteLabel = t(isFavorite ? 'stylePanel.unfavorite' : 'stylePanel.favorite')

  const toggleFavorite = () => {
    library
      .setResourceFavorite(id, !isFavorite)
      .catch(() => message.error(t('stylePanel.updateFavoriteFailed')))
  }

  return (
    <div className={styles.buttons}>
      {type === 'video' && source === 'cloud' && downloadStatus === 'downloaded' && (
        <DeleteLocalCopy resource={resource} library={library} />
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

function DeleteLocalCopy({ resource, library }: Pick<LibraryTileProps, 'resource' | 'library'>) {
  const { t } = useTranslation(['editor', 'common'])
  const { message } = App.useApp()
  const question = usePopup()
  const remove = async () => {
    library.markCloudResourceDeleted(resource.id)
    try {
      await resourcesAPI.syncDeleteCloudResource(resource.id)
    } catch (error) {
      message.error((error as Error).message)
    }
    await library.reload()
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
