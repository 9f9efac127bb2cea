/*
 * Checks with a real browser that blanking out overwritten values removes them from the log and
 * leaves a storage that the browser still reads. The browser runs twice on one profile, and the
 * log is changed between the two runs, while no browser has it open.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { findChromium } from './find'
import { forgetOverwrittenValues } from './forget-overwritten'

test('a value that was overwritten is gone from the disk, and all others stay', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'selvane-profile-'))
  await writeFile(join(profile, 'page.html'), '')
  const open = async () => {
    const browser = await chromium.launchPersistentContext(profile, { executablePath: findChromium() })
    const page = await browser.newPage()
    await page.goto(pathToFileURL(join(profile, 'page.html')).href)
    return { browser, page }
  }
  const onDisk = async () => {
    const folder = join(profile, 'Default/Local Storage/leveldb')
    // Latin-1 turns every byte into one character, so binary logs can be searched for plain text.
    const logs = (await readdir(folder)).filter((name) => name.endsWith('.log'))
    return (await Promise.all(logs.map((name) => readFile(join(folder, name), 'latin1')))).join()
  }

  const first = await open()
  // Longer than a block of the log.
  await first.page.evaluate(() => localStorage.setItem('long', '光'.repeat(18_000)))
  await first.page.evaluate(() => localStorage.setItem('settings', 'with the plain secret'))
  // The browser writes its storage to the disk with a delay.
  await vi.waitFor(async () => expect(await onDisk()).toContain('plain secret'))
  await first.page.evaluate(() => localStorage.setItem('settings', 'without'))
  await first.browser.close()
  // Without this the check below could pass merely because the browser had tidied up by itself.
  expect(await onDisk()).toContain('plain secret')

  forgetOverwrittenValues(profile)
  expect(await onDisk()).not.toContain('plain secret')
  const second = await open()
  // Compares the whole storage, so a lost, changed or additional key fails as well.
  expect(await second.page.evaluate(() => ({ ...localStorage }))).toEqual({
    long: '光'.repeat(18_000),
    settings: 'without',
  })
  await second.browser.close()
  await rm(profile, { recursive: true, force: true })
})
