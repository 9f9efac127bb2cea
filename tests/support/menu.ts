import type { Page } from 'playwright-core'

/** Chooses an entry once its menu has come to rest: a click on one that still unfolds can hit its neighbour. */
export async function chooseFromMenu(page: Page, name: string | RegExp): Promise<void> {
  const entry = page.getByRole('menuitem', { name })
  await entry.waitFor()
  await entry.evaluate(waitForRest)
  await entry.click()
}

/** Runs in the page. */
async function waitForRest(): Promise<void> {
  const nextFrame = () => new Promise(requestAnimationFrame)
  await nextFrame()
  await nextFrame()
  const movements = document
    .getAnimations()
    .filter(({ effect }) => effect?.getTiming().iterations !== Infinity)
  await Promise.allSettled(movements.map(({ finished }) => finished))
}
