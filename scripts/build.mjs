// Builds what the program runs: the main process, the script that gives pages the bridge, the pages, and the phones' page.
import { copyFileSync, readdirSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { builtinModules } from 'node:module'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import { inProduction, isStartedDirectly, projectRoot, runScript } from './setup.mjs'

/** Has no bridge, and is served over the network instead of being opened in a window. */
const PHONE_PAGE = 'sync-client.html'

const quiet = { logLevel: 'warn', configFile: false, clearScreen: false }
/** How long a slow computer takes for which step is nothing to tell at a start. */
const checks = { bundlerTimings: false }

/** Node's own modules and installed packages stay outside the main bundle; the project's files go in. */
const isExternal = (id) => builtinModules.includes(id) || (/^[@\w]/.test(id) && !/^[A-Za-z]:[\\/]/.test(id))

/** What a window needs only after its first picture stays out of the files that it waits for. */
const apart = { entriesAware: true, entriesAwareMergeThreshold: 30_000 }

/**
 * The browser reads each file of a program on a core of its own. In one file the UI kit alone would keep the first
 * picture waiting; and Chinese texts double the memory of whatever shares their file.
 */
const parallelParts = [
  { name: 'react', test: /node_modules[\\/](react|react-dom|scheduler)[\\/]/, priority: 4, ...apart },
  { name: 'texts', test: /renderer[\\/]texts[\\/](zh|en)[\\/]/ },
  // What others build on comes first: a group takes along whatever its own modules need.
  { name: 'icons', test: /node_modules[\\/]@ant-design[\\/]icons/, priority: 3, ...apart },
  { name: 'parts', test: /node_modules[\\/]@rc-component[\\/]/, priority: 2, ...apart },
  { name: 'kit', test: /node_modules[\\/]antd[\\/]/, priority: 1, ...apart },
]

const RULE_MAKERS = /^gen(StyleHooks|SubStyleComponent|ComponentStyleHook)$/

/**
 * The UI kit's rules ship as a file. The functions that would make them in the page are never called then, but they are
 * two fifths of the kit's program and take the browser longest to read.
 */
const withoutRuleMakers = {
  name: 'without-rule-makers',
  transform: {
    filter: {
      id: /node_modules[\\/]antd[\\/]es[\\/]/,
      code: /gen(StyleHooks|SubStyleComponent|ComponentStyleHook)\(/,
    },
    handler(code) {
      const makers = []
      const collect = (node) => {
        if (node?.type === 'CallExpression' && RULE_MAKERS.test(node.callee.name))
          makers.push(node.arguments[1])
        else if (node && typeof node === 'object') for (const part of Object.values(node)) collect(part)
      }
      collect(this.parse(code))
      for (const { start, end } of makers.reverse())
        code = `${code.slice(0, start)}() => []${code.slice(end)}`
      return { code, map: null }
    },
  },
}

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
        checks,
        input: { app: join(projectRoot, 'main/start.ts'), ...Object.fromEntries(workers) },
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
    plugins: [react(), withoutRuleMakers],
    build: {
      outDir: join(dist, 'renderer'),
      emptyOutDir: true,
      minify,
      target: 'chrome120',
      chunkSizeWarningLimit: 4000,
      rolldownOptions: {
        checks,
        input: Object.fromEntries(
          readdirSync(join(projectRoot, 'renderer'))
            .filter((name) => name.endsWith('.html') && name !== PHONE_PAGE)
            .map((name) => [name.replace('.html', ''), join(projectRoot, 'renderer', name)]),
        ),
        output: { codeSplitting: { groups: parallelParts } },
      },
    },
  })

  await Promise.all([mainProcess, preload, pages, buildPhonePage({ minify })])
  // The rules of the UI kit, which the pages link to.
  copyFileSync(join(projectRoot, 'node_modules/antd/dist/antd.css'), join(dist, 'renderer/kit.css'))
  for (const script of ['start-fonts.js', 'system-fonts.js']) {
    copyFileSync(join(projectRoot, 'renderer/ui', script), join(dist, 'renderer', script))
  }
}

/** The cloud platform alone, for a server. Takes less than a second. */
export const buildPlatform = () =>
  inProduction(async () => {
    const { build: viteBuild } = await import('vite')
    await viteBuild({
      ...quiet,
      root: projectRoot,
      publicDir: false,
      build: {
        ssr: true,
        target: 'node20',
        outDir: join(projectRoot, 'dist/platform'),
        emptyOutDir: true,
        rolldownOptions: {
          input: join(projectRoot, 'services/server/main.ts'),
          external: isExternal,
          output: { entryFileNames: '[name].js', format: 'esm' },
        },
      },
    })
  })

/** In a folder of its own, since all of it can be had over the network. */
export async function buildPhonePage({ minify = true, outDir = join(projectRoot, 'dist/phone') } = {}) {
  const { build: viteBuild } = await import('vite')
  const { default: react } = await import('@vitejs/plugin-react')
  const root = join(projectRoot, 'renderer')
  await viteBuild({
    ...quiet,
    root,
    base: '/',
    publicDir: join(root, 'phone/public'),
    plugins: [react()],
    build: {
      outDir,
      emptyOutDir: true,
      minify,
      // Phones stay in use longer than computers.
      target: ['safari16', 'chrome110'],
      chunkSizeWarningLimit: 2000,
      rolldownOptions: {
        checks,
        input: { 'sync-client': join(root, PHONE_PAGE), sw: join(root, 'phone/service-worker.ts') },
        output: {
          // The browser asks for the worker by its name.
          entryFileNames: ({ name }) => (name === 'sw' ? 'sw.js' : 'assets/[name]-[hash].js'),
        },
      },
    },
  })
  await compressTexts(outDir)
}

/** Phones get the compressed copy, which nobody has to make while a service runs. */
async function compressTexts(folder) {
  const files = readdirSync(folder, { recursive: true }).filter((name) => /\.(html|js|css)$/.test(name))
  await Promise.all(
    files.map(async (name) => {
      const path = join(folder, name)
      await writeFile(`${path}.gz`, await promisify(gzip)(await readFile(path), { level: 9 }))
    }),
  )
}

if (isStartedDirectly(import.meta.url)) await runScript(() => build())
