import { onEachBeat } from './beat'
import { browser } from './browser/browser'
import { readDisplayId } from './display-id'
import { Emitter } from './emitter'
import { sharedArea } from './placement'
import { isBuiltInOutput, type Output, readOutputNames } from './system/output-names'
import type { Display, Rectangle } from './types'

interface ScreenInfo {
  readonly id: string
  readonly label: string
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
  readonly availLeft: number
  readonly availTop: number
  readonly availWidth: number
  readonly availHeight: number
  readonly devicePixelRatio: number
  readonly isPrimary: boolean
  readonly isInternal: boolean
}

type ScreenEvents = {
  'display-added': [display: Display]
  'display-removed': [display: Display]
  'display-metrics-changed': [display: Display]
}

const nowhere: Display = {
  id: 0,
  label: '',
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1080 },
  scaleFactor: 1,
  internal: false,
}

class Screen extends Emitter<ScreenEvents> {
  #displays: Display[] = []
  #primaryId = 0
  #looking?: Promise<void>
  #endLooks?: () => void

  /** In the system's order. */
  getAllDisplays(): Display[] {
    return [...this.#displays]
  }

  getPrimaryDisplay(): Display {
    return this.#displays.find(({ id }) => id === this.#primaryId) ?? this.#displays[0] ?? nowhere
  }

  /** The display with the largest part of an area, such as a window's; the primary one when it lies on none. */
  getDisplayMatching(area: Rectangle): Display {
    const shares = this.#displays.map(({ bounds }) => sharedArea(bounds, area))
    const largest = Math.max(0, ...shares)
    return largest > 0 ? this.#displays[shares.indexOf(largest)] : this.getPrimaryDisplay()
  }

  /** From here on the list keeps itself up to date. */
  async watch(): Promise<void> {
    await this.#look()
    browser.on('displays-changed', () => void this.#look())
    browser.on('restarted', () => void this.#look())
    // For browsers that report no changes, and for the one change in a while that gets lost.
    this.#endLooks = onEachBeat(() => void this.#look())
  }

  stop(): void {
    this.#endLooks?.()
  }

  /**
   * Plugs in a simulated display; headless only. Tests that hold the debugging port can send
   * `Emulation.addScreen` and `Emulation.removeScreen` to any page themselves: the list follows all the same.
   */
  async simulateDisplay(bounds: Rectangle, label = '', scaleFactor = 1): Promise<number> {
    const { x: left, y: top, width, height } = bounds
    const { screenInfo } = await browser.call<{ screenInfo: ScreenInfo }>('Emulation.addScreen', {
      left,
      top,
      width,
      height,
      label,
      devicePixelRatio: scaleFactor,
    })
    await this.#look()
    return Number(screenInfo.id)
  }

  async removeSimulatedDisplay(id: number): Promise<void> {
    await browser.call('Emulation.removeScreen', { screenId: String(id) })
    await this.#look()
  }

  /** One look at a time; whoever asks during one gets a fresh look after it. */
  #look(): Promise<void> {
    const looked = (this.#looking ?? Promise.resolve()).then(() => this.#compare())
    this.#looking = looked
    return looked
  }

  async #compare(): Promise<void> {
    const answer = await browser
      .call<{ screenInfos: ScreenInfo[] }>('Emulation.getScreenInfos')
      .catch(() => undefined)
    // While the browser is away the displays are still there.
    if (!answer?.screenInfos.length) return
    const before = this.#displays
    const isChanged = JSON.stringify(answer.screenInfos) !== this.#lastAnswer
    if (!isChanged) return
    this.#lastAnswer = JSON.stringify(answer.screenInfos)

    const outputNames = browser.isHeadless ? [] : await readOutputNames()
    this.#displays = answer.screenInfos.map((info) => readDisplay(info, outputNames))
    this.#primaryId = readDisplayId(answer.screenInfos.find(({ isPrimary }) => isPrimary)?.id ?? '0')
    if (before.length === 0) return

    const find = (list: Display[], id: number) => list.find((display) => display.id === id)
    for (const display of before) if (!find(this.#displays, display.id)) this.emit('display-removed', display)
    for (const display of this.#displays) {
      const earlier = find(before, display.id)
      if (!earlier) this.emit('display-added', display)
      else if (JSON.stringify(earlier) !== JSON.stringify(display))
        this.emit('display-metrics-changed', display)
    }
  }

  #lastAnswer = ''
}

/** Output names as the system writes them tell what Chromium often can't: which display is the laptop's own. */
function readDisplay(info: ScreenInfo, outputNames: readonly Output[]): Display {
  const { devicePixelRatio: scaleFactor } = info
  const output = outputNames.find(
    ({ bounds }) =>
      Math.abs(bounds.width - info.width * scaleFactor) <= 1 &&
      Math.abs(bounds.x - info.left * scaleFactor) <= 1 &&
      Math.abs(bounds.y - info.top * scaleFactor) <= 1,
  )
  return {
    id: readDisplayId(info.id),
    label: info.label,
    bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
    workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
    scaleFactor,
    internal: info.isInternal || isBuiltInOutput(info.label) || isBuiltInOutput(output?.name ?? ''),
  }
}

export const screen = new Screen()
