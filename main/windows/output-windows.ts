import type { Sender } from '../../bridge/handlers'
import type { ProjectionData, ProjectorInstanceStatus } from '../../bridge/records'
import { type BrowserWindow, type Display, type KeyRow, screen } from '../../shell'
import { pushToEditor } from './current-editor'
import { LastPage } from './last-page'
import { getOperatorDisplayId } from './operator-display'
import { handOnKeys, onePress, operatorKeys } from './operator-keys'
import { fill, getFreeDisplays } from './placement'
import {
  closeProjectorWindow,
  createProjectorWindow,
  getProjectorPlace,
  isProjectorOpen,
} from './projector-window'
import { safeSendToWindow } from './safe-send'
import { fillDisplay, openScreen, ScreenWindow } from './screen-window'

/** An output profile that the operator has put on a display. */
interface Output {
  /** Another programme may have an output of its own for the same screen, which then goes on with that one. */
  profileId: string
  readonly displayId: number
  /** none while the display is unplugged */
  life?: ScreenWindow
}

/** By profile id. */
const outputs = new Map<string, Output>()

/** By profile id, also for outputs that aren't open yet. */
const lastPages = new Map<string, LastPage>()

/**
 * Opens the window of one output; nothing happens when it is open already, on whichever display. One whose display has
 * just gone waits for it: on another it would cover what is meant for that one.
 */
export function createProjectorOnDisplay(profileId: string, displayId: number): void {
  const current = outputs.get(profileId)
  if (current?.life?.window) return
  current?.life?.close()
  const output = { profileId, displayId }
  if (findDisplay(displayId)) openOutput(output)
  else reportOutput(output)
  outputs.set(profileId, output)
  void clearDisplayFor(output)
}

/** A display shows one window at a time. What filled it before goes when people see the new one in its place. */
async function clearDisplayFor(output: Output): Promise<void> {
  const { displayId, life } = output
  const before = listOutputsOn(displayId).filter((other) => other !== output)
  const isOverProjector = isProjectorOn(displayId)
  await life?.settled
  if (!isListed(output)) return
  for (const other of before) if (isListed(other)) closeOutput(other.profileId, true)
  if (isOverProjector && isProjectorOn(displayId)) closeProjectorWindow()
}

/** The single window goes when people see all of these. It stays where one can't open, or is closed at once. */
export async function replaceProjector(profileIds: readonly string[]): Promise<void> {
  const successors = profileIds.map((profileId) => outputs.get(profileId))
  await Promise.all(successors.map((output) => output?.life?.settled))
  const isThere = (output?: Output) => output && listOutputsOn(output.displayId).length > 0
  if (successors.length > 0 && successors.every(isThere)) closeProjectorWindow()
}

const isListed = (output: Output) => outputs.get(output.profileId) === output
const listOutputsOn = (displayId: number) =>
  [...outputs.values()].filter((output) => output.displayId === displayId)
const isProjectorOn = (displayId: number) => isProjectorOpen() && getProjectorPlace() === displayId

const findDisplay = (displayId: number) => screen.getAllDisplays().find(({ id }) => id === displayId)

function openOutput(output: Output): void {
  output.life = new ScreenWindow({
    describe: () => ` [${output.profileId}]`,
    open: ({ isReturning, takesFocus }) => {
      const { profileId, displayId } = output
      if (isReturning) console.log(`重建投影窗口 [${profileId}] 到显示器 ${displayId}`)
      return openWindow(output, takesFocus)
    },
    crashed: () => pushStatus({ profileId: output.profileId, isOpen: false, crashed: true }),
    closed: () => closeOutput(output.profileId),
  })
}

/** Closes an output and forgets what it showed. `displayTaken`: another one is in its place. */
export function closeOutput(profileId: string, displayTaken?: boolean): void {
  const output = outputs.get(profileId)
  if (!output) return
  outputs.delete(profileId)
  lastPages.delete(profileId)
  pushStatus({ profileId, isOpen: false, displayTaken })
  output.life?.close()
}

export function closeAllOutputs(): void {
  for (const profileId of [...outputs.keys()]) closeOutput(profileId)
  lastPages.clear()
}

/** The single projector as well. */
export function closeAllScreens(): void {
  closeProjectorWindow()
  closeAllOutputs()
}

/** Takes the outputs off a display that has been unplugged, or their windows would jump to the operator's. */
export function leaveOutputDisplay(displayId: number): void {
  for (const output of outputs.values()) {
    if (output.displayId !== displayId || !output.life) continue
    console.log(`关闭投影窗口 [${output.profileId}]，因显示器 ${displayId} 已断开`)
    output.life.close()
    output.life = undefined
    reportOutput(output)
  }
}

/** The outputs of a display are back as soon as its cable is in again, with the page that is on by then. */
export function takeOutputDisplay(displayId: number): void {
  for (const output of outputs.values()) {
    if (output.displayId === displayId && !output.life) openOutput(output)
  }
}

export function followOutputDisplay({ id, bounds }: Display): void {
  for (const { displayId, life } of outputs.values()) {
    if (displayId === id) fillDisplay(life?.window, bounds)
  }
}

