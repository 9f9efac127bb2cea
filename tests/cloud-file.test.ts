/*
 * Lets two people, each with a program of their own, share files on a local platform, and checks
 * whose save goes in, who holds the lock and which words end up newest. What happens behind a
 * program's back goes straight to the platform through `ask`, so that a test can time it, while
 * the saves under test go through the dialogs. A table crosses troubles of the line with what Ben
 * does meanwhile; the tests after it each follow one story. They share the platform and both
 * people, so files are kept apart by name or team, and a changed role or restarted program has to
 * be put right for the next test.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { DEFAULT_STYLE } from '../renderer/program/style'
import { type LocalServices, startLocalServices } from '../services'
import { controlServices } from '../services/control-client'
import { backUp } from '../services/server/backup'
import { restore } from '../services/server/restore'
import { CloudView } from './support/cloud-view'
import { pressKeys } from './support/keys'
import { Selvane } from './support/selvane'

const TEAM = '敬拜团队'
const SECRET = 'only-for-tests'
/** Away from the usual one, which programs of other stories may take while the platform starts anew. */
const PORT = 20_000 + (process.pid % 10_000)

let folder: string
let services: LocalServices
let programs: Selvane[]
let lydia: CloudView
let ben: CloudView
let team: { teamId: string; spaceId: string }

/**
 * Every start uses the same folder, which brings the data back, and the same port, since the
 * programs keep the address they were given. Process 43210, for example, gets 20000 + 3210 =
 * 23210.
 */
const start = async () => {
  services = await startLocalServices({
    folder: join(folder, 'platform'),
    port: PORT,
    controlSecret: SECRET,
  })
}
/**
 * A function, because `services` is still unset when the file is loaded and is replaced at each
 * restart.
 */
const control = () => controlServices(services.url, SECRET)

async function startProgram(email: string, name: string): Promise<CloudView> {
  const program = await Selvane.start({ environment: { PLATFORM_API_URL: services.url } })
  // Noted before the sign-in, so that a program whose sign-in fails is closed at the end as well.
  programs.push(program)
  await program.signIn(email, name)
  return CloudView.of(program)
}

/** Answers where that sets aside what was there. */
const restorePlatform = async (copy = join(folder, 'backup')) => {
  // The platform has to let go of its folder before the copy takes its place. What comes back from
  // `restore` can itself be passed in as the next `copy`.
  await services.stop()
  const { aside } = await restore(copy, join(folder, 'platform'))
  await start()
  return aside
}

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-cloud-file-'))
  programs = []
  await start()
  lydia = await startProgram('lydia@example.org', 'Lydia')
  ben = await startProgram('ben@example.org', 'Ben')
  team = await lydia.ask('POST', '/api/teams', { name: TEAM })
  await control().join(team.teamId, 'ben@example.org', 'editor')
})
afterAll(async () => {
  for (const program of programs) await program.dispose()
  await services?.stop()
  await rm(folder, { recursive: true, force: true })
})

const service = (title: string) => ({
  size: 1,
  content: { program: [{ type: 'announcement', id: 'notice', title, content: '愿你平安' }] },
})
/**
 * Worked out at each use, as `team` is known only once `beforeAll` has run.
 */
const files = () => `/api/spaces/${team.spaceId}/files`

/** A service in the space of a team, as the platform knows it. */
async function addService(name: string, title: string, saved = service(title), place = files()) {
  // Uploading takes two calls: the first yields the id, the second brings the content as version
  // 1. The path returned at the end takes endings such as `/lock` or `/download`.
  const { fileId } = await lydia.ask('POST', `${place}/upload-url`, { name, type: 'qz', size: 1 })
  await lydia.ask('POST', `${place}/${fileId}/versions`, { version: 1, ...saved })
  return `${place}/${fileId}`
}

/** Its media go to the platform before its words. */
function withPicture(saved: ReturnType<typeof service>) {
  const background = { type: 'image', path: 'image/still-water.jpg' }
  return { ...saved, content: { ...saved.content, defaultStyle: { ...DEFAULT_STYLE, background } } }
}

async function opens(person: CloudView, name: string, title: string, space = TEAM): Promise<void> {
  await person.opensWhenFree(space, name)
  // The whole list is compared, so words left over from the file opened before don't pass.
  await expect.poll(() => person.editor.titles()).toEqual([title])
}

