import type { Locator } from 'playwright-core'

/** Drags files out of a folder and lets them go over a place. A simulated drag takes plain letters only. */
export async function dropFiles(place: Locator, files: readonly string[]): Promise<void> {
  // What has just opened may still be moving; a click waits until it stands still.
  await place.click({ trial: true })
  const box = await place.boundingBox()
  const page = place.page()
  const session = await page.context().newCDPSession(page)
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', {
      type,
      x: box!.x + box!.width / 2,
      y: box!.y + box!.height / 2,
      data: { items: [], files: [...files], dragOperationsMask: 1 },
    })
  }
  await session.detach()
}
