import { createLane, type Lane } from '../../../bridge/lanes'
import { failureCodeOf } from '../../../bridge/platform/ask'
import { files, LONGEST_LINEAGE } from '../../../bridge/platform/files'
import type {
  CloudFileSession,
  CloudProgramPayload,
  ProgramDocument,
  ProgramMark,
} from '../../../bridge/records'
import { askWithToken } from '../../cloud/ask-platform'
import { groundOf, useCloudFileStore } from '../../cloud/cloud-file'
import { sameJson } from '../../program/plain-data'
import { useProgramStore } from '../../program/store'
import { noteSave } from '../files/running-saves'
import { isAsSafe, noteStored, noteWriting } from '../files/saved-content'
import { settleSetAside } from '../files/set-aside'
import { reclaimLock } from './reclaim-lock'

export type SaveTargetMode = 'update-current' | 'rename-current' | 'save-as-new'

/** One press of the button. */
export interface SaveWish {
  /** of the version that it is to become */
  readonly id: string
  /** of the programme */
  readonly mark: ProgramMark
  /** its cloud file at that moment */
  readonly file: CloudFileSession | null
  /** its file on this computer then */
  readonly path: string | null
}

interface Saving extends SaveWish {
  readonly token: string
  readonly programme: ProgramDocument
  readonly payload: CloudProgramPayload
  readonly comment: string
}

const inLine = createLane(1)

/**
 * Whoever closes the dialog over a slow save may begin the next one: they follow each other. The window's end waits a
 * moment for them.
 */
export const afterLastSave: Lane = (save) => noteSave(inLine(save))

/**
 * From here on the programme grows from the version that this save makes, whatever becomes of it: should its answer get
 * lost, nobody could say whether it has arrived. The next save names it, also out of a copy that was set aside meanwhile
 * or comes back after a power cut.
 */
export function beginSave(mode: SaveTargetMode): SaveWish {
  const { currentCloudFile: file, updateCurrentCloudFile } = useCloudFileStore.getState()
  const { mark, currentFilePath: path } = useProgramStore.getState()
  const id = crypto.randomUUID()
  if (file && mode !== 'save-as-new') {
    updateCurrentCloudFile({ lineage: [id, ...(file.lineage ?? [])] })
    if (!path) noteWriting()
  }
  return { id, file, mark, path }
}

/** The programme's cloud file as it is known by now, unless another programme has taken the place. */
export function findFileOf({ mark, file }: SaveWish): CloudFileSession | null {
  const { currentCloudFile } = useCloudFileStore.getState()
  const isOpen = mark === useProgramStore.getState().mark && currentCloudFile?.fileId === file?.fileId
  return isOpen ? currentCloudFile : null
}

function versionBody({ id, payload, comment }: Saving) {
  const { content, meta, refs, size, portableSize } = payload
  return { id, content, meta, refs, size, portableSize, ...(comment && { comment }) }
}

/**
 * By the id of its save, what was sent to a platform that knows no ids and has got no answer yet. Whether it has arrived,
 * only the newest version there can tell.
 */
const unheard = new Map<string, CloudProgramPayload['content']>()

/** The number of the newest version, if it is what one of these saves has sent. */
async function findArrived(
  token: string,
  { spaceId, fileId }: CloudFileSession,
  saves: readonly string[],
): Promise<number | undefined> {
  const { version, content } = await askWithToken(token, files.download, { spaceId, fileId })
  return saves.some((id) => unheard.has(id) && sameJson(unheard.get(id), content)) ? version : undefined
}

/**
 * Writes the next version of the programme's file, which then may get another name. Answers whether the platform was
 * restored from a backup that lacks the version before.
 */
