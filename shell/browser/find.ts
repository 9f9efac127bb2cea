/*
 * Finds the program file of a Chromium browser. A path from the settings decides alone; without
 * one, the usual places of the platform are tried in order and the first file that can be started
 * wins.
 */
import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { settings } from '../settings'

const linuxPlaces = [
  '/usr/bin/chromium',
  '/usr/bin/chromium-browser',
  '/opt/google/chrome/chrome',
  '/usr/bin/google-chrome',
  '/opt/microsoft/msedge/msedge',
  '/snap/bin/chromium',
]
const commandNames = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge',
]

function knownPlaces(): string[] {
  if (process.platform === 'darwin') {
    const names = ['Google Chrome', 'Chromium', 'Microsoft Edge']
    const folders = ['/Applications', join(process.env.HOME ?? '', 'Applications')]
    // The name counts before the folder: Google Chrome in the home folder is taken before Chromium
    // in `/Applications`.
    return names.flatMap((name) => folders.map((folder) => `${folder}/${name}.app/Contents/MacOS/${name}`))
  }
  if (process.platform === 'win32') {
    const { ProgramFiles, LocalAppData, 'ProgramFiles(x86)': olderPrograms } = process.env
    // Variables that aren't set must go, because `join` throws on undefined.
    const folders = [ProgramFiles, olderPrograms, LocalAppData].filter((folder) => folder !== undefined)
    const programs = ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe']
    return programs.flatMap((program) => folders.map((folder) => join(folder, program)))
  }
  // An empty entry would turn into a bare command name, looked up in the current folder.
  const searched = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  return [...linuxPlaces, ...commandNames.flatMap((name) => searched.map((folder) => join(folder, name)))]
}

function canRun(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    // Folders can carry the execute permission too, so that check alone isn't enough.
    return statSync(path).isFile()
  } catch {
    return false
  }
}

/** The browser that carries the windows. Fails with a line for the user. */
export function findChromium(): string {
  const wanted = settings.chromium
  if (wanted) {
    if (canRun(wanted)) return wanted
    // No other browser is tried, so a mistyped path shows up instead of silently starting
    // something else.
    throw new Error(`SELVANE_CHROMIUM names "${wanted}", which can't be started.`)
  }
  const found = knownPlaces().find(canRun)
  if (found) return found
  const advice =
    process.platform === 'linux'
      ? 'install the package "chromium"'
      : 'install Google Chrome, Microsoft Edge or Chromium'
  throw new Error(`No Chromium was found: ${advice}, or set SELVANE_CHROMIUM to its program file.`)
}
