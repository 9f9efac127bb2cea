/*
 * Gives the sermon window its look and puts the writer inside it. One set of colours feeds the
 * kit's theme, the CSS variables on the root element and the title bar, all while the module loads
 * and so before the component is first drawn. The component itself starts two input helpers once
 * and supplies the theme and messages to everything below.
 */
import { ConfigProvider, App as KitApp } from 'antd'
import { useEffect } from 'react'
import { systemAPI } from '../system/system'
import { startFieldUndo } from '../ui/input/field-undo'
import { PasteRules } from '../ui/input/PasteRules'
import { startDialogRule } from '../ui/input/typed-dialogs'
import { kitConfiguration, themeVariables } from '../ui/theme'
import { POPUP_LEVEL } from './levels'
import { SermonWriterApp } from './SermonWriterApp'

const LOOK = { themeMode: 'dark', background: '#1e1e1e', primaryColor: '#1890ff', fontSize: 14 } as const

const { theme, ...kit } = kitConfiguration(LOOK, true, 'zh-CN')
const token = { ...theme?.token, borderRadius: 4, zIndexPopupBase: POPUP_LEVEL }
/**
 * One level under the other popups, so that a tooltip doesn't cover an open menu.
 */
const components = { ...theme?.components, Tooltip: { zIndexPopup: POPUP_LEVEL - 1 } }

for (const [name, value] of Object.entries(themeVariables(LOOK, true))) {
  document.documentElement.style.setProperty(name, value)
}

systemAPI.setTitleBarOverlay({ color: LOOK.background, symbolColor: '#cccccc' })

/** The preacher's window has its own dark dress, whatever the editor looks like. */
export function App() {
  useEffect(startFieldUndo, [])
  useEffect(startDialogRule, [])
  return (
    <ConfigProvider {...kit} theme={{ ...theme, token, components }}>
      <KitApp component={false} message={{ top: 46 }}>
        <PasteRules refusal="粘贴的文字过长，没有放进来" />
        <SermonWriterApp />
      </KitApp>
    </ConfigProvider>
  )
}
