/*
 * Runs two copies of the program side by side, one for each of two people, and lets them share
 * programme files through one platform: saving, opening, locking, conflicts, failures, planning
 * and leaving a team. Most steps go through the windows, some straight to the platform's API, and
 * faults are set through the services object of the first copy. The tests form one story in file
 * order. They share the module's variables, the saved file, its lock and what each editor shows,
 * so a test can't run alone or change places, and each has to leave the state that the next one
 * begins with.
 */
import { existsSync } from 'node:fs'
import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ProgramDocument } from '../bridge/records'
import { DEFAULT_STYLE } from '../renderer/program/style'
import { approveInBrowser } from './support/approve-in-browser'
import { CloudView } from './support/cloud-view'
import { pressKeys } from './support/keys'
import { makeSampleMedia, type SampleMedia, writeProgram } from './support/sample-program'
import { Selvane, until } from './support/selvane'

const TEAM = '敬拜团队'

let folder: string
let media: SampleMedia
let lydiasProgram: Selvane
/**
 * Set only by the first test, and replaced whenever this copy is restarted. The view made from it
 * has to be made anew then, as it belongs to the earlier process.
 */
let bensProgram: Selvane
let lydia: CloudView
let ben: CloudView
let team: { teamId: string; spaceId: string }

/**
 * Puts media in three kinds of places: two pages of an item, the film behind that item, and the
 * picture behind the whole programme. The test of opening collects the paths from the same three,
 * so a new place here needs a line there.
 */
const service = ({ dusk, waves, pages }: SampleMedia): ProgramDocument => ({
  program: [
    {
      type: 'image',
      id: 'pictures',
      title: '短宣照片',
      pages: pages.slice(0, 2).map((imageUrl, index) => ({
        index,
        imageUrl,
        thumbnailUrl: imageUrl,
        storageMode: 'external',
      })),
      currentPage: 0,
      style: { ...DEFAULT_STYLE, background: { type: 'video', path: waves } },
    },
    { type: 'announcement', id: 'notice', title: '早堂', content: '愿你平安' },
  ],
  defaultStyle: { ...DEFAULT_STYLE, background: { type: 'image', path: dusk } },
  profiles: [],
  displayAssignments: {},
})

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-cloud-'))
  media = await makeSampleMedia(folder)
  const file = await writeProgram(join(folder, '主日.qz'), service(media))
  lydiasProgram = await Selvane.startSignedIn({ args: [file] })
  lydia = await CloudView.of(lydiasProgram)
  team = await lydia.ask('POST', '/api/teams', { name: TEAM })
})
afterAll(async () => {
  // The programs end before the folder with their media goes. The question marks matter when the
  // setup or the first test failed, since a program may then never have been started.
  await bensProgram?.dispose()
  await lydiasProgram?.dispose()
  await rm(folder, { recursive: true, force: true })
})

test('a second person joins from another computer, with a password of their own', async () => {
  // The address is read from the running first copy and handed to the second, so that both talk to
  // the same platform and can see each other's files.
  const platform = await lydia.page.evaluate(() => environment.platformApiUrl)
  bensProgram = await Selvane.start({ environment: { PLATFORM_API_URL: platform } })
  const { code, address } = await bensProgram.startSignIn()
  const account = { code, email: 'ben@example.org', name: 'Ben', password: 'bread & fish' }
  // Two waits: the first yields a function, the second calls it and waits for what it does. The
  // sign-in has to be through before the view of this copy is made.
  await (await approveInBrowser(address, account))()
  await bensProgram.skipsWelcome()
  ben = await CloudView.of(bensProgram)
  // The role is used again later: the tests of planning and of removal find Ben as the member
  // whose role is editor. A second editor in this team would make those lookups ambiguous.
  await (await lydiasProgram.services()).join(team.teamId, account.email, 'editor')
})

