// What looks through the sources, for `npm test` and `npm run check` alike.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { projectRoot } from './setup.mjs'

/** Runs an installed tool and answers whether it was content. */
export function runTool(what, name, args, environment = {}) {
  return new Promise((resolve) => {
    const child = spawn(join(projectRoot, 'node_modules', '.bin', name), args, {
      cwd: projectRoot,
      env: { ...process.env, ...environment },
      stdio: 'inherit',
      shell: process.platform === 'win32',
    })
    child.on('error', () => resolve(false))
    child.on('exit', (code) => {
      if (code !== 0) console.error(`[test] ${what} failed`)
      resolve(code === 0)
    })
  })
}

/** Looks only at what has changed since the last time. */
function checkTypes(what, name) {
  const known = join(projectRoot, 'node_modules', '.selvane', `${name}.tsbuildinfo`)
  const options = ['--incremental', '--tsBuildInfoFile', known]
  return runTool(`type check of the ${what}`, 'tsc', ['-p', `tsconfig.${name}.json`, ...options])
}

export async function checkTypesAndStyle() {
  const answers = await Promise.all([
    checkTypes('programs', 'node'),
    checkTypes('pages', 'pages'),
    checkTypes('tests', 'tests'),
    runTool('lint', 'biome', ['check', '.']),
  ])
  return answers.every(Boolean)
}
