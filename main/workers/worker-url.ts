import { existsSync } from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'

/** Where the built program of a worker thread lies: `main/workers/pdf-worker.ts` is "pdf-worker". */
export function workerUrl(name: string): URL {
  // Beside the running bundle, or one folder up from its shared chunks; from the source tree, in the last build.
  for (const folder of ['.', '..', '../../dist/main']) {
    const file = path.join(import.meta.dirname, folder, `${name}.js`)
    if (existsSync(file)) return pathToFileURL(file)
  }
  throw new Error(`The worker "${name}" is not built: run "npm run build"`)
}
