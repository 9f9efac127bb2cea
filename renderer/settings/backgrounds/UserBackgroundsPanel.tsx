/*
 * Lets the user upload, sync, edit and delete the backgrounds kept in personal and team spaces.
 * The catalogue is the single source of what is shown: after a successful change the panel reads
 * it again instead of patching its own list. Uploads and syncs go to the space from
 * useTargetSpace, whereas editing and deleting use the space of the row itself. Pictures not yet
 * on this device are fetched in the background, and their tiles fill in when the catalogue is read
 * after each download.
 */
import { CloseOutlined, EditOutlined, ReloadOutlined, UploadOutlined } from '@ant-design/icons'
import { App, Button, Select } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toFileUrl } from '../../../bridge/file-url'
import { messageOf } from '../../../bridge/message-of'
import type {
  BackgroundResource,
  CloudResource,
  ResourceMetadata,
  ResourceType,
} from '../../../bridge/records'
import { MetadataEditor } from '../../backgrounds/MetadataEditor'
import { useAuthStore } from '../../cloud/auth'
import { nameOfSpace } from '../../cloud/space-name'
import { cloudAPI } from '../../system/cloud'
import { resourcesAPI } from '../../system/resources'
import { usePopup } from '../../ui/use-popup'
import { Question } from '../Question'
import styles from './backgrounds.module.css'
import { useCatalogue } from './use-catalogue'

/** Backgrounds that the user and their teams keep in their spaces. */
export function UserBackgroundsPanel() {
  const { t } = useTranslation(['settings', 'common'])
  const { message } = App.useApp()
  const { entries, read } = useCatalogue('user-background-image', 'user-background-video')
  const target = useTargetSpace()
  const [isSyncing, setSyncing] = useState(false)
  // Shared by both upload buttons, so a running image upload blocks the one for videos too.
  const [isUploading, setUploading] = useState(false)
  const [uploadFailure, setUploadFailure] = useState<string>()
  /** the one that the user is asked about */
  const [leaving, setLeaving] = useState<CloudResource | null>(null)
  // The row whose metadata is open in the editor; null keeps the editor closed.
  const [edited, setEdited] = useState<CloudResource | null>(null)
  useFetchedPictures(entries, read)

  const upload = async (type: ResourceType) => {
    // Checked before the file dialog opens, so nobody picks a file that has nowhere to go.
    if (!target.spaceId) return void message.warning(t('backgrounds.selectSpaceFirst'))
    const path = await resourcesAPI.selectFile(type)
    if (!path) return
    // An earlier failure goes away only once a new file is chosen; closing the dialog without one
    // leaves it on the page.
    setUploadFailure(undefined)
    setUploading(true)
    try {
      await cloudAPI.uploadUserBg(path, target.spaceId)
      message.success(
        t(type === 'image' ? 'backgrounds.imageUploadSuccess' : 'backgrounds.videoUploadSuccess'),
      )
      await read()
    } catch (error) {
      // Kept in state and shown in the panel as an alert, so it stays readable until the next
      // attempt, unlike a passing message.
      setUploadFailure(messageOf(error, '上传失败'))
    }
    setUploading(false)
  }

  const sync = async () => {
    if (!target.spaceId) return
    setSyncing(true)
    try {
      const { updated, failed } = await cloudAPI.syncSpaceBackgrounds(target.spaceId)
      // A failure reported in the result is turned into an exception so that it shares the catch
      // with a rejected call. The text is never shown.
      if (failed) throw new Error('refused')
      message.success(t('backgrounds.syncComplete', { count: updated }))
      await read()
    } catch {
      message.error(t('backgrounds.syncFailed'))
    }
    setSyncing(false)
  }

  const remove = async () => {
    if (!leaving?.spaceId) return
    // A rejected call and an answer of false mean the same to the user, so both become false and
    // end in one message.
    const isDeleted = await cloudAPI.deleteUserSpaceBg(leaving.id, leaving.spaceId).catch(() => false)
    if (!isDeleted) return void message.error(t('backgrounds.deleteFailed'))
    message.success(t('backgrounds.deleted'))
    await read()
  }

  const save = async (id: string, metadata: ResourceMetadata) => {
    // The editor hands back only the id, so the space is looked up in the current entries. A row
    // that has gone meanwhile, or has no space, gives false, and nothing is sent.
    const spaceId = entries.find((entry) => entry.id === id)?.spaceId
    if (!spaceId) return false
    const isStored = await cloudAPI.saveBgMetadata(id, spaceId, metadata)
    if (isStored) await read()
    // The boolean tells the editor whether the change was stored; a rejected call is passed on to
    // it.
    return isStored
  }

  const count = (type: string) => entries.filter(({ resourceType }) => resourceType === type).length
  return (
    <>
      <section className={styles.status} aria-label={t('backgrounds.myBackgrounds')}>
        <h3>{t('backgrounds.myBackgrounds')}</h3>
        <dl className={styles.figures}>
          <dt>{t('backgrounds.uploadImage')}</dt>
          <dd>{t('backgrounds.count', { count: count('user-background-image') })}</dd>
          <dt>{t('backgrounds.uploadVideo')}</dt>
          <dd>{t('backgrounds.count', { count: count('user-background-video') })}</dd>
        </dl>
        {entries.length > 0 && (
          <div className={styles.tiles}>
            {entries.map((entry) => (
              <BackgroundTile
                key={entry.id}
                entry={entry}
                onEdit={() => setEdited(entry)}
                onDelete={() => setLeaving(entry)}
              />
            ))}
          </div>
        )}
      </section>
      {uploadFailure && (
        <p role="alert" className={styles.failure}>
          {uploadFailure}
        </p>
      )}
      {target.field}
      <div className={styles.buttons}>
        {(['image', 'video'] as const).map((type) => (
          <Button
            key={type}
            size="small"
            icon={<UploadOutlined aria-hidden />}
            loading={isUploading}
            onClick={() => upload(type)}
          >
            {t(type === 'image' ? 'backgrounds.uploadImage' : 'backgrounds.uploadVideo')}
          </Button>
        ))}
        <Button size="small" icon={<ReloadOutlined aria-hidden />} loading={isSyncing} onClick={sync}>
          {t('backgrounds.syncBtn')}
        </Button>
      </div>
      <Question
        open={leaving !== null}
        title={t('backgrounds.deleteTitle')}
        okText={t('common:delete')}
        onClose={() => setLeaving(null)}
        onConfirm={remove}
      >
        {t('backgrounds.deleteConfirm', { filename: leaving?.filename })}
      </Question>
      <MetadataEditor
        open={edited !== null}
        resource={edited && toBackgroundResource(edited)}
        previewUrl={edited?.localPath ? toFileUrl(edited.localPath) : undefined}
        onClose={() => setEdited(null)}
        onSave={save}
      />
    </>
  )
}

