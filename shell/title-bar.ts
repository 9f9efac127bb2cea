import type { WindowState } from './placement'
import { locale } from './system/locale'

/** What a page shows in place of the system's title bar. */
export interface TitleBar {
  readonly color: string
  readonly symbolColor: string
  /** Logical pixels. */
  readonly height: number
  readonly state: WindowState
  /** Whether the window can be moved by the page's own bar, and resized at its edges. */
  readonly canDrag: boolean
  readonly texts: typeof english
}

export type TitleBarButton = 'minimize' | 'maximize' | 'close'

const english = { minimize: 'Minimize', maximize: 'Maximize', restore: 'Restore', close: 'Close' }
const chinese: typeof english = { minimize: '最小化', maximize: '最大化', restore: '还原', close: '关闭' }

/** In the system's language, like the title bars of its other windows. */
export function titleBarTexts(): typeof english {
  return locale().startsWith('zh') ? chinese : english
}
