import { pageStorage } from '../system/page-storage'

export const LAYOUT_STORAGE_KEY = 'selvane.layout'

/** Which panels of the editor window are folded away. */
export interface LayoutFlags {
  readonly editorCollapsed: boolean
  readonly stylePanelCollapsed: boolean
}

export function readLayoutFlags(): LayoutFlags {
  const stored = readStored()
  return {
    editorCollapsed: Boolean(stored?.editorCollapsed),
    stylePanelCollapsed: Boolean(stored?.stylePanelCollapsed),
  }
}

function readStored(): Partial<Record<keyof LayoutFlags, unknown>> | null {
  try {
    return JSON.parse(pageStorage()?.getItem(LAYOUT_STORAGE_KEY) ?? 'null')
  } catch {
    return null
  }
}

export function storeLayoutFlags({ editorCollapsed, stylePanelCollapsed }: LayoutFlags): void {
  try {
    pageStorage()?.setItem(LAYOUT_STORAGE_KEY, JSON.stringify({ editorCollapsed, stylePanelCollapsed }))
  } catch {
    // A full storage costs no more than the panels' places at the next start.
  }
}
