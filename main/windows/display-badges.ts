import type { DisplayInfo } from '../../bridge/records'
import { BrowserWindow, type Display, screen } from '../../shell'
import { describeDisplay } from '../displays'

const BADGE_WIDTH = 540
const BADGE_HEIGHT = 300
const MARGIN = 20
const GAP_ABOVE_TASK_BAR = 12
/** Assumed where the system doesn't tell the task bar's height. */
const USUAL_TASK_BAR = 48

/** From when it can be seen: on a busy computer its window takes a while. */
const SHOWN_MS = 5000
const FADE_OUT_MS = 400
/** A badge whose page never loads mustn't stay on the screen. */
const LATEST_END_MS = 20_000

/** Shows each display its number, name and size for a moment. */
export function showDisplayBadges(): void {
  for (const [index, display] of screen.getAllDisplays().entries()) {
    const badge = new BrowserWindow({
      ...placeBadge(display),
      width: BADGE_WIDTH,
      height: BADGE_HEIGHT,
      title: `${index + 1}`,
      frame: false,
      transparent: true,
      alwaysOnTop: true,
      skipTaskbar: true,
      focusable: false,
      resizable: false,
    })
    const close = () => badge.destroy()
    badge.webContents.once('did-finish-load', () => setTimeout(close, SHOWN_MS + FADE_OUT_MS))
    setTimeout(close, LATEST_END_MS)
    const page = writeBadgePage(index + 1, describeDisplay(display, index))
    badge.loadURL(`data:text/html;charset=utf-8,${encodeURIComponent(page)}`).catch(close)
  }
}

/** Bottom left, clear of the task bar. */
function placeBadge({ bounds, workArea }: Display): { x: number; y: number } {
  const taskBar = workArea.height < bounds.height ? bounds.height - workArea.height : USUAL_TASK_BAR
  return {
    x: bounds.x + MARGIN,
    y: bounds.y + bounds.height - BADGE_HEIGHT - taskBar - GAP_ABOVE_TASK_BAR,
  }
}

function writeBadgePage(number: number, display: Omit<DisplayInfo, 'isOperators'>): string {
  const { bounds, logicalWidth, logicalHeight, scaleFactor } = display
  const scale = Math.round(scaleFactor * 100)
  const size = `${bounds.width} × ${bounds.height}（缩放 ${scale}%，逻辑 ${logicalWidth} × ${logicalHeight}）`
  return `<!doctype html>
<meta charset="utf-8">
<style>
  html, body { margin: 0; height: 100%; background: transparent; overflow: hidden; cursor: default }
  main {
    box-sizing: border-box; height: 100%; padding: 0 24px; border-radius: 24px;
    display: flex; flex-direction: column; align-items: center; justify-content: center;
    background: rgb(20 20 20 / 88%); color: #f5f5f5; text-align: center;
    font-family: "Noto Sans CJK SC", "PingFang SC", "Microsoft YaHei", sans-serif;
    animation: appear 0.2s ease-out, leave ${FADE_OUT_MS}ms ${SHOWN_MS}ms ease-in forwards;
  }
  strong { font-size: 162px; font-weight: 200; line-height: 1 }
  b { font-size: 24px; font-weight: 500; max-width: 100%; overflow: hidden; text-overflow: ellipsis; white-space: nowrap }
  small { margin-top: 8px; font-size: 14px; color: #a6a6a6 }
  @keyframes appear { from { opacity: 0 } }
  @keyframes leave { to { opacity: 0 } }
</style>
<main><strong>${number}</strong><b>${escapeHtml(display.label)}</b><small>${size}</small></main>`
}

/** A monitor names itself: its name is text, whatever characters it holds. */
function escapeHtml(text: string): string {
  return text.replace(/[&<>]/g, (character) => `&#${character.charCodeAt(0)};`)
}
