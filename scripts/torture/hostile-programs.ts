import { readFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import type { ProgramDocument } from '../../bridge/records'
import { writePackage } from '../../tests/support/write-package'
import type { Dice } from './dice'
import { damage } from './hostile-media'

type Json = { [key: string]: unknown } | unknown[]

/** What no record expects in any place. */
const WRONG_VALUES: readonly (() => unknown)[] = [
  () => null,
  () => 0,
  () => -1,
  () => 1e300,
  () => 'Infinity',
  () => true,
  () => '',
  () => [],
  () => {},
  () => ({}),
  () => ({ text: 'x' }),
  () => [null],
  () => [[], {}],
  () => 'x'.repeat(100_000),
  () => '光'.repeat(20_000),
  () => '<b>'.repeat(20_000),
  () => '<'.repeat(50_000),
  () => '<img src=x onerror="document.body.remove()"><style>*{display:none}</style>',
  () => '</p></div></body><script>document.body.remove()</script>',
  () => '../../../../../../../etc/passwd',
  () => 'assets/../../../../x',
  () => '\\\\stranger\\share\\x.png',
  () => 'https://stranger.example/x.png',
  () => 'url(https://stranger.example/x.png)',
  () => '__proto__',
  () => 'constructor',
  () => '\u0000\ud800\u202e',
  () => '\n'.repeat(5000),
]

/** Every place of a record that holds something, by the way to it. */
function* places(holder: Json, path: readonly string[] = []): Generator<{ holder: Json; key: string }> {
  for (const [key, value] of Object.entries(holder)) {
    yield { holder, key }
    if (typeof value === 'object' && value !== null) yield* places(value as Json, [...path, key])
  }
}

/** A copy with up to three things in it that nobody expects there. */
export function spoil(record: object, dice: Dice): unknown {
  const spoilt = structuredClone(record) as Json
  for (let count = 1 + dice.below(3); count > 0; count--) {
    const all = [...places(spoilt)]
    const { holder, key } = dice.pick(all)
    const record = holder as Record<string, unknown>
    const kind = dice.below(10)
    if (kind === 0 && !Array.isArray(holder)) delete record[key]
    else if (kind === 1) record[key] = structuredClone(dice.pick(all).holder)
    else if (kind === 2 && Array.isArray(holder)) holder.push(...structuredClone(holder))
    else record[key] = dice.pick(WRONG_VALUES)()
  }
  return spoilt
}

/** A programme file as bad luck, a careless program or a stranger may make it. Answers what is wrong with it. */
export async function writeHostileProgram(
  path: string,
  goodFile: string,
  document: ProgramDocument,
  dice: Dice,
): Promise<string> {
  const kind = dice.pick([
    ...Array<'spoilt record'>(12).fill('spoilt record'),
    ...(['damaged', 'damaged', 'deep', 'wide', 'no programme', 'strange entries'] as const),
  ])
  switch (kind) {
    case 'damaged':
      await writeFile(path, damage(readFileSync(goodFile), dice))
      break
    case 'deep':
      await writePackage(path, { 'manifest.json': dice.pick(['[', '{"a":']).repeat(2_000_000) })
      break
    case 'wide':
      await writePackage(path, { 'manifest.json': `{"program":[${'{},'.repeat(3_000_000)}{}]}` })
      break
    case 'no programme':
      await writePackage(path, { 'manifest.json': dice.pick(['', '{', 'null', '7', '[]', '{}', '\ufeff{}']) })
      break
    case 'strange entries':
      await writePackage(path, {
        'manifest.json': JSON.stringify(document),
        [dice.pick(['../x', '/x', 'manifest.json/x', 'a'.repeat(300), 'con', 'assets/', 'x\u0000y'])]: 'x',
      })
      break
    default:
      await writePackage(path, { 'manifest.json': JSON.stringify(spoil(document, dice)) })
  }
  return kind
}