test('a service that one has saved opens at the other with every picture and film', async () => {
  await lydia.savesAsNew(TEAM, '主日崇拜')
  await lydia.editor.hears('已保存到云端')
  // She has gone on in the new file.
  await lydia.badge.waitFor()
  await lydia.editor.choosesInFileMenu('新建')
  await ben.opensWhenFree(TEAM, '主日崇拜.qz')
  await ben.badge.waitFor()

  // The badge can be there before the programme is readable, so a failed read counts as not yet,
  // and so does any programme without exactly two items. Null makes the wait ask again.
  const { program, defaultStyle } = await until('the programme with its media', async () => {
    const opened = await ben.program().catch(() => null)
    return opened?.program.length === 2 ? opened : null
  })
  const [pictures] = program
  if (pictures.type !== 'image') throw new Error('The pictures are gone')
  // The order has to match the list of sources below, because they are compared by index: 0 and 1
  // are the pages, 2 is the film, 3 is the picture behind the programme.
  const arrived = [
    ...pictures.pages.map(({ imageUrl }) => imageUrl),
    pictures.style?.background?.path,
    defaultStyle?.background?.path,
  ]
  const sent = [...media.pages.slice(0, 2), media.waves, media.dusk]
  for (const [index, path] of arrived.entries()) {
    // Both copies run on one computer, so the first one's paths would open here too. Only a path
    // inside the second copy's own data folder shows that the file really came over, and the bytes
    // then show that it came whole.
    expect(path).toContain(bensProgram.userData)
    expect((await readFile(path!)).equals(await readFile(sent[index]))).toBe(true)
  }
})

test('while one edits, the other is told who, and finds the changes afterwards', async () => {
  await lydia.visits(TEAM)
  // Ben still has the file open from the test before, which is what holds the lock.
  await lydia.file('主日崇拜.qz').getByText('Ben 编辑中').waitFor()
  const open = lydia.file('主日崇拜.qz').getByRole('button', { name: '在编辑器中打开' })
  expect(await open.isDisabled()).toBe(true)
  await open.hover()
  await lydia.page.getByText(/Ben 正在编辑.*可以下载此文件/).waitFor()

  await ben.editor.renames('早堂', '晚堂')
  await ben.savesNextVersion('改到晚上')
  await ben.editor.hears('已保存为云端新版本')
  // A new programme gives the lock back.
  await ben.editor.choosesInFileMenu('新建')
  await ben.badge.waitFor({ state: 'hidden' })

  // Each attempt visits the list again and looks for both signs: the note of the new version, and
  // no mark of anybody editing. The file can be opened below only once both are true.
  await until('the changed file, free again', async () => {
    await lydia.visits(TEAM)
    const row = lydia.file('主日崇拜.qz')
    await row.getByText('改到晚上').waitFor()
    return (await row.getByText('编辑中').count()) === 0
  })
  const copy = join(folder, '带走.qz')
  // The answer is laid ready before the click, because the click is what brings up the dialog for
  // the path.
  await lydiasProgram.answerDialogs({ filePath: copy })
  await lydia.file('主日崇拜.qz').getByRole('button', { name: '下载文件' }).click()
  await lydia.editor.hears('文件已保存')
  // Everything is inside.
  expect((await stat(copy)).size).toBeGreaterThan((await stat(media.waves)).size)

  await lydia.opens('主日崇拜.qz')
  await expect.poll(() => lydia.editor.titles()).toEqual(['短宣照片', '晚堂'])
})

test('a platform that fails, or a file that is damaged there, costs nothing', async () => {
  const control = await lydiasProgram.services()
  // No reset follows in this test, so the second press of the save button counts on the fault
  // being used up by the first attempt.
  await control.fail({ path: '/api/spaces/*/files/*/versions', status: 503, body: '<h1>Maintenance</h1>' })
  await lydia.savesNextVersion('谢幕')
  const failure = lydia.page.getByRole('dialog').filter({ hasText: '保存到云端失败' })
  await failure.getByText('建议操作').waitFor()
  await failure.getByRole('button', { name: '关闭' }).click()
  await lydia.saveDialog.getByRole('button', { name: '保存新版本' }).click()
  await lydia.editor.hears('已保存为云端新版本')

  const files = `/api/spaces/${team.spaceId}/files`
  // Goes round the editor to make a file that it wouldn't write itself: the address request gives
  // the file its id, and the version then stores a programme whose single item is null. The
  // message expected below counts from one, so index 0 is reported as item 1.
  const place = await lydia.ask('POST', `${files}/upload-url`, { name: '坏了.qz', type: 'qz', size: 9 })
  const damaged = { version: 1, size: 9, content: { program: [null] } }
  await lydia.ask('POST', `${files}/${place.fileId}/versions`, damaged)
  await lydia.visits(TEAM)
  await lydia.opens('坏了.qz')
  await lydia.editor.hears('第 1 项无法识别')
  await lydia.page.getByRole('button', { name: '返回编辑器' }).first().click()
  // The editor has to show the programme from before, not a half-read or empty one.
  await expect.poll(() => lydia.editor.titles()).toEqual(['短宣照片', '晚堂'])
  // Nobody keeps the lock of a file that didn't open.
  const { lock } = await ben.ask('POST', `${files}/${place.fileId}/lock`, {})
  // The lock is asked for as Ben, so his name in the reply means that the failed opening left
  // nothing of Lydia's behind.
  expect(lock.lockedBy.displayName).toBe('Ben')
})

