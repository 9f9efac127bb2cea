import { App } from 'antd'
import { useEffect, useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import type { OpenedProgram } from '../../../bridge/records'
import { useAuthStore } from '../../cloud/auth'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { readDocument } from '../../program/load'
import { useProgramStore } from '../../program/store'
import { clearUndoHistory } from '../../program/undo'
import { programAPI } from '../../system/program'
import { FAILURE_SECONDS } from '../../ui/failure-seconds'
import { sayAnew } from '../../ui/say-anew'
import { findIncompleteEdit, nameLeftEdits } from '../items/form-drafts'
import { finishTypedTitle } from '../items/typed-title'
import { getNewestProgram } from '../sermons/sermon-saves'
import { useSermonWindow } from '../sermons/sermon-window'
import { useFileState } from './file-state'
import { openAskedFor } from './left-work'
import {
  hasNewDocument,
  includesOriginals,
  knowDocuments,
  nameLeftBehind,
  rememberOriginalsChoice,
} from './originals'
import { findResumeIndex, hasLyricsProgress } from './resume'
import { noteSave } from './running-saves'
import { decideFile, noteWriting, watchContent } from './saved-content'
import { settleSetAside } from './set-aside'
import { useLeftWorkNotice, useSetAsideNotice } from './use-set-aside-notice'

type SaveKind = 'save' | 'saveAs'

const changeState = useFileState.setState

/**
 * Answers whether a file has it. Why it failed, the progress records tell; a cancelled dialog sends none. `keepsHistory`:
 * the operator hasn't asked for it, and may still take back the last step.
 */
export const write = (kind: SaveKind, includeOriginals: boolean, keepsHistory = false) =>
  noteSave(writeProgramme(kind, includeOriginals, keepsHistory))

async function writeProgramme(
  kind: SaveKind,
  includeOriginals: boolean,
  keepsHistory: boolean,
): Promise<boolean> {
  if (useFileState.getState().saving) return false
  changeState({ saving: true })
  const { currentFilePath, mark } = useProgramStore.getState()
  const options = { includeOriginals, mark }
  const isAsked = kind === 'saveAs' || !currentFilePath
  const isHere = () => useProgramStore.getState().mark === mark
  let newest = await getNewestProgram(!isAsked)
  let isUnchanged = watchContent()
  const writeInto = (path: string) => {
    decideFile(mark, path)
    noteWriting()
    return programAPI.saveDirect(newest.document, path, options)
  }
  const write = async () => {
    if (!isAsked) return writeInto(currentFilePath)
    const path = await (kind === 'saveAs'
      ? programAPI.saveAs(newest.document, currentFilePath ?? undefined, options)
      : programAPI.save(newest.document, options))
    if (!path || !useSermonWindow.getState().isOpen || !isHere()) return path
    // Whoever chooses a name takes a while, and the preacher writes on.
    const newer = await getNewestProgram(true)
    if (!isHere() || isUnchanged()) return path
    newest = newer
    isUnchanged = watchContent()
    return writeInto(path)
  }
  const saved = await write().catch((error) => {
    console.error('[files]', error)
    return false as const
  })
  changeState(({ saveCount }) => ({
    saving: false,
    saveModalOpen: false,
    saveProgress: null,
    saveCount: saved ? saveCount + 1 : saveCount,
    saveAsMode: kind === 'saveAs',
  }))
  if (!saved) return false
  programAPI.addRecentFile(saved)
  // A long save may end when another programme is open already, which must never be written over this one's file.
  if (!isHere()) {
    await settleSetAside(mark, newest.document)
    return true
  }

  rememberOriginalsChoice(includeOriginals)
  knowDocuments(newest.document)
  const { setCurrentFilePath, markClean } = useProgramStore.getState()
  setCurrentFilePath(saved)
  decideFile(mark, saved)
  useCloudFileStore.getState().clearCurrentCloudFile()
  if (isUnchanged()) {
    markClean()
    if (!keepsHistory) clearUndoHistory()
  }
  newest.noteSaved()
  return true
}

function requestSave(kind: SaveKind): void {
  const { saving, includeOriginals } = useFileState.getState()
  if (saving) return
  finishTypedTitle()
  const { program, currentFilePath } = useProgramStore.getState()
  const hasPptOrPdf = program.some((slide) => slide.type === 'ppt' || slide.type === 'pdf')
  // Asked once for each document, and for every new file.
  if (!hasPptOrPdf || (kind === 'save' && currentFilePath && !hasNewDocument(program))) {
    write(kind, hasPptOrPdf && includesOriginals(program))
    return
  }
  changeState({
    saveModalOpen: true,
    saveAsMode: kind === 'saveAs',
    // A file that was opened with its source documents keeps them unless the operator says otherwise.
    includeOriginals: includeOriginals || includesOriginals(program),
  })
}

/** Shows an opened programme, after asking where to go on when it was left in the middle of a song. */
function receive(stored: OpenedProgram): void {
  // A damaged programme is refused before anything is asked about it.
  const opened = { ...stored, program: readDocument(stored.program) }
  if (hasLyricsProgress(opened.program)) changeState({ pendingOpen: opened })
  else void openAskedFor(opened)
  programAPI.addRecentFile(opened.filePath)
}

async function read(
  load: () => Promise<OpenedProgram | null>,
): Promise<'opened' | 'nothing opened' | 'damaged'> {
  changeState({ loading: true, failureTold: false })
  try {
    const opened = await load()
    if (opened) receive(opened)
    return opened ? 'opened' : 'nothing opened'
  } catch (error) {
    console.error('[files]', error)
    return 'damaged'
  } finally {
    changeState({ loading: false })
  }
}

function resume(from: 'start' | 'lastPosition'): void {
  const { pendingOpen } = useFileState.getState()
  if (!pendingOpen) return
  void openAskedFor(pendingOpen, from === 'start' ? undefined : findResumeIndex(pendingOpen.program))
  changeState({ pendingOpen: null })
}

/** Saving and opening programme files, as the menu, the keys and the empty running order ask for it. */
export function useFileOperations() {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  return useMemo(() => {
    const showFailure = () => message.error(t('titleBar.openFailed'))
    return {
      handleSaveClick: () => requestSave('save'),
      handleSaveAsClick: () => requestSave('saveAs'),
      doSave: (includeOriginals: boolean) => write('save', includeOriginals),
      doSaveAs: (includeOriginals: boolean) => write('saveAs', includeOriginals),
      setSaveModalOpen: (saveModalOpen: boolean) => changeState({ saveModalOpen }),
      setIncludeOriginals: (includeOriginals: boolean) => changeState({ includeOriginals }),
      handleLoad: async () => {
        // The key may be pressed again before the dialog is there.
        if (useFileState.getState().loading) return
        // A cancelled dialog opens nothing, and a file that couldn't be read has been reported already.
        if ((await read(programAPI.load)) === 'damaged') showFailure()
      },
      handleLoadByPath: async (filePath: string) => {
        if ((await read(() => programAPI.loadByPath(filePath))) === 'opened') return
        if (!useFileState.getState().failureTold) showFailure()
        programAPI.removeRecentFile(filePath)
      },
      closeResumePrompt: () => changeState({ pendingOpen: null }),
      handleResumeFromStart: () => resume('start'),
      handleResumeContinue: () => resume('lastPosition'),
    }
  }, [message, t])
}

/** Before the sign-in nobody can do anything about a file, and after it the notice would have gone. */
function onceSignedIn(tell: () => void): void {
  if (useAuthStore.getState().isAuthenticated) {
    tell()
    return
  }
  const stop = useAuthStore.subscribe(({ isAuthenticated }) => {
    if (!isAuthenticated) return
    stop()
    tell()
  })
}

/** Tells how saves and opens go. It stands in the window once, so that every notice appears once. */
export function FileNotices(): null {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  useSetAsideNotice()
  useLeftWorkNotice()
  useEffect(() => {
    // What the sermon window saves every few seconds sends progress records, too, and is no news.
    const stopSaves = useFileState.subscribe(({ saveCount, saveAsMode }, before) => {
      if (saveCount === before.saveCount) return
      message.success(t('saveSuccess'))
      const names = nameLeftBehind(useProgramStore.getState().getProgram(), saveAsMode)
      // The dialog has named them already.
      if (names && !before.saveModalOpen) {
        message.info(t('titleBar.leftBehind', { names }), FAILURE_SECONDS)
      }
      const item = findIncompleteEdit()
      if (item) message.warning(t('titleBar.editNotSaved', { name: item.title }), FAILURE_SECONDS)
      const left = nameLeftEdits()
      if (left) message.warning(t('titleBar.leftEditNotSaved', { name: left }), FAILURE_SECONDS)
    })
    const stopSaveProgress = programAPI.onSaveProgress((progress) => {
      if (progress.stage === 'error') {
        // A save that fails tells where it broke, and then that it was given up: one notice is enough.
        const key = progress.percent ? undefined : 'save-failed'
        message.error({ key, content: sayAnew(progress.message), duration: FAILURE_SECONDS })
      }
      const hasEnded = progress.stage === 'done' || progress.stage === 'error'
      // A save made for the sermon window reports here too, but belongs to no dialog.
      if (useFileState.getState().saving) changeState({ saveProgress: hasEnded ? null : progress })
    })
    const stopLoadProgress = programAPI.onLoadProgress((progress) => {
      if (progress.stage !== 'error') return
      // Each page of a service may have the same to say.
      const { message: content } = progress
      onceSignedIn(() => message.error({ key: content, content, duration: FAILURE_SECONDS }))
      changeState({ failureTold: true })
    })
    return () => {
      stopSaves()
      stopSaveProgress()
      stopLoadProgress()
    }
  }, [message, t])
  return null
}