/** The space that uploads go to, and the field that chooses it where there are several. */
function useTargetSpace() {
  const { t } = useTranslation('settings')
  const list = usePopup()
  const spaces = useAuthStore((state) => state.spaces)
  // Only the user's wish. The space really used is derived below on each render, so nothing has to
  // be reset when the list changes.
  const [chosenId, setChosenId] = useState<string>()
  const all = [...spaces.personal, ...spaces.team]
  // A chosen space that is no longer listed gives way to the first one, and personal spaces come
  // before those of teams. With no spaces at all the id is undefined, which upload and sync check
  // for.
  const spaceId = (all.find(({ id }) => id === chosenId) ?? all[0])?.id

  // Runs once when the panel appears; the loaded spaces arrive through the store selector above.
  useEffect(() => {
    // Without the list, uploads say that a space is missing.
    useAuthStore
      .getState()
      .loadSpaces()
      .catch(() => {})
  }, [])

  // With one space or none this is false, which React renders as nothing.
  const field = all.length > 1 && (
    <div className={styles.target}>
      {t('backgrounds.targetSpace')}
      <Select
        {...list}
        size="small"
        aria-label={t('backgrounds.targetSpace')}
        value={spaceId}
        options={all.map((space) => ({
          value: space.id,
          label: `${nameOfSpace(space)} ${t(space.type === 'personal' ? 'backgrounds.personal' : 'backgrounds.team')}`,
        }))}
        onChange={setChosenId}
      />
    </div>
  )
  return { spaceId, field }
}

