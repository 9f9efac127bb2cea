import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { Rectangle } from '../types'

/** The outputs of the graphics card in physical pixels; empty where the system doesn't say. */
export async function readOutputNames(): Promise<{ name: string; bounds: Rectangle }[]> {
  if (process.platform !== 'linux') return []
  try {
    const { stdout } = await promisify(execFile)('xrandr', ['--listmonitors'], { timeout: 2000 })
    return parseMonitors(stdout)
  } catch {
    return []
  }
}

/** Lines like " 0: +*eDP-1 1920/344x1080/193+0+0  eDP-1". */
export function parseMonitors(text: string): { name: string; bounds: Rectangle }[] {
  return [...text.matchAll(/(\d+)\/\d+x(\d+)\/\d+\+(-?\d+)\+(-?\d+)\s+(\S+)/g)].map(
    ([, width, height, x, y, name]) => ({
      name,
      bounds: { x: Number(x), y: Number(y), width: Number(width), height: Number(height) },
    }),
  )
}