const newestTitle = async (file: string) =>
  (await lydia.ask('GET', `${file}/download`)).content.program[0].title

async function holderOf(file: string): Promise<string | undefined> {
  // A path ends with the file's id, which finds it in the list. Without a lock the answer is
  // undefined; a file that isn't in the team's space makes the next line throw.
  const listed = (await lydia.ask('GET', files())).files.find(({ id }: { id: string }) => file.endsWith(id))
  return listed.lock?.lockedBy.displayName
}

/** Every few minutes a program asks for its file, and when its computer wakes up. */
const wakesUp = ({ page }: CloudView) => page.evaluate(() => void dispatchEvent(new Event('online')))

const refusal = ({ page }: CloudView) => page.getByRole('dialog').filter({ hasText: '保存到云端失败' })
const readsRefusal = async (person: CloudView, words: RegExp) => {
  await refusal(person).getByText(words).first().waitFor()
  await refusal(person).getByRole('button', { name: '关闭' }).click()
  // Waits until it has gone, so that the next refusal isn't mistaken for this one and the save
  // dialog beneath can be used again.
  await refusal(person).waitFor({ state: 'hidden' })
}
/** The first time, Chromium itself asks again. */
const losesAnswers = () =>
  control().fail({ method: 'POST', path: `${files()}/*/versions`, isUnheard: true, times: 99 })

/** What Ben does with a file while Lydia's computer sleeps, what Lydia reads, and whose it is after her save. */
const colleagues = {
  'nobody else came': { does: async () => {}, reads: null, holder: 'Lydia' },
  'Ben has only looked in': {
    // Locking and unlocking makes no new version, so this has to end just as if nobody had come.
    // An entry without `refusal` and `newest` stands for a save that goes in.
    does: async (file: string) => {
      await ben.ask('POST', `${file}/lock`, {})
      await ben.ask('DELETE', `${file}/lock`)
    },
    reads: null,
    holder: 'Lydia',
  },
  'Ben is editing': {
    // Ben holds the lock but saves nothing, so the newest title stays 早堂 and Lydia's 午堂 is
    // refused.
    does: (file: string) => ben.ask('POST', `${file}/lock`, {}),
    reads: /此文件已由其他人接手编辑/,
    refusal: /Ben 正在编辑此文件/,
    newest: '早堂',
    holder: 'Ben',
  },
  'Ben has saved': {
    // By the end the lock is free again, yet Lydia's words have grown from an older version, so a
    // free lock alone must not let them in.
    does: async (file: string) => {
      await ben.ask('POST', `${file}/lock`, {})
      await ben.ask('POST', `${file}/versions`, service('晚堂'))
      await ben.ask('DELETE', `${file}/lock`)
    },
    reads: /Ben 已保存了新版本/,
    refusal: /Ben 已保存了新版本/,
    newest: '晚堂',
    // Nobody is kept out by words that can't go in.
    holder: undefined,
  },
  'Ben has brought an earlier version back': {
    // The title is 早堂 before and after going back, so the change can't be noticed by the words,
    // only by the versions.
    does: (file: string) => ben.ask('POST', `${file}/rollback`, { version: 1 }),
    reads: /Ben 已保存了新版本/,
    refusal: /Ben 已保存了新版本/,
    newest: '早堂',
    holder: undefined,
  },
} as const

/**
 * What happens between Lydia's change and her waking up. The lost answer has an empty entry here
 * because the test arranges it later, right before the save.
 */
const lines = {
  'a good line': async () => {},
  'an answer that gets lost': async () => {},
  'a platform that was started anew': async () => {
    await services.stop()
    await start()
  },
  'a platform that was restored': restorePlatform,
}

/**
 * Four lines times five colleagues make twenty cases. `Object.keys` gives plain strings, and the
 * cast lets both tables be indexed with them again.
 */
const cells = Object.keys(lines).flatMap((line) =>
  Object.keys(colleagues).map(
    (colleague) => [line, colleague] as [keyof typeof lines, keyof typeof colleagues],
  ),
)