test('a platform that takes requests and never answers holds nobody up', async () => {
  const { page, editor } = lydia
  const control = await lydiasProgram.services()
  await control.fail({ path: '/api/spaces/*/files/*/versions', isHeld: true })
  await lydia.savesNextVersion('慢慢来')
  await lydia.saveDialog.getByRole('progressbar').waitFor()
  await pressKeys(page, 'Escape')
  await lydia.saveDialog.waitFor({ state: 'hidden' })
  // The service goes on meanwhile.
  const current = page.locator('li[aria-current]')
  // Which item is current depends on what went before. With 短宣照片 first and 晚堂 second, the key has
  // to point towards the other one: up from the second, down from the first. The wrong key would
  // have nowhere to go.
  const before = await current.textContent()
  await pressKeys(page, before?.includes('晚堂') ? 'ArrowUp' : 'ArrowDown')
  await expect.poll(() => current.textContent()).not.toBe(before)
  // Lets the held request go on. The message after it shows that closing the dialog did not cancel
  // the save.
  await control.reset()
  await editor.hears('已保存为云端新版本')
})

test('what counts is whether the platform answers, and a list that it didn’t give isn’t called empty', async () => {
  const { page } = lydia
  const control = await lydiasProgram.services()
  // Without the internet, but with a platform on this computer.
  await page.evaluate(() => dispatchEvent(new Event('offline')))
  await lydia.visits(TEAM)
  await lydia.file('主日崇拜.qz').waitFor()

  // The high count keeps the fault in force over repeated requests, until the reset below.
  await control.fail({ path: '/api/spaces/*/files', drop: true, times: 99 })
  await lydia.visits(TEAM)
  const retry = page.getByRole('button', { name: '重试' })
  await retry.waitFor()
  // A count doesn't wait, so it is taken only after the retry button has come. Before that, zero
  // would prove nothing.
  expect(await page.getByText('上传第一个文件').count()).toBe(0)
  await control.reset()

  // The platform's keeper may have signed everybody out.
  await control.fail({
    path: '/api/spaces/*/files',
    status: 401,
    body: '{"error":"登录状态已失效"}',
    times: 99,
  })
  await retry.click()
  await page.getByRole('button', { name: '重新登录' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '登录' }).waitFor()
  // Without the password the service goes on.
  await pressKeys(page, 'Escape')
  await control.reset()
  await retry.click()
  await lydia.file('主日崇拜.qz').waitFor()
  // Takes back the offline event from the start of the test, as the same page serves the tests
  // that follow.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await page.getByRole('button', { name: '返回编辑器' }).first().click()
})

test('the sign of a hall without a network comes to rest, which leaves the computer cool for hours', async () => {
  const { page } = lydia
  const control = await lydiasProgram.services()
  // Both are needed for the sign: the event says that the network is gone, and the failing health
  // request keeps the platform from proving otherwise.
  await control.fail({ path: '/health', status: 503, times: 99 })
  await page.evaluate(() => dispatchEvent(new Event('offline')))
  await page.getByLabel('网络连接已断开').waitFor()
  // A single thing that moves without end keeps the whole window drawing.
  const countEndless = () =>
    page.evaluate(
      () =>
        document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations === Infinity).length,
    )
  // Asked repeatedly, since the sign may move at first. It only has to come to rest within the
  // time of the poll.
  await expect.poll(countEndless).toBe(0)
  await control.reset()
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await page.getByLabel('网络连接已断开').waitFor({ state: 'detached' })
})

