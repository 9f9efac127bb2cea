// Builds the three things the program runs: the main process, the script that gives pages the bridge, and the pages.
import { readdirSync } from 'node:fs'
import { builtinModules } from 'node:module'
import { join } from 'node:path'
import { inProduction, isStartedDirectly, projectRoot } from './setup.mjs'

const quiet = { logLevel: 'warn', configFile: false, clearScreen: false }

/** Node's own modules and installed packages stay outside the main bundle; the project's files go in. */
const isExternal = (id) => builtinModules.includes(id) || (/^[@\w]/.test(id) && !/^[A-Za-z]:[\\/]/.test(id))

export const build = (options) => inProduction(() => buildAll(options))

async function buildAll({ minify = true } = {}) {
  const { build: viteBuild } = await import('vite')
  const { default: react } = await import('@vitejs/plugin-react')
  const dist = join(projectRoot, 'dist')

  // Each file in main/workers is a thread of its own, started by its file name in dist/main.
  const workers = readdirSync(join(projectRoot, 'main/workers'), { withFileTypes: true })
    .filter((file) => file.name.endsWith('-worker.ts'))
    .map((file) => [file.name.replace(/\.ts$/, ''), join(projectRoot, 'main/workers', file.name)])

  const mainProcess = viteBuild({
    ...quiet,
    root: projectRoot,
    publicDir: false,
    build: {
      ssr: true,
      target: 'node20',
      outDir: join(dist, 'main'),
      emptyOutDir: true,
      sourcemap: true,
      rolldownOptions: {
        input: { app: join(projectRoot, 'main/app.ts'), ...Object.fromEntries(workers) },
        external: isExternal,
        output: { entryFileNames: '[name].js', format: 'esm' },
      },
    },
  })

  const preload = viteBuild({
    ...quiet,
    root: projectRoot,
    publicDir: false,
    build: {
      outDir: join(dist, 'preload'),
      emptyOutDir: true,
      minify,
      lib: {
        entry: join(projectRoot, 'bridge/preload.ts'),
        formats: ['iife'],
        name: 'selvaneBridge',
        fileName: () => 'preload.js',
      },
    },
  })

  const pages = viteBuild({
    ...quiet,
    root: join(projectRoot, 'renderer'),
    base: './',
    publicDir: false,
    plugins: [react()],
    build: {
      outDir: join(dist, 'renderer'),
      emptyOutDir: true,
      minify,
      target: 'chrome120',
      chunkSizeWarningLimit: 4000,
      rolldownOptions: {
        input: Object.fromEntries(
          readdirSync(join(projectRoot, 'renderer'))
            .filter((name) => name.endsWith('.html'))
            .map((name) => [name.replace('.html', ''), join(projectRoot, 'renderer', name)]),
        ),
      },
    },
  })

  await Promise.all([mainProcess, preload, pages])
}

if (isStartedDirectly(import.meta.url)) await build()
