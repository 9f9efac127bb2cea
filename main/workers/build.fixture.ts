import { rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { build } from 'vite'

const root = path.resolve(import.meta.dirname, '../..')

/** Builds one worker alone where `workerUrl` finds it, so that a test never runs yesterday's code. */
export async function buildWorkerForTests(name: string): Promise<void> {
  const outDir = path.join(root, 'dist/workers', `${name}-${process.pid}`)
  try {
    await build({
      root,
      configFile: false,
      publicDir: false,
      logLevel: 'error',
      build: {
        ssr: true,
        target: 'node20',
        outDir,
        emptyOutDir: true,
        rolldownOptions: {
          input: { [name]: path.join(root, 'main/workers', `${name}.ts`) },
          external: /^(?!\.|\/|[A-Za-z]:[\\/])/,
          output: { entryFileNames: '[name].js', format: 'esm', codeSplitting: false },
        },
      },
    })
    // In one step, since another test run may be starting the worker right now.
    await rename(path.join(outDir, `${name}.js`), path.join(root, 'dist/workers', `${name}.js`))
  } finally {
    await rm(outDir, { recursive: true, force: true })
  }
}
