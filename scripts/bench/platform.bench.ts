// How many programs one platform carries: all signed in and keeping their locks, while a tenth of them save at once.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { controlServices } from '../../services/control-client'
import { amount, type BenchRow } from './figures'

const PROGRAMS = amount(500, 5)
const SAVING = amount(50, 2)
const ROUNDS = amount(5)
/** Between two saves of everybody. A program keeps its lock every five minutes; here all do in this time. */
const ROUND_MS = amount(10_000, 100)
/** A service with every word of its songs and a sermon. */
const PROGRAMME_BYTES = 100_000

const PLATFORM = fileURLToPath(new URL('../platform.mjs', import.meta.url))
/** Of its own: others may measure side by side. */
const PORT = 10_000 + (process.pid % 8000)
const SECRET = 'only-for-the-bench'
const ADDRESS = `http://127.0.0.1:${PORT}`

export async function benchPlatform(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  let stop = await start(folder, SECRET)
  try {
    const programs: Program[] = []
    for (let number = 0; number < PROGRAMS; number++) programs.push(await signIn(number))
    // What lets the programs in without a browser also takes note of every request.
    await stop()
    stop = await start(folder)
    const { heartbeats, saves } = await play(programs)
    const slowest = (times: readonly number[]) => `${Math.round(Math.max(...times))} ms`
    return [
      {
        what: `${SAVING} of ${PROGRAMS} programs save a service at once: the last one has waited`,
        ours: slowest(saves),
        yardstick: 'a person’s patience: 1 s',
        aim: 'under 1000 ms',
      },
      {
        what: 'any other answer meanwhile',
        ours: slowest(heartbeats),
        yardstick: 'a person’s patience: 1 s',
        aim: 'under 1000 ms',
      },
    ]
  } finally {
    await stop()
    await rm(folder, { recursive: true })
  }
}

async function start(folder: string, controlSecret = ''): Promise<() => Promise<unknown>> {
  const platform = spawn(process.execPath, [PLATFORM], {
    env: {
      ...process.env,
      PLATFORM_FOLDER: folder,
      PLATFORM_LISTEN: `127.0.0.1:${PORT}`,
      // As behind a proxy: then each program can come from a network of its own.
      PLATFORM_API_URL: 'https://platform.invalid',
      SELVANE_SERVICES_CONTROL: controlSecret,
    },
  })
  let said = ''
  for (const stream of [platform.stdout, platform.stderr]) {
    stream.setEncoding('utf8').on('data', (text: string) => {
      said += text
    })
  }
  while (!said.includes('answers at')) {
    if (platform.exitCode !== null) throw new Error(`The platform did not start:\n${said}`)
    await wait(50)
  }
  return () => {
    platform.kill()
    return once(platform, 'exit')
  }
}

async function play(programs: readonly Program[]) {
  const heartbeats: number[] = []
  const saves: number[] = []
  const timed = async (times: number[], work: () => Promise<unknown>) => {
    const started = performance.now()
    await work()
    times.push(performance.now() - started)
  }
  for (let round = 0; round < ROUNDS; round++) {
    const saving = programs.slice(round * SAVING, (round + 1) * SAVING)
    await Promise.all([
      ...saving.map((program) => timed(saves, program.save)),
      ...programs.map(async (program, number) => {
        await wait((ROUND_MS * number) / programs.length)
        await timed(heartbeats, program.keepsLock)
      }),
    ])
  }
  return { heartbeats, saves }
}

type Program = Awaited<ReturnType<typeof signIn>>

/** A program that has a service of its own open. */
async function signIn(number: number) {
  let token = ''
  const ask = async (method: string, path: string, body?: object) => {
    const sent = request(ADDRESS + path, {
      method,
      // Programs ask rarely: each time they come anew.
      agent: false,
      headers: {
        Authorization: `Bearer ${token}`,
        'Content-Type': 'application/json',
        'X-Forwarded-For': `10.${number >> 8}.${number & 255}.1`,
      },
    })
    sent.end(body && JSON.stringify(body))
    const [answer] = await once(sent, 'response')
    const reply = (await json(answer)) as ReturnType<typeof JSON.parse>
    if (answer.statusCode !== 200) throw new Error(`${method} ${path}: ${JSON.stringify(reply)}`)
    return reply
  }
  const { userCode, deviceCode } = await ask('POST', '/api/auth/device-authorize', { deviceName: 'Booth' })
  await controlServices(ADDRESS, SECRET).approve(userCode, `person${number}@example.org`, `Person ${number}`)
  token = (await ask('POST', '/api/auth/device-token', { deviceCode })).session.access_token

  const files = `/api/spaces/${(await ask('GET', '/api/spaces')).personal[0].id}/files`
  const { fileId } = await ask('POST', `${files}/upload-url`, { name: 'Sunday.qz', type: 'qz', size: 9 })
  const file = `${files}/${fileId}`
  const save = () =>
    ask('POST', `${file}/versions`, {
      content: { program: [{ type: 'announcement', content: '愿你平安'.repeat(PROGRAMME_BYTES / 12) }] },
      meta: {},
      size: PROGRAMME_BYTES,
    })
  await save()
  await ask('POST', `${file}/lock`, {})
  return { save, keepsLock: () => ask('POST', `${file}/lock/heartbeat`) }
}