test.each(cells)('over %s, when %s', async (line, colleague) => {
  const { does, reads, holder, ...expected } = colleagues[colleague]
  // The place in the table names the file, so no two cases meet: a lost answer when Ben has saved
  // is 5 + 3 and gets `8.qz`.
  const name = `${cells.findIndex((cell) => cell[0] === line && cell[1] === colleague)}.qz`
  const file = await addService(name, '早堂')
  // Taken between versions 1 and 2: after the restore the platform knows only the first, while
  // Lydia's program has opened the second.
  if (line === 'a platform that was restored') await backUp(join(folder, 'platform'), join(folder, 'backup'))
  await lydia.ask('POST', `${file}/versions`, service('早堂'))
  await opens(lydia, name, '早堂')
  await lydia.editor.renames('早堂', '午堂')

  // The trouble comes before Ben acts, since a restore after him would wipe out what he has done.
  await lines[line]()
  // Her lock has lapsed by now.
  await lydia.ask('DELETE', `${file}/lock`)
  await does(file)
  await wakesUp(lydia)
  // With nothing to read, the returned lock is the sign that her program has finished asking; a
  // save before that would race with it.
  if (reads) await lydia.editor.hears(reads)
  else await expect.poll(() => holderOf(file)).toBe('Lydia')

  // Arranged this late and only for posted versions, so the lock calls above get their answers. It
  // holds for up to 99 requests, enough to outlast repeats, and is lifted by `reset`.
  if (line === 'an answer that gets lost') await losesAnswers()
  await lydia.savesNextVersion('午堂')
  if (line === 'an answer that gets lost') {
    await readsRefusal(lydia, /网络连接中断/)
    await control().reset()
    // The save dialog is still open beneath the refusal, so the same save is sent again. It has to
    // end as the table says, even if the first attempt did arrive.
    await lydia.saveDialog.getByRole('button', { name: '保存新版本' }).click()
  }
  if ('refusal' in expected) {
    await readsRefusal(lydia, expected.refusal)
    await pressKeys(lydia.page, 'Escape')
  } else {
    await lydia.editor.hears(line === 'a platform that was restored' ? /平台曾恢复/ : '已保存为云端新版本')
  }
  await lydia.saveDialog.waitFor({ state: 'hidden' })
  expect(await newestTitle(file)).toBe('newest' in expected ? expected.newest : '午堂')
  // Polled, as the lock may change hands a moment after the dialog has closed; undefined means
  // that nobody holds the file.
  await expect.poll(() => holderOf(file)).toBe(holder)
})

/** Lydia has words for a file in which Ben has saved newer ones. */
async function isOutrun(name: string): Promise<string> {
  const file = await addService(name, '早堂')
  await opens(lydia, name, '早堂')
  await lydia.editor.renames('早堂', '午堂')
  // Her lock goes first so that Ben can take his own. She isn't woken afterwards, so it is left to
  // her save to find out.
  await lydia.ask('DELETE', `${file}/lock`)
  await colleagues['Ben has saved'].does(file)
  return file
}

async function savesElsewhere(person: CloudView, space: string, name: string): Promise<void> {
  const { saveDialog, page } = person
  // Expects the save dialog to be open already, and leaves the outcome to the caller, since some
  // of these uploads are meant to fail.
  await saveDialog.getByText('另存为新的云端文件').click()
  await saveDialog.getByLabel('目标空间').click()
  // Ant Design draws the list outside the dialog and may keep closed lists in the page, hence the
  // search through the whole page for a visible one.
  await page.locator('.ant-select-dropdown:visible').getByTitle(space).click()
  await saveDialog.getByLabel('文件名').fill(name)
  await saveDialog.getByRole('button', { name: '上传' }).click()
}

test('after a refusal she goes on in a new file, and the old one is free', async () => {
  const file = await isOutrun('refused.qz')
  await lydia.savesNextVersion('午堂')
  await readsRefusal(lydia, /Ben 已保存了新版本/)
  expect(await holderOf(file)).toBeUndefined()
  // The answer gets lost, and she tries again.
  await losesAnswers()
  await savesElsewhere(lydia, TEAM, 'elsewhere')
  await readsRefusal(lydia, /网络连接中断/)
  await control().reset()
  // Space and name are still filled in, so one click repeats the upload. Were the repeat taken for
  // another file, `elsewhere.qz` would be listed twice below.
  await lydia.saveDialog.getByRole('button', { name: '上传' }).click()
  await lydia.editor.hears('已保存到云端')

  // One more change shows which file the editor belongs to by now: 夜祷 has to land in the new one,
  // while the old one keeps Ben's 晚堂.
  await lydia.editor.renames('午堂', '夜祷')
  await lydia.savesNextVersion('夜祷')
  await lydia.editor.hears('已保存为云端新版本')
  const listed: { id: string; name: string }[] = (await lydia.ask('GET', files())).files
  const made = listed.filter(({ name }) => name === 'elsewhere.qz')
  expect(made).toHaveLength(1)
  expect(await newestTitle(`${files()}/${made[0].id}`)).toBe('夜祷')
  await expect.poll(() => holderOf(`${files()}/${made[0].id}`)).toBe('Lydia')
  expect(await newestTitle(file)).toBe('晚堂')
})

