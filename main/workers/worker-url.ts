import { statSync } from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'

/** Where the built program of a worker lies: `main/workers/reader-worker.ts` is "reader-worker". */
export function workerUrl(name: string): URL {
  // Beside the running bundle, or one folder up from its shared chunks.
  const file =
    newest(name, ['.']) ?? newest(name, ['..']) ?? newest(name, ['../../dist/main', '../../dist/workers'])
  if (!file) throw new Error(`The worker "${name}" is not built: run "npm run build"`)
  return pathToFileURL(file)
}

/** Code that runs from the source tree, as tests do, finds the last whole build or a later one of the worker alone. */
function newest(name: string, folders: readonly string[]): string | undefined {
  return folders
    .map((folder) => path.join(import.meta.dirname, folder, `${name}.js`))
    .map((file) => ({ file, builtAt: statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0 }))
    .filter(({ builtAt }) => builtAt > 0)
    .toSorted((a, b) => b.builtAt - a.builtAt)[0]?.file
}
