import type { Locator } from 'playwright-core'
import { until } from './selvane'

/** Drags files out of a folder and lets them go over a place. */
export async function dropFiles(place: Locator, files: readonly string[]): Promise<void> {
  const page = place.page()
  const session = await page.context().newCDPSession(page)
  const drop = await place.evaluateHandle((element) => {
    const drop = { hasArrived: false }
    const arrive = () => {
      drop.hasArrived = true
    }
    element.addEventListener('drop', arrive, { capture: true, once: true })
    return drop
  })
  // A dialog that has just opened stands still for a moment before it comes up: what is let go then falls beside it.
  await until('the drop', async () => {
    await place.click({ trial: true })
    const box = await place.boundingBox()
    const [x, y] = [box!.x + box!.width / 2, box!.y + box!.height / 2]
    const data = { items: [], files: [...files], dragOperationsMask: 1 }
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await session.send('Input.dispatchDragEvent', { type, x, y, data })
    // It may be on its way still; a second one would bring the files twice.
    return drop.evaluate(async (drop) => {
      for (let look = 0; look < 100 && !drop.hasArrived; look++)
        await new Promise((resolve) => setTimeout(resolve, 20))
      return drop.hasArrived
    })
  })
  await session.detach()
}