test('who begins with last week’s file saves it as a new one, goes on there, and lets go of the old one', async () => {
  const lastWeek = await addService('last week.qz', '上周')
  await opens(lydia, 'last week.qz', '上周')
  await lydia.editor.renames('上周', '本周')
  await lydia.editor.choosesInFileMenu('保存到云端...')
  await savesElsewhere(lydia, TEAM, 'this week')
  await lydia.editor.hears('已保存到云端')
  await lydia.page.getByRole('banner').getByText('this week.qz').waitFor()
  await lydia.editor.renames('本周', '本周主日')
  await lydia.savesNextVersion('本周主日')
  await lydia.editor.hears('已保存为云端新版本')

  const listed: { id: string; name: string }[] = (await lydia.ask('GET', files())).files
  // `others` has to be empty: the second save belongs in the file made by the first and must not
  // make another of the same name.
  const [thisWeek, ...others] = listed.filter(({ name }) => name === 'this week.qz')
  expect(others).toEqual([])
  expect(await newestTitle(`${files()}/${thisWeek.id}`)).toBe('本周主日')
  expect(await newestTitle(lastWeek)).toBe('上周')
  await expect.poll(() => holderOf(`${files()}/${thisWeek.id}`)).toBe('Lydia')
  expect(await holderOf(lastWeek)).toBeUndefined()
})

test('a refused save gives the file no new name either', async () => {
  const file = await isOutrun('name.qz')
  await lydia.editor.choosesInFileMenu('保存到云端...')
  await lydia.saveDialog.getByText('重命名当前云端文件').click()
  await lydia.saveDialog.getByLabel('文件名').fill('other name')
  await lydia.saveDialog.getByRole('button', { name: '重命名并保存' }).click()
  await readsRefusal(lydia, /Ben 已保存了新版本/)
  await pressKeys(lydia.page, 'Escape')
  const listed: { id: string; name: string }[] = (await lydia.ask('GET', files())).files
  // Renaming and saving stand or fall together, so the list still has the first name.
  expect(listed.find(({ id }) => file.endsWith(id))?.name).toBe('name.qz')
})

test('she gets the file back as soon as he has left it', async () => {
  const file = await addService('back.qz', '早堂')
  await opens(lydia, 'back.qz', '早堂')
  // The lock passes to Ben without her program being told. The first waking brings the bad news,
  // the second, after he has left, brings the lock itself.
  await lydia.ask('DELETE', `${file}/lock`)
  await ben.ask('POST', `${file}/lock`, {})
  await wakesUp(lydia)
  await lydia.editor.hears(/此文件已由其他人接手编辑/)
  await ben.ask('DELETE', `${file}/lock`)
  await wakesUp(lydia)
  await lydia.editor.hears(/此文件又由你编辑/)
  expect(await holderOf(file)).toBe('Lydia')
})

test('a name that a colleague gives the open file comes with the lock, and after a save', async () => {
  const file = await addService('early.qz', '早堂')
  await opens(lydia, 'early.qz', '早堂')
  const benRenamesTo = async (name: string) => {
    await lydia.ask('DELETE', `${file}/lock`)
    await ben.ask('PATCH', file, { name })
  }
  const reads = (name: string) => lydia.page.getByRole('banner').getByText(name).waitFor()
  await benRenamesTo('noon.qz')
  await wakesUp(lydia)
  await reads('noon')
  await benRenamesTo('late.qz')
  // There is no waking this time, so it is the save that has to bring the name.
  await lydia.savesNextVersion('x')
  await lydia.editor.hears('已保存为云端新版本')
  await reads('late')
})

