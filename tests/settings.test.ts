/*
 * Changes the look, language and picture in the settings dialog and restarts the app to see what
 * has stayed. The app, its page and the dialog are shared variables that every start sets anew.
 * The tests depend on their order: the first switches to Traditional Chinese, in whose words the
 * later ones look for their buttons, and the last unbinds the device, after which nobody is signed
 * in.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { pressKeys } from './support/keys'
import { chooseFromMenu } from './support/menu'
import { Selvane, until, VERSION } from './support/selvane'

let app: Selvane
let page: Page
let settings: Locator

const tab = (name: string) => settings.getByRole('tab', { name }).click()
const theme = () => page.evaluate(() => document.documentElement.dataset.theme)

/**
 * Used for the first start and for every restart, since locators made for the old window do not
 * reach the new one.
 */
async function sitDown(started: Promise<Selvane>) {
  app = await started
  page = await app.editor()
  // The dialog's name changes with the language during the first test, so both spellings are
  // accepted.
  settings = page.getByRole('dialog', { name: /^(设置|設置)$/ })
}

beforeAll(() => sitDown(Selvane.startSignedIn()))
afterAll(() => app?.dispose())

test('the user makes the window their own, and it stays so', async () => {
  await page.getByRole('button', { name: '文件', exact: true }).click()
  await chooseFromMenu(page, '设置')
  await tab('外观')
  await settings.getByText('浅色').click()
  await until('a light window', async () => (await theme()) === 'light')

  await tab('语言和区域')
  await settings.getByRole('combobox').click()
  await page.getByTitle('繁體中文').click()
  await tab('關於')
  await settings.getByText(`版本 ${VERSION}`).waitFor()

  // Escape closes the list, then the dialog, and nothing else.
  await tab('語言和區域')
  await settings.getByRole('combobox').click()
  await page.getByTitle('English').waitFor()
  await pressKeys(page, 'Escape')
  // The list must be gone before the dialog is looked at, because that check does not wait.
  await page.getByTitle('English').waitFor({ state: 'hidden' })
  expect(await settings.isVisible()).toBe(true)
  await pressKeys(page, 'Escape')
  await settings.waitFor({ state: 'hidden' })

  await sitDown(app.restart())
  // The button's Traditional name shows that the language has outlived the restart.
  await page.getByRole('button', { name: '賬號設置' }).waitFor()
  expect(await theme()).toBe('light')
})

test('every link about the program leads to a page', async () => {
  await page.getByRole('button', { name: '賬號設置' }).click()
  await tab('關於')
  const links = settings.getByRole('navigation').getByRole('button')
  // Listing the links does not wait for them, and would give an empty list if they were not drawn
  // yet.
  await links.first().waitFor()
  for (const link of await links.all()) await link.click()
  const opened = await until('four pages', async () => {
    // Opened addresses are collected in this file, one to a line. It may not exist yet, which
    // counts as empty, and the last four lines are taken once there are at least four.
    const text = await readFile(join(app.userData, 'opened-addresses'), 'utf8').catch(() => '')
    const addresses = text.split('\n').filter(Boolean)
    return addresses.length >= 4 ? addresses.slice(-4) : undefined
  })
  // The address is compared along with the status, so that a failure names the page it belongs to.
  for (const address of opened) expect([address, (await fetch(address)).status]).toEqual([address, 200])
})

test('a new picture shows at once, and in the title bar after the next start', async () => {
  const picture = join(import.meta.dirname, '../renderer/ui/icon-16.png')
  await tab('賬號')
  await settings.locator('input[type=file]').setInputFiles(picture)
  await settings.locator('button img').waitFor()

  await sitDown(app.restart())
  await page.getByRole('button', { name: '賬號設置' }).locator('img').waitFor()
})

test('unbinding leads back to the sign-in', async () => {
  await page.getByRole('button', { name: '賬號設置' }).click()
  await settings.getByRole('button', { name: '解綁設備' }).click()
  // The name has to match exactly, or “解綁設備” in the settings would be found as well.
  await page.getByRole('dialog').getByRole('button', { name: '解綁', exact: true }).click()
  await page.getByRole('button', { name: '登錄', exact: true }).waitFor()
})
