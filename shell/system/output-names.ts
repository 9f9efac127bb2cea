import { execFile } from 'node:child_process'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Rectangle } from '../types'

const CONNECTORS = '/sys/class/drm'
/** Monitors tell their size in whole centimetres. */
const SIZE_DIFFERENCE_MM = 10

interface PhysicalSize {
  readonly widthMm: number
  readonly heightMm: number
}

export interface Output extends PhysicalSize {
  readonly name: string
  readonly bounds: Rectangle
}

/** The outputs of the graphics card in physical pixels; empty where the system doesn't say. */
export async function readOutputNames(): Promise<readonly Output[]> {
  if (process.platform !== 'linux') return []
  try {
    const { stdout } = await promisify(execFile)('xrandr', ['--listmonitors'], { timeout: 2000 })
    return nameBuiltInOutputs(parseMonitors(stdout), readBuiltInPanels())
  } catch {
    return []
  }
}

export function isBuiltInOutput(name: string): boolean {
  return /^(eDP|LVDS|DSI)/i.test(name)
}

/** Lines like " 0: +*eDP-1 1920/344x1080/193+0+0  eDP-1". */
export function parseMonitors(text: string): Output[] {
  return [...text.matchAll(/(\d+)\/(\d+)x(\d+)\/(\d+)\+(-?\d+)\+(-?\d+)\s+(\S+)/g)].map(
    ([, width, widthMm, height, heightMm, x, y, name]) => ({
      name,
      bounds: { x: Number(x), y: Number(y), width: Number(width), height: Number(height) },
      widthMm: Number(widthMm),
      heightMm: Number(heightMm),
    }),
  )
}

/** Wayland desktops only number their outputs for X11 programs. A laptop's panel is known by its size all the same. */
export function nameBuiltInOutputs(
  outputs: readonly Output[],
  panels: readonly (PhysicalSize & { readonly name: string })[],
): readonly Output[] {
  return outputs.map((output) => {
    if (!output.name.startsWith('XWAYLAND')) return output
    const panel = panels.find(
      ({ widthMm, heightMm }) =>
        Math.abs(widthMm - output.widthMm) <= SIZE_DIFFERENCE_MM &&
        Math.abs(heightMm - output.heightMm) <= SIZE_DIFFERENCE_MM,
    )
    return panel ? { ...output, name: panel.name } : output
  })
}

/** The panels that are switched on. */
function readBuiltInPanels() {
  const connectors = existsSync(CONNECTORS) ? readdirSync(CONNECTORS) : []
  return connectors.flatMap((connector) => {
    // "card0-eDP-1"
    const name = connector.replace(/^card\d+-/, '')
    if (!isBuiltInOutput(name)) return []
    const description = readFileSync(join(CONNECTORS, connector, 'edid'))
    const isOn = readFileSync(join(CONNECTORS, connector, 'enabled'), 'utf8').trim() === 'enabled'
    if (!isOn || description.length < 128) return []
    return { name, widthMm: description[21] * 10, heightMm: description[22] * 10 }
  })
}
