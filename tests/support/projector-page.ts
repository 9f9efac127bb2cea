import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import react from '@vitejs/plugin-react'
import { type Browser, chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { vi } from 'vitest'
import type { ChurchAPI, Environment } from '../../bridge/page-bridge'
import type { ProjectionData, VideoPlaybackState, WidgetRuntimeState } from '../../bridge/records'
import { findChromium } from '../../shell/browser/find'
import { waiting } from './selvane'

const RENDERER = fileURLToPath(new URL('../../renderer/', import.meta.url))

/** The main process's side of a projector page's bridge. */
interface StandIn {
  readonly sent: unknown[][]
  /** whether the page took pushes as soon as its scripts had run, which is when the bridge begins to deliver them */
  listenedAtOnce: boolean
  show(data: ProjectionData): void
  clear(): void
  videoState(state: VideoPlaybackState): void
  widgetState(widgetId: string, state: WidgetRuntimeState): void
}

declare global {
  var standIn: StandIn
}

export interface ProjectorPages {
  open(options?: { width?: number; height?: number; query?: string; resources?: string }): Promise<Page>
  close(): Promise<void>
}

/** Builds the real projector page and opens it as a window does: from the disk, with a bridge that is already there. */
export async function startProjectorPages(): Promise<ProjectorPages> {
  const folder = mkdtempSync(join(tmpdir(), 'selvane-projector-'))
  // Under a test runner the page would be built for development, slower and with other messages.
  vi.stubEnv('NODE_ENV', 'production')
  await build({
    configFile: false,
    logLevel: 'error',
    root: RENDERER,
    base: './',
    publicDir: false,
    plugins: [react()],
    build: {
      outDir: folder,
      emptyOutDir: true,
      rolldownOptions: { input: join(RENDERER, 'projector.html') },
    },
  })
  vi.unstubAllEnvs()
  const browser: Browser = await chromium.launch({
    executablePath: findChromium(),
    args: [
      '--allow-file-access-from-files',
      '--disable-web-security',
      '--autoplay-policy=no-user-gesture-required',
    ],
  })
  return {
    async open({ width = 1280, height = 720, query = '', resources = '' } = {}) {
      const context = await browser.newContext({ viewport: { width, height } })
      context.setDefaultTimeout(waiting.longestMs)
      const page = await context.newPage()
      await page.addInitScript(installStandIn, resources)
      await page.goto(`${pathToFileURL(join(folder, 'projector.html'))}${query}`)
      return page
    },
    async close() {
      await browser.close()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

/** Runs in the page. */
function installStandIn(resources: string): void {
  const sent: unknown[][] = []
  // biome-ignore lint/suspicious/noExplicitAny: each push has its own payload
  const listeners: Record<string, (...payload: any[]) => void> = {}
  const subscribe =
    (name: string) =>
    // biome-ignore lint/suspicious/noExplicitAny: the same
    (listener: (...payload: any[]) => void): (() => void) => {
      listeners[name] = listener
      return () => delete listeners[name]
    }
  const send =
    (name: string) =>
    (...args: unknown[]): Promise<void> => {
      sent.push([name, ...args])
      return Promise.resolve()
    }
  const church: Partial<ChurchAPI> = {
    getResourcePath: () => Promise.resolve(resources),
    getUserResourcePath: () => Promise.resolve(resources),
    getCustomFontFaces: () => Promise.resolve([]),
    onShowSlide: subscribe('show'),
    onClearSlide: subscribe('clear'),
    onVideoStateUpdate: subscribe('videoState'),
    onWidgetStateUpdate: subscribe('widgetState'),
    sendNavigate: send('sendNavigate'),
    closeProjector: send('closeProjector'),
    closeProjectorInstance: send('closeProjectorInstance'),
  }
  Object.assign(globalThis, {
    church,
    environment: { platformApiUrl: '', countdowns: [], signIn: '' } satisfies Environment,
    standIn: {
      sent,
      listenedAtOnce: false,
      show: (data) => listeners.show(data),
      clear: () => listeners.clear(),
      videoState: (state) => listeners.videoState(state),
      widgetState: (id, state) => listeners.widgetState(id, state),
    } satisfies StandIn,
  })
  document.addEventListener('DOMContentLoaded', () => {
    standIn.listenedAtOnce = 'show' in listeners
  })
}
