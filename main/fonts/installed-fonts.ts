import { execFile } from 'node:child_process'
import { readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join, parse } from 'node:path'
import { promisify } from 'node:util'

const run = promisify(execFile)
const MAX_OUTPUT = 16 * 1024 * 1024

/** Without the first line the names arrive in the code page of the console, which garbles Chinese ones. */
const LIST_WINDOWS_FONTS = `
[Console]::OutputEncoding = [System.Text.Encoding]::UTF8
[void][System.Reflection.Assembly]::LoadWithPartialName('System.Drawing')
(New-Object System.Drawing.Text.InstalledFontCollection).Families | ForEach-Object { $_.Name }`

let cachedSystemFonts: Promise<readonly string[]> | undefined

/**
 * The families installed on this computer, sorted. Asking the system takes a moment, so its answer is kept until the
 * program ends; only a system that couldn't answer is asked again.
 */
export async function enumerateSystemFonts(): Promise<readonly string[]> {
  cachedSystemFonts ??= listFamilies()
  try {
    return await cachedSystemFonts
  } catch (error) {
    cachedSystemFonts = undefined
    console.error('Failed to enumerate system fonts:', error)
    return []
  }
}

async function listFamilies(): Promise<readonly string[]> {
  const names = process.platform === 'win32' ? await askWindows() : await askFontconfig()
  return [...new Set(names)].sort((a, b) => a.localeCompare(b))
}

async function askWindows(): Promise<string[]> {
  const { stdout } = await run('powershell', ['-NoProfile', '-Command', LIST_WINDOWS_FONTS], {
    timeout: 15_000,
    maxBuffer: MAX_OUTPUT,
    windowsHide: true,
  })
  return linesOf(stdout, (line) => line)
}

async function askFontconfig(): Promise<string[]> {
  try {
    const { stdout } = await run('fc-list', [':', 'family'], { timeout: 10_000, maxBuffer: MAX_OUTPUT })
    return linesOf(stdout, firstFamily)
  } catch {
    // macOS has no fontconfig of its own.
    return process.platform === 'darwin' ? listFontFolders() : []
  }
}

/** A line lists one family's names between commas; those inside a name, and hyphens, stand behind a backslash. */
const firstFamily = (line: string) => line.match(/^(\\.|[^,\\])*/)?.[0].replace(/\\(.)/g, '$1') ?? ''

function linesOf(output: string, read: (line: string) => string): string[] {
  return output
    .split('\n')
    .map((line) => read(line.trim()).trim())
    .filter((name) => name !== '')
}

async function listFontFolders(): Promise<string[]> {
  const folders = ['/System/Library/Fonts', '/Library/Fonts', join(homedir(), 'Library/Fonts')]
  const files = await Promise.all(folders.map((folder) => readdir(folder).catch(() => [])))
  return files
    .flat()
    .filter((file) => /\.(ttf|otf|ttc|woff2?)$/i.test(file))
    .map((file) => parse(file).name)
}