/** A second team of Lydia's with Ben in it, and a service with a picture that one of them has changed. */
async function changesPictures(person: CloudView, name: string) {
  // A team of its own can be deleted, or Ben's role in it changed, without touching the one that
  // other tests share.
  const { teamId, spaceId } = await lydia.ask('POST', '/api/teams', { name })
  await control().join(teamId, 'ben@example.org', 'editor')
  const place = `/api/spaces/${spaceId}/files`
  const file = await addService('pictures.qz', '早堂', withPicture(service('早堂')), place)
  await opens(person, 'pictures.qz', '早堂', name)
  await person.editor.renames('早堂', '午堂')
  return { team: `/api/teams/${teamId}`, place, fileId: file.split('/').at(-1) }
}

test.each([
  ['a file that is moved while it is open goes on in its new space', '青年团契', false],
  ['also when the team that it has left is gone', '主日学', true],
])('%s', async (_name, name, isGone) => {
  const { team, place, fileId } = await changesPictures(lydia, name)
  const [own] = (await lydia.ask('GET', '/api/spaces')).personal
  const { results } = await lydia.ask('POST', `${place}/move`, { fileIds: [fileId], targetSpaceId: own.id })
  expect(results).toMatchObject([{ success: true }])
  // Deleted only after the move, when the file no longer lies in the team's space.
  if (isGone) await lydia.ask('DELETE', team)
  await lydia.savesNextVersion('午堂')
  await lydia.editor.hears('已保存为云端新版本')
  const moved = `/api/spaces/${own.id}/files/${fileId}`
  expect(await newestTitle(moved)).toBe('午堂')
  // One version from the upload and one from this save: the history has come along, and the save
  // has continued it.
  expect((await lydia.ask('GET', `${moved}/versions`)).versions).toHaveLength(2)
})

// The last column holds functions because the teams they act on are made only when each test runs.
test.each([
  ['who may only look on by now', '诗班', /没有权限/, (team: string) => setBensRole(team, 'viewer')],
  ['whose team is gone', '读经小组', /已不存在/, (team: string) => lydia.ask('DELETE', team)],
])('%s saves pictures elsewhere, and goes on there', async (_name, name, refusal, happens) => {
  const { team } = await changesPictures(ben, name)
  await happens(team)
  await ben.savesNextVersion('午堂')
  await readsRefusal(ben, refusal)
  await savesElsewhere(ben, '我的空间', name)
  await ben.editor.hears('已保存到云端')
  // The first save has made a new file; this one has to go on there without asking for a place
  // again.
  await ben.savesNextVersion('再保存一次')
  await ben.editor.hears('已保存为云端新版本')
})

async function setBensRole(team: string, role: string): Promise<void> {
  const { members } = await lydia.ask('GET', `${team}/members`)
  // Takes the first member who isn't the owner for Ben, which holds as long as a team has just
  // Lydia and him.
  const { user_id } = members.find((member: { role: string }) => member.role !== 'owner')
  await lydia.ask('PATCH', `${team}/members/${user_id}`, { role })
}

test('who may only look on from now on holds no file, and saves elsewhere', async () => {
  const file = await addService('viewer.qz', '早堂')
  await opens(ben, 'viewer.qz', '早堂')
  await ben.editor.renames('早堂', '晚堂')
  await setBensRole(`/api/teams/${team.teamId}`, 'viewer')
  // The change of role has to free the file by itself, before Ben's program is woken.
  expect(await holderOf(file)).toBeUndefined()
  await wakesUp(ben)
  await ben.editor.hears(/你现在只能查看此云端文件/)
  await ben.savesNextVersion('晚堂')
  await readsRefusal(ben, /没有权限/)
  await savesElsewhere(ben, '我的空间', 'my own')
  await ben.editor.hears('已保存到云端')
  await ben.savesNextVersion('再保存一次')
  await ben.editor.hears('已保存为云端新版本')
  await ben.opensWhenFree(TEAM, 'viewer.qz')
  await ben.editor.hears(/请先下载此文件/)
  // Later tests lock and save in this team as Ben, so he needs his role back.
  await setBensRole(`/api/teams/${team.teamId}`, 'editor')
})

