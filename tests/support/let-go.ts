import type { Page } from 'playwright-core'

/**
 * Drops what is being dragged. For 50 ms more the page takes every click for the end of that movement; a hand is never
 * so quick, a story is.
 */
export async function letGo(page: Page): Promise<void> {
  await page.mouse.up()
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 50)))
}
