import { DRAWINGS_ON_SCREEN } from '../../bridge/checks/limits'
import { PHONE_PATHS } from '../../bridge/phones/requests'
import type { ProjectionData } from '../../bridge/records'
import { usePhone } from './phone-store'

/** Large drawings by the addresses that pages have in their place. Those that are on their way are undefined. */
const drawings = new Map<string, string | undefined>()

/** The page with the drawings that are here. In the place of others nothing is seen. */
export const withDrawings = (page: ProjectionData): ProjectionData =>
  page.widgets
    ? {
        ...page,
        widgets: page.widgets.map((widget) =>
          widget.type === 'svg-animation'
            ? { ...widget, svgContent: drawings.get(widget.svgContent) ?? widget.svgContent }
            : widget,
        ),
      }
    : page

/** Asks for those that this phone hasn't got. `onCome` is told of each. */
export function bringDrawings(page: ProjectionData, onCome: () => void): void {
  for (const widget of page.widgets ?? []) {
    if (widget.type !== 'svg-animation' || !widget.svgContent.startsWith(PHONE_PATHS.drawings)) continue
    const { svgContent: address } = widget
    if (drawings.has(address)) continue
    drawings.set(address, undefined)
    load(address).then(onCome, (error) => {
      // The next page asks again.
      drawings.delete(address)
      console.warn('[SyncClient] A drawing has not come:', error)
    })
  }
}

async function load(address: string): Promise<void> {
  const answer = await fetch(`${location.protocol}//${usePhone.getState().host}${address}`)
  if (!answer.ok) throw new Error(String(answer.status))
  drawings.set(address, await answer.text())
  const [oldest] = drawings.keys()
  if (drawings.size > DRAWINGS_ON_SCREEN) drawings.delete(oldest)
}
