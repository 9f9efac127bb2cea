import { fileURLToPath } from 'node:url'
import { chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { findChromium } from '../../shell/browser/find'

/**
 * Opens a blank page in a real browser with a module of the pages on `window.subject`: for what a
 * simulated DOM can't answer, such as the height of a text.
 */
export async function openWithModule(entry: URL): Promise<{ page: Page; close: () => Promise<void> }> {
  const bundles = await build({
    configFile: false,
    logLevel: 'error',
    define: { 'process.env.NODE_ENV': '"development"' },
    build: {
      write: false,
      minify: false,
      lib: { entry: fileURLToPath(entry), formats: ['iife'], name: 'subject' },
    },
  })
  const files = [bundles].flat().flatMap((bundle) => ('output' in bundle ? bundle.output : []))

  const browser = await chromium.launch({ executablePath: findChromium() })
  const page = await browser.newPage()
  // As the windows have it: without it, tables have letters of their own.
  await page.setContent('<!doctype html>')
  for (const file of files) {
    if (file.type === 'asset') await page.addStyleTag({ content: String(file.source) })
    else await page.addScriptTag({ content: `${file.code}\nwindow.subject = subject` })
  }
  return { page, close: () => browser.close() }
}