/** Pictures that others have put into the space are fetched to be seen here; each is tried once. */
function useFetchedPictures(entries: readonly CloudResource[], read: () => Promise<unknown>): void {
  // One set for as long as the panel is mounted. It is changed in place because remembering an id
  // needs no new render.
  const [asked] = useState(() => new Set<string>())
  useEffect(() => {
    for (const { id, resourceType, downloadStatus } of entries) {
      // Videos are left out because their tiles show only a placeholder, so a download would
      // change nothing to be seen here.
      if (resourceType !== 'user-background-image' || downloadStatus !== 'available' || asked.has(id))
        continue
      // Noted before the request starts: entries can change while it runs, and the effect would
      // otherwise ask for the same file again. A failed id stays noted until the panel is mounted
      // anew.
      asked.add(id)
      resourcesAPI.syncDownload(id).catch((error) => console.warn(`Background ${id} was not fetched:`, error))
    }
  }, [entries, asked])
  // The returned value serves as the effect's cleanup, so it has to end the subscription. It is
  // renewed whenever read changes its identity.
  useEffect(
    () =>
      resourcesAPI.onSyncDownloadProgress(({ taskId, status }) => {
        // Progress is also reported for downloads started elsewhere; only those requested here
        // cause a reading. A task is recognised by the id of its resource.
        if (status === 'done' && asked.has(taskId)) void read()
      }),
    [read, asked],
  )
}

interface BackgroundTileProps {
  readonly entry: CloudResource
  onEdit(): void
  onDelete(): void
}

function BackgroundTile({ entry, onEdit, onDelete }: BackgroundTileProps) {
  const { t } = useTranslation('settings')
  const { filename, localPath, resourceType } = entry
  const isVideo = resourceType === 'user-background-video'
  // Only an image with a local file is shown as a picture. An image still being fetched has a
  // placeholder until a later reading brings its localPath, and a video has one in any case.
  return (
    <div className={styles.tile}>
      {localPath && !isVideo ? (
        <img src={toFileUrl(localPath)} alt={filename} />
      ) : (
        <span title={filename}>
          {t(isVideo ? 'backgrounds.videoPlaceholder' : 'backgrounds.imagePlaceholder')}
        </span>
      )}
      <div className={styles.tools}>
        <button
          type="button"
          title={t('backgrounds.editMetadata')}
          aria-label={`${t('backgrounds.editMetadata')} ${filename}`}
          onClick={onEdit}
        >
          <EditOutlined aria-hidden />
        </button>
        <button
          type="button"
          title={t('backgrounds.deleteFile', { filename })}
          aria-label={t('backgrounds.deleteFile', { filename })}
          onClick={onDelete}
        >
          <CloseOutlined aria-hidden />
        </button>
      </div>
    </div>
  )
}

/** A space's background as the metadata editor takes it. */
export function toBackgroundResource(row: CloudResource): BackgroundResource {
  // The row marks missing values with null, while the editor's type wants an empty text or
  // undefined, hence the fallbacks. The space's id also stands in as packageId. Metadata set by
  // the user goes before the metadata that came with the file, and the two aren't merged.
  return {
    id: row.id,
    packageId: row.spaceId ?? '',
    spaceId: row.spaceId ?? undefined,
    filename: row.filename,
    type: row.resourceType === 'user-background-video' ? 'video' : 'image',
    localPath: row.localPath ?? '',
    size: row.size ?? undefined,
    checksum: row.checksum ?? undefined,
    metadata: readMetadata(row.userMetadataJson || row.metadataJson),
    source: 'cloud',
    downloadStatus: row.downloadStatus,
    downloadUrl: row.downloadUrl,
    canEditMetadata: true,
    isFavorite: false,
    isUserResource: false,
    createdAt: row.createdAt,
    updatedAt: row.updatedAt,
  }
}

function readMetadata(json: string | null): ResourceMetadata | undefined {
  try {
    // Missing text, and text that parses to null, both end as undefined.
    return (json && JSON.parse(json)) || undefined
  } catch {
    // Unreadable metadata counts as none, so a broken row can still be opened and edited.
    return undefined
  }
}