/** Open windows go on as other outputs, without a moment of darkness. From old to new profile id. */
export function renameOutputs(names: Readonly<Record<string, string>>): void {
  const renamed = [...outputs.values()].filter(({ profileId }) => profileId in names)
  const pages = new Map(renamed.map((output) => [output, lastPages.get(output.profileId)]))
  for (const { profileId } of renamed) {
    outputs.delete(profileId)
    lastPages.delete(profileId)
    pushStatus({ profileId, isOpen: false })
  }
  for (const output of renamed) {
    const profileId = names[output.profileId]
    closeOutput(profileId)
    output.profileId = profileId
    outputs.set(profileId, output)
    const page = pages.get(output)
    if (page) lastPages.set(profileId, page)
    output.life?.window?.setTitle(titleOf(profileId))
    reportOutput(output)
  }
}

export function showOnOutput(profileId: string, data: ProjectionData): void {
  const page = lastPages.get(profileId) ?? new LastPage()
  page.show(data)
  lastPages.set(profileId, page)
  safeSendToWindow(getOutputWindow(profileId), 'onShowSlide', data)
}

export function clearOnOutput(profileId: string): void {
  lastPages.delete(profileId)
  safeSendToWindow(getOutputWindow(profileId), 'onClearSlide')
}

/** Tells an editor page that has just started which outputs are open already. */
export function reportOutputs(): void {
  for (const output of outputs.values()) reportOutput(output)
}

/** Between a crash and the return there is nothing new to say. */
function reportOutput({ profileId, displayId, life }: Output): void {
  if (life?.window) pushStatus({ profileId, isOpen: true, displayId })
  else if (!life) pushStatus({ profileId, isOpen: false, displayDisconnected: true, displayId })
}

export function getOutputWindow(profileId: string): BrowserWindow | null {
  return outputs.get(profileId)?.life?.window ?? null
}

/** A page knows the name its output had when it opened; by now it may have another. */
export function getOutputOf(page: Sender): string | undefined {
  const isTheirs = ({ life }: Output) => life?.window?.webContents.id === page.id
  return [...outputs.values()].find(isTheirs)?.profileId
}

/** With the page that each shows. */
export const getOpenOutputs = () =>
  [...outputs.values()].map(({ profileId, displayId }) => ({
    profileId,
    displayId,
    page: lastPages.get(profileId)?.read(),
  }))

export const getOutputPages = (): LastPage[] => [...lastPages.values()]

export function getOutputWindows(): BrowserWindow[] {
  return [...outputs.values()].flatMap(({ life }) => life?.window ?? [])
}

export const hasOpenScreens = () => isProjectorOpen() || outputs.size > 0

/** F5: closes every projector window, or opens the single one on what the operator has before them. */
export function toggleProjector(): void {
  if (hasOpenScreens()) {
    closeAllScreens()
  } else {
    const free = getFreeDisplays(screen.getAllDisplays(), getOperatorDisplayId())
    createProjectorWindow({ fullscreenOnPrimary: free.length === 0 })
    pushToEditor('onShortcutProjectCurrent')
  }
}

/** Whether another window is on that display. */
const isFilled = (displayId: number, newcomer: Output) =>
  isProjectorOn(displayId) || listOutputsOn(displayId).some((output) => output !== newcomer && output.life)

const titleOf = (profileId: string) => `投影 - ${profileId}`

function openWindow(output: Output, takesFocus: boolean): BrowserWindow {
  const { profileId, displayId } = output
  const display = findDisplay(displayId) ?? screen.getPrimaryDisplay()
  const placement = fill(display, getOperatorDisplayId())
  const { alwaysOnTop } = placement
  const window = openScreen({
    placement,
    title: titleOf(profileId),
    profileId,
    skipTaskbar: alwaysOnTop,
    // On displays of their own, outputs open while the operator goes on typing in the editor.
    takesFocus: takesFocus && !alwaysOnTop,
    readPage: () => lastPages.get(output.profileId)?.read(),
    coversScreen: () => lastPages.has(output.profileId) && isFilled(displayId, output),
  })
  window.webContents.setKeyTable(outputKeys(output, window))
  window.on('unresponsive', () => {
    console.warn(`投影窗口无响应 [${output.profileId}]`)
    pushStatus({ profileId: output.profileId, isOpen: true, unresponsive: true, displayId })
  })
  window.on('responsive', () => {
    console.warn(`投影窗口恢复响应 [${output.profileId}]`)
    pushStatus({ profileId: output.profileId, isOpen: true, unresponsive: false, displayId })
  })
  window.webContents.on('redrawn', () => pushToEditor('onRedrawn', output.profileId))
  pushStatus({ profileId, isOpen: true, displayId })
  return window
}

/** The operator's keys work here too, since this window may have the focus. */
function outputKeys(output: Output, window: BrowserWindow): KeyRow[] {
  const developerTools: KeyRow[] = [
    { key: 'i', mod: true, shift: true, alt: 'any', press: () => window.webContents.toggleDevTools() },
  ]
  return [
    ...(process.env.NODE_ENV === 'development' ? developerTools : []),
    onePress('F5', toggleProjector),
    ...operatorKeys,
    ...handOnKeys(
      window,
      () => output.profileId,
      () => closeOutput(output.profileId),
    ),
  ]
}

function pushStatus(status: ProjectorInstanceStatus): void {
  pushToEditor('onProjectorInstanceStatus', status)
}