test('a file that comes after one has gone back to the editor replaces nothing there', async () => {
  const control = await lydiasProgram.services()
  const files = `/api/spaces/${team.spaceId}/files`
  const { fileId } = await lydia.ask('POST', `${files}/upload-url`, { name: '太慢.qz', type: 'qz', size: 9 })
  await lydia.ask('POST', `${files}/${fileId}/versions`, { version: 1, size: 9, content: { program: [] } })
  await control.fail({ path: '/api/spaces/*/files/*/download', isHeld: true })
  await lydia.visits(TEAM)
  await lydia.opens('太慢.qz')
  const download = `${files}/${fileId}/download`
  // Going back before the request has left would test nothing. The download has to be under way,
  // and held, when the editor returns.
  await until('the request for it', async () =>
    (await control.requests()).some(({ path }) => path === download),
  )
  await lydia.page.getByRole('button', { name: '返回编辑器' }).first().click()
  await control.reset()
  // While the lock is still taken the reply carries an error, and the wait asks again. Once it
  // succeeds, Ben holds the lock, which shows that Lydia's abandoned opening has let it go.
  const { lock } = await until('the free file', async () => {
    const reply = await ben.ask('POST', `${files}/${fileId}/lock`, {})
    return reply.error ? null : reply
  })
  expect(lock.lockedBy.displayName).toBe('Ben')
  // The late file has an empty programme, so if it had replaced anything, this list would be
  // empty.
  expect(await lydia.editor.titles()).toEqual(['短宣照片', '晚堂'])
})

test('work that comes back after an end goes over nothing that a colleague has saved meanwhile', async () => {
  await lydia.editor.choosesInFileMenu('新建')
  await lydia.badge.waitFor({ state: 'hidden' })
  await ben.opensWhenFree(TEAM, '主日崇拜.qz')
  await expect.poll(() => ben.editor.titles()).toContain('晚堂')
  // Renamed but not saved, so the new title exists only in this copy when it is restarted. That is
  // the work which has to come back.
  await ben.editor.renames('晚堂', '夜祷')
  // It ends as the system ends it, and gives the file free.
  bensProgram = await bensProgram.restart()
  await lydia.opensWhenFree(TEAM, '主日崇拜.qz')
  await expect.poll(() => lydia.editor.titles()).toContain('晚堂')
  await lydia.editor.renames('晚堂', '烛光晚祷')
  await lydia.savesNextVersion('点蜡烛')
  await lydia.editor.hears('已保存为云端新版本')
  await lydia.editor.choosesInFileMenu('新建')
  await lydia.badge.waitFor({ state: 'hidden' })

  ben = await CloudView.of(bensProgram)
  // The pattern allows a space because Ant Design puts one between the characters of a button with
  // two Chinese characters.
  await ben.page.getByRole('button', { name: /^恢\s?复$/ }).click()
  await expect.poll(() => ben.editor.titles()).toContain('夜祷')
  await ben.savesNextVersion('改成夜祷')
  const refusal = ben.page.getByRole('dialog').filter({ hasText: '保存到云端失败' })
  // Ben's recovered work rests on the version before Lydia's 烛光晚祷, so saving it as the next one
  // would cover hers. The refusal has to name her.
  await refusal.getByText(/Lydia 已保存了新版本/).waitFor()
  await refusal.getByRole('button', { name: '关闭' }).click()
  await pressKeys(ben.page, 'Escape')

  // Nor does a sign-out keep the file locked.
  await ben.page.evaluate(() => church.authLogout())
  await lydia.opensWhenFree(TEAM, '主日崇拜.qz')
  await expect.poll(() => lydia.editor.titles()).toContain('烛光晚祷')
  await bensProgram.signIn('ben@example.org', 'Ben')
  await ben.editor.choosesInFileMenu('新建')
  await ben.editor.hears(/“主日崇拜\.qz”有未保存的修改/)
})

test('a power cut costs no upload, and keeps no file locked that was only open', async () => {
  await lydia.editor.choosesInFileMenu('新建')
  await ben.opensWhenFree(TEAM, '主日崇拜.qz')
  await expect.poll(() => ben.editor.titles()).toContain('烛光晚祷')
  // The next start reads there what it has to give back.
  const note = join(bensProgram.userData, 'locked-cloud-file.json')
  // The note has to be on disk before the process is killed, or the next start would have nothing
  // to read and the lock would stay.
  await until('the note of the locked file', () => existsSync(note))
  const control = await lydiasProgram.services()
  // Keeps the upload from finishing before the kill, so that the row still says 上传中 and there is
  // something to resume.
  await control.fail({ path: '/storage/v1/upload/resumable/sign', drop: true, times: 1000 })
  await ben.visits(TEAM)
  const film = join(folder, '开场.mp4')
  await writeFile(film, 'a film')
  await ben.page.locator('input[type=file]').first().setInputFiles(film)
  await ben.file('开场.mp4').getByText('上传中').waitFor()
  await bensProgram.isKilled()

  await control.reset()
  bensProgram = await bensProgram.restart()
  ben = await CloudView.of(bensProgram)
  // The words that were refused are still his.
  await ben.page.getByRole('button', { name: /放\s?弃/ }).click()
  await ben.visits(TEAM)
  const row = ben.file('开场.mp4')
  await row.getByRole('button', { name: '下载文件' }).waitFor()
  // One row and one mark of v1: resuming must finish the upload that was begun, not add a second
  // file or a second version.
  await expect.poll(async () => [await row.count(), await row.getByText('v1').count()]).toEqual([1, 1])

  await lydia.opensWhenFree(TEAM, '主日崇拜.qz')
  await expect.poll(() => lydia.editor.titles()).toContain('烛光晚祷')
})

