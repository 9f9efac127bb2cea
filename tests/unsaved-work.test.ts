import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { hearNotice } from './support/notices'
import { Operator } from './support/operator'
import { writeSampleProgram } from './support/sample-program'
import { Selvane } from './support/selvane'

let folder: string
let file: string
let program: Selvane

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-unsaved-'))
  file = (await writeSampleProgram(folder)).file
  program = await Selvane.startSignedIn({ userData: join(folder, 'user-data'), args: [file] })
})
afterAll(async () => {
  await program?.dispose()
  await rm(folder, { recursive: true, force: true })
})

const question = async () => (await program.editor()).getByRole('dialog', { name: '找回未保存的流程单' })
const answers = async (name: RegExp) => {
  await (await question()).getByRole('button', { name }).click()
  await (await question()).waitFor({ state: 'hidden' })
}

test('an edit that no file holds is offered after a power cut, where the service stood', async () => {
  let operator = await Operator.sitsDownAt(program)
  await operator.choosesItem('脚前的灯')
  await operator.renames('周报', '本周周报')
  await expect.poll(() => program.unsavedWork()).toContain('本周周报')
  await program.isKilled()

  program = await program.restart()
  await (await question()).getByText('主日崇拜.qz').waitFor()
  await answers(/恢\s?复/)
  operator = await Operator.sitsDownAt(program)
  await operator.item('本周周报').waitFor()
  expect(await operator.currentItem.textContent()).toContain('脚前的灯')
})

test('what was typed just before the end of the program is offered too, and can be dropped', async () => {
  let operator = await Operator.sitsDownAt(program)
  await operator.renames('本周周报', '下周周报')
  program = await program.restart()
  await answers(/恢\s?复/)
  operator = await Operator.sitsDownAt(program)
  await operator.item('下周周报').waitFor()
  program = await program.restart()
  await answers(/放\s?弃/)
  program = await program.restart()
  const editor = await program.editor()
  await editor.getByText('流程单为空').waitFor()
  expect(await (await question()).count()).toBe(0)
})

test('the operator hears it when the disk takes no copy', async () => {
  program = await program.restart([file])
  const operator = await Operator.sitsDownAt(program)
  await mkdir(join(program.userData, 'unsaved-work.json'))
  await operator.renames('欢迎', '欢迎你')
  await hearNotice(operator.editor, /^未保存的内容无法备份，请尽快保存: /)
})
