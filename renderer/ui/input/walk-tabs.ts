import type { KeyboardEvent } from 'react'

const STEPS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 }

/** For a list of tabs: the arrow keys walk from tab to tab and choose it, as everywhere. */
export function walkTabs({ key, target, currentTarget }: KeyboardEvent<HTMLElement>): void {
  const tabs = [...currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')]
  const current = tabs.indexOf(target as HTMLElement)
  const next = tabs[current + (STEPS[key] ?? 0)]
  if (current < 0 || !next || next === target) return
  next.focus()
  next.click()
}