test('they plan who serves, and are warned of whoever can’t', async () => {
  const { page } = lydia
  const dialog = page.getByRole('dialog')
  await lydia.visits(TEAM)
  await page.getByRole('tab', { name: '成员' }).click()
  const row = page.getByRole('row').filter({ hasText: 'Ben' })
  await row.getByTitle('服事角色').click()
  await dialog.getByText('司琴/键盘').click()
  await dialog.getByRole('button', { name: '确定' }).click()
  await row.getByText('司琴/键盘').waitFor()

  await page.getByRole('tab', { name: '排班' }).click()
  await page.getByRole('button', { name: '新建排班' }).click()
  // Today, or yesterday if it is midnight just now.
  const day = await dialog.getByLabel('日期').inputValue()
  const { members } = await ben.ask('GET', `/api/teams/${team.teamId}/members`)
  const { user_id } = members.find(({ role }: { role: string }) => role === 'editor')
  // Sent after the day was read from the dialog, so that the absence falls on exactly the day
  // being planned.
  await ben.ask('PUT', `/api/teams/${team.teamId}/members/${user_id}/availability`, { dates: [day] })

  await dialog.getByLabel('标题').fill('感恩聚会')
  await dialog.getByRole('combobox', { name: '司琴/键盘' }).click()
  // Lists that were opened earlier can stay in the page hidden, so only the visible one is
  // searched.
  await page.locator('.ant-select-dropdown:visible').getByTitle('Ben').click()
  // Closes the list, and leaves what was entered.
  await pressKeys(page, 'Escape')
  await dialog.getByRole('button', { name: '保存' }).click()
  await page.getByText(`Ben 在 ${day} 不可用`).waitFor()
  // The plan is listed with Ben in it although he can't come: the warning informs, and doesn't
  // stop the saving.
  await page.getByRole('button', { name: /感恩聚会.*Ben/ }).waitFor()
})

test('who is taken out of the team keeps their work, and can save it elsewhere', async () => {
  await ben.visits(TEAM)
  // Lydia holds the file from the end of the test about the power cut. It has to be given back
  // before Ben can open it.
  await ben.file('主日崇拜.qz').getByText('Lydia 编辑中').waitFor()
  await lydia.editor.choosesInFileMenu('新建')
  await ben.opensWhenFree(TEAM, '主日崇拜.qz')
  await ben.badge.waitFor()
  const { members } = await lydia.ask('GET', `/api/teams/${team.teamId}/members`)
  const { user_id } = members.find(({ role }: { role: string }) => role === 'editor')
  // Taken out while the file is open in his editor, so the next save is the first to meet the
  // missing membership.
  await lydia.ask('DELETE', `/api/teams/${team.teamId}/members/${user_id}`)

  await ben.savesNextVersion('太晚了')
  const failure = ben.page.getByRole('dialog').filter({ hasText: '保存到云端失败' })
  await failure.getByText('空间不存在').first().waitFor()
  await failure.getByRole('button', { name: '关闭' }).click()
  // The same dialog goes on after the failure, now with a new file in his own space as the target,
  // which doesn't depend on the team.
  await ben.saveDialog.getByText('另存为新的云端文件').click()
  await ben.saveDialog.getByLabel('目标空间').click()
  await ben.page.locator('.ant-select-dropdown:visible').getByTitle('我的空间').click()
  await ben.saveDialog.getByRole('button', { name: '上传' }).click()
  await ben.editor.hears('已保存到云端')
  expect(await ben.editor.titles()).toEqual(['短宣照片', '烛光晚祷'])
})
