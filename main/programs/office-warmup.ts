/*
 * Converts a tiny built-in presentation to PDF, so that the office suite has already run once with
 * its profile when a real import comes. A promise kept in the module lets callers share one
 * conversion until it fails. The conversion looks for the program, writes the deck into a
 * temporary folder, takes its turn in the runner's queue and removes the folder again. A deck that
 * can't be written or a run that fails ends in the profiling log, not with the caller.
 */
import { rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { makeTemporaryPath } from '../files/temporary-files'
import { profileLog } from './import/profile-log'
import { positiveSetting } from './import/settings'
import { presentationRunner } from './office-runner'

/** A presentation with one slide and one line of Chinese text. */
const WARMUP_ODP_BASE64 = [
  'UEsDBBQAAAgAAAAAIVAzJqyoLwAAAC8AAAAIAAAAbWltZXR5cGVhcHBsaWNhdGlvbi92bmQub2FzaXMub3BlbmRvY3VtZW50LnBy',
  'ZXNlbnRhdGlvblBLAwQUAAAICAAAACFQvpbSIhkBAACEAgAACwAAAGNvbnRlbnQueG1sjZI7TsQwEIavEk0fshsaZNnZjo4KOIDj',
  'TBxL8TiKvdlsDSeh51yIWyDnsQQE0nbz+D/PzC/zw2jbZMDeG0cC9jc7SJCUqwxpAc9P9+kdHAru6tooZJVTR4sUUuUoIIVktC15',
  'NncFHHtiTnrjGUmLngXFXIe0UmyrZtOouVL18nQtHbWG9BYPOIZr8ajdsn7Q16J+0KlytpPBlO2y/3LLxr8cLm6Vrjpfkq5HjxRk',
  'MI4KHq9gndSYTFEcK2APc2alD9insZ3OnQdYkLqXFhM/aDYKyJWFKT5v4pOpQiMg362FBo1ugoBbZddXoglp6caCT3Z0xSO2gyRM',
  'Pt9eP17eebaUefZLnn0vsSZxy4Jnf16Z/TAi++cTFV9QSwMEFAAACAgAAAAhUN0X8ivyAAAAUgIAAAoAAABzdHlsZXMueG1sjVLL',
  'boMwEPwVa+8OTaSokYXJraf21n6AaxawhL0ILy35+yoYUpqkUq4zOy/L+XH0rfjCPjoKGrabJxAYLJUu1Bo+3l/kAY5FTlXlLKqS',
  '7OAxsIx8ajGK0bchqkRqGPqgyEQXVTAeo2KrqMOwiNT6Wk1JCZnMHpVPx2t1RY9Kx9jKiqQl3xl2n4vNXGj1Bju4LDYDkzfs7Dy5',
  'yFOBztQoW3OigUVCzskaXuHOhex66rBnh1FUlJhvV3KjYXewHi5gg65uWMN2v3neWw9ZkWc3bkWe/VtuJryJjP1V5Rk8O/2p/Abi',
  'tvGyJvtNuzLN7v+J4gdQSwMEFAAACAgAAAAhUHdUQPa8AAAAxgEAABUAAABNRVRBLUlORi9tYW5pZmVzdC54bWyVkdEKwjAMRX9l',
  '5H2r+iRl1Te/QD+gdJkW2rQs2dj+XhyoExHmWy65uedC6uMYQzFgxz6RgW21gQLJpcbT1cDlfCr3cDzU0ZJvkUU/h2KMgfglDfQd',
  '6WTZsyYbkbU4nTJSk1wfkUR/+vUMeqkFfwcLWusDlkjSTW9v24dQZis3A2oREbHxtpQpowGbc/DOik+kBmqquVe1rFPlDhlJZg+o',
  '9UiXSB73Yww/4IKjqMf6j1SWKSCvDFVfzzjcAVBLAQI/AxQAAAgAAAAAIVAzJqyoLwAAAC8AAAAIAAAAAAAAAAAAAAC0gQAAAABt',
  'aW1ldHlwZVBLAQI/AxQAAAgIAAAAIVC+ltIiGQEAAIQCAAALAAAAAAAAAAAAAAC0gVUAAABjb250ZW50LnhtbFBLAQI/AxQAAAgI',
  'AAAAIVDdF/Ir8gAAAFICAAAKAAAAAAAAAAAAAAC0gZcBAABzdHlsZXMueG1sUEsBAj8DFAAACAgAAAAhUHdUQPa8AAAAxgEAABUA',
  'AAAAAAAAAAAAALSBsQIAAE1FVEEtSU5GL21hbmlmZXN0LnhtbFBLBQYAAAAABAAEAOoAAACgAwAAAAA=',
].join('')

let warmup: Promise<void> | undefined

/**
 * Starts the office suite once before the first import, which then finds its profile and files ready. Never
 * fails; everybody who asks waits for the same conversion.
 */
export function warmupPPTConversion(): Promise<void> {
  // The conversion awaits its search for the program first, so this assignment is done before a
  // failure there can set the variable back to undefined.
  warmup ??= convertWarmupDocument()
  return warmup
}

async function convertWarmupDocument(): Promise<void> {
  const program = await presentationRunner.findLibreOffice()
  // Without the suite the promise stays fulfilled, and later requests don't search again.
  if (!program) return

  let deck: string
  try {
    deck = await makeTemporaryPath('warmup.odp')
    await writeFile(deck, Buffer.from(WARMUP_ODP_BASE64, 'base64'))
  } catch (error) {
    profileLog('warmup write odp failed', { error: String(error) })
    return
  }

  // The PDF goes beside the deck, so removing this folder takes both. It must therefore hold
  // nothing else that is needed.
  const folder = path.dirname(deck)
  const started = performance.now()
  // Counts the wait for a turn in the queue too, while the time logged under the run's label
  // covers the program alone.
  const elapsedMs = () => performance.now() - started
  try {
    await presentationRunner.runLibreOffice(program, ['--convert-to', 'pdf', '--outdir', folder, deck], {
      label: 'warmup ppt->pdf',
      timeoutMs: getWarmupTimeoutMs(),
    })
    profileLog('warmup done', { elapsedMs: elapsedMs() })
  } catch (error) {
    profileLog('warmup failed', { error: String(error), elapsedMs: elapsedMs() })
    // The next request tries again.
    warmup = undefined
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}

/**
 * Two minutes by default, against the ten of an ordinary run. A value given here goes before
 * PPT_LIBREOFFICE_TIMEOUT_MS.
 */
const getWarmupTimeoutMs = () => positiveSetting('PPT_WARMUP_TIMEOUT_MS', 120_000)