export async function saveNextVersion(
  begun: CloudFileSession,
  saving: Saving,
  newName?: string,
): Promise<boolean> {
  const file = findFileOf(saving) ?? begun
  const place = { spaceId: file.spaceId, fileId: file.fileId }
  const addTo = (ground: CloudFileSession) =>
    askWithToken(saving.token, files.addVersion, place, { ...versionBody(saving), ...groundOf(ground) })
  const saves = [saving.id, ...(file.lineage ?? [])]
  if (!file.versionId) unheard.set(saving.id, saving.payload.content)
  const { version, lineage } = await addTo(file).catch(async (error) => {
    if (file.versionId || failureCodeOf(error) !== 'outdated') throw error
    const arrived = await findArrived(saving.token, file, saves)
    if (arrived === undefined) throw error
    return addTo({ ...file, version: arrived })
  })
  for (const id of saves) unheard.delete(id)
  await settle(saving)
  noteVersion(saving, version, lineage)
  if (newName !== undefined) {
    const renamed = await askWithToken(saving.token, files.rename, place, { name: newName })
    if (findFileOf(saving))
      useCloudFileStore.getState().updateCurrentCloudFile({ fileName: renamed.file.name })
  }
  return isOlder(lineage?.[1], file)
}

/** The words stand in a space now: nobody has to be asked about them, whichever programme is open by then. */
async function settle({ mark, programme }: Saving): Promise<void> {
  noteStored(mark, programme)
  if (useProgramStore.getState().mark !== mark) await settleSetAside(mark, programme)
}

function noteVersion(saving: Saving, version: number, lineage?: readonly string[]): void {
  const opened = findFileOf(saving)
  if (!opened) return
  // A restored platform doesn't know all of it, but may have the rest back: the backup was the wrong one.
  const grownFrom = new Set([...(opened.lineage ?? []), ...(lineage ?? [])])
  const news = {
    version,
    versionId: lineage?.[0],
    lineage: [...grownFrom].slice(0, LONGEST_LINEAGE),
  }
  useCloudFileStore.getState().updateCurrentCloudFile(news)
  // Saved without the lock, a colleague would see nobody and edit beside. It also tells the file's name by now.
  void reclaimLock({ ...opened, ...news })
}

/** Whether a version lies before the one that the words have grown from. */
const isOlder = (id: string | undefined, { lineage = [], versionId }: CloudFileSession) =>
  id !== undefined && versionId !== undefined && lineage.indexOf(id) > lineage.indexOf(versionId)

interface DoubtfulFile {
  /** the programme and the space */
  readonly of: string
  readonly fileId: string
  readonly name: string
  /** Any of these may have arrived. */
  readonly lineage: readonly string[]
}

/** The last new file that got no answer to its first version. Whoever tries again gets that one, and no second. */
let doubtful: DoubtfulFile | null = null

/**
 * The editor goes on with the new file, as after every save under another name, and leaves the one that it had as it is.
 * Whoever has saved the programme under a name on this computer meanwhile goes on there.
 */
export async function saveAsNewFile(spaceId: string, name: string, saving: Saving): Promise<void> {
  const { token, id, mark } = saving
  const { size, portableSize } = saving.payload
  const of = `${mark} ${spaceId}`
  const again = doubtful?.of === of ? doubtful : null
  if (again && again.name !== name)
    await askWithToken(token, files.rename, { spaceId, fileId: again.fileId }, { name })
  const wanted = { name, type: 'qz', size, portableSize } as const
  const reserved = again ? undefined : await askWithToken(token, files.reserve, { spaceId }, wanted)
  const fileId = again?.fileId ?? reserved!.fileId
  console.log('[space-save] init-file', name, fileId, reserved?.version)

  const lineage = [...(again?.lineage ?? [])]
  doubtful = { of, fileId, name, lineage: [id, ...lineage] }
  const written = { ...versionBody(saving), version: reserved?.version, lineage }
  const saved = await askWithToken(token, files.addVersion, { spaceId, fileId }, written).catch((error) => {
    // Somebody has deleted it.
    if (failureCodeOf(error) === 'not-found') doubtful = null
    throw error
  })
  doubtful = null
  const { mark: open, currentFilePath, setCurrentFilePath } = useProgramStore.getState()
  const isHere = open === mark && (currentFilePath === null || currentFilePath === saving.path)
  if (isHere) setCurrentFilePath(null)
  await settle(saving)
  if (!isHere) return
  // What the file on this computer got during a long upload isn't in the new one.
  if (!isAsSafe()) useProgramStore.setState({ isDirty: true })
  const file = { spaceId, fileId, fileName: name, ...saved, versionId: saved.lineage?.[0], lock: null }
  useCloudFileStore.getState().setCurrentCloudFile(file)
  void reclaimLock(file)
}
