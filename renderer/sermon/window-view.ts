import { create } from 'zustand'
import { systemAPI } from '../system/system'
import type { PendingPrompt } from './assistant/AISermonPanel'

export type RightPanelTab = 'bible' | 'ai' | 'commentary' | 'projection'

interface WindowView {
  /** the way of preaching whose guide is open */
  readonly guideType: string | null
  readonly focusMode: boolean
  /** in focus mode the title bar comes when it is wanted */
  readonly toolbarVisible: boolean
  readonly showAuxPanel: boolean
  readonly rightPanelTab: RightPanelTab
  /** null while the cursor isn't in the text */
  readonly currentBlockType: string | null
  readonly activeSlideIdx: number | null
  readonly activeOutlineIdx: number | null
  readonly pendingAIMessage: PendingPrompt | null
}

/** What the window shows of the sermon, and where the preacher is in it. */
export const useWindowView = create<WindowView>(() => ({
  guideType: null,
  focusMode: false,
  toolbarVisible: true,
  showAuxPanel: false,
  rightPanelTab: 'bible',
  currentBlockType: null,
  activeSlideIdx: null,
  activeOutlineIdx: null,
  pendingAIMessage: null,
}))

const { getState: get, setState: set } = useWindowView

export function toggleFocusMode(focusMode = !get().focusMode): void {
  set({ focusMode, toolbarVisible: !focusMode })
  systemAPI.setFullScreen(focusMode).catch((error) => console.warn('[sermon] full screen:', error))
}

export const toggleAuxPanel = () => set(({ showAuxPanel }) => ({ showAuxPanel: !showAuxPanel }))

/** Shows a tab, also when focus mode has hidden the panel. */
export function showPanel(rightPanelTab: RightPanelTab): void {
  set(({ focusMode, showAuxPanel }) => ({ rightPanelTab, showAuxPanel: showAuxPanel || focusMode }))
}

let lastPrompt = 0

export function askAssistant(text: string): void {
  set({ pendingAIMessage: { serial: ++lastPrompt, text } })
  showPanel('ai')
}
