// Runs in every window before the page's own scripts. The one place where the bridge meets the shell.
import { openTransport } from '../shell/page-transport'
import { publishBridge } from './page-bridge'

publishBridge(globalThis, openTransport())