test('whoever takes back the file that is open hears that the editor has the words from before', async () => {
  const file = await addService('regretted.qz', '早堂')
  await lydia.ask('POST', `${file}/versions`, service('晚堂'))
  await opens(lydia, 'regretted.qz', '晚堂')
  await lydia.visits(TEAM)
  const takesBack = async () => {
    await lydia.file('regretted.qz').getByRole('button', { name: '查看版本历史' }).click()
    await lydia.page.getByRole('button', { name: '确认回滚到 v1?' }).click()
    await lydia.page
      .getByRole('tooltip')
      .getByRole('button', { name: /^确\s?定$/ })
      .click()
    // Going back changes the platform only; the editor keeps 晚堂 until the restored version is
    // opened below.
    await lydia.page.getByText('编辑器中打开的仍是回滚之前的内容').waitFor()
  }
  await takesBack()
  await lydia.page.getByRole('button', { name: '打开恢复的版本' }).click()
  await expect.poll(() => lydia.editor.titles()).toEqual(['早堂'])
  await lydia.editor.renames('早堂', '午堂')
  await lydia.savesNextVersion('午堂')
  await lydia.editor.hears('已保存为云端新版本')
  expect(await newestTitle(file)).toBe('午堂')
})

test('who was editing when a backup was made keeps nobody from the file after its restore', async () => {
  const file = await addService('left.qz', '早堂')
  await ben.ask('POST', `${file}/lock`, {})
  // The backup is made while Ben holds the lock. If the restore brought that lock back to life,
  // Lydia couldn't get hers below.
  await backUp(join(folder, 'platform'), join(folder, 'backup'))
  await restorePlatform()
  expect(await lydia.ask('POST', `${file}/lock`, {})).toMatchObject({
    lock: { lockedBy: { displayName: 'Lydia' } },
  })
})

test('who has saved into a wrong backup goes on when the platform is back as it was', async () => {
  const file = await addService('wrong.qz', '早堂')
  await backUp(join(folder, 'platform'), join(folder, 'backup'))
  await lydia.ask('POST', `${file}/versions`, service('早堂'))
  await opens(lydia, 'wrong.qz', '早堂')
  let before = '早堂'
  let aside: string | undefined
  for (const title of ['午堂', '夜祷']) {
    // In the first round `aside` is undefined, so the default applies: the backup with version 1
    // comes in, and the state with version 2 is set aside. The second round brings that state
    // back, which knows nothing of 午堂, and her save has to go in all the same.
    aside = await restorePlatform(aside)
    await lydia.editor.renames(before, title)
    await lydia.savesNextVersion(title)
    await lydia.editor.hears(/平台曾恢复/)
    expect(await newestTitle(file)).toBe(title)
    before = title
  }
})

test('words that come back after a power cut know what they have grown from', async () => {
  const file = await addService('power.qz', '早堂')
  await backUp(join(folder, 'platform'), join(folder, 'backup'))
  await lydia.ask('POST', `${file}/versions`, service('早堂'))
  await opens(lydia, 'power.qz', '早堂')
  await lydia.editor.renames('早堂', '黎明')
  const [program] = programs
  // A program killed before its unsaved work is written down would have nothing to bring back.
  await expect.poll(() => program.unsavedWork()).toContain('黎明')
  await program.isKilled()
  // Restored while her program is down: the words have grown from version 2, but the platform is
  // back at version 1. The program can tell only if that origin was kept along with the words.
  await restorePlatform()
  // Takes the same place in the list, so that `afterAll` closes the running program; the view of
  // the killed one is replaced as well.
  programs[0] = await program.restart()
  lydia = await CloudView.of(programs[0])
  await lydia.page.getByRole('button', { name: /^恢\s?复$/ }).click()
  await expect.poll(() => lydia.editor.titles()).toEqual(['黎明'])
  await expect.poll(() => holderOf(file)).toBe('Lydia')
  await lydia.savesNextVersion('黎明')
  await lydia.editor.hears(/平台曾恢复/)

  // Once more, and this time somebody was faster.
  await lydia.editor.renames('黎明', '烛光')
  await expect.poll(() => programs[0].unsavedWork()).toContain('烛光')
  await lydia.ask('DELETE', `${file}/lock`)
  await programs[0].isKilled()
  // Here a colleague has really saved in between, so the warning has to come on recovery, not only
  // at the next save, and her program must leave the lock alone.
  await ben.ask('POST', `${file}/versions`, service('晚堂'))
  programs[0] = await programs[0].restart()
  lydia = await CloudView.of(programs[0])
  await lydia.page.getByRole('button', { name: /^恢\s?复$/ }).click()
  await lydia.editor.hears(/Ben 已保存了新版本/)
  expect(await holderOf(file)).toBeUndefined()
})
