import type { CSSProperties } from 'react'
import type { TransitionStyle } from '../../bridge/records/style'
import { DEFAULT_TRANSITION } from '../program/style'

/**
 * Where a layer stands in its life. The browser has to work out the looks of a new layer once as "entering" before it
 * becomes "entered", or nothing moves.
 */
export type LayerState = 'entering' | 'entered' | 'exiting'

/** How layers without a transition of their own still change places: the stylesheet's default. */
const DEFAULT_LAYER_DURATION = 250

/** A new page comes from one side and the old one leaves to the other; zooming pages leave the way they came. */
const TRANSFORMS: Readonly<Record<string, Readonly<Record<LayerState, string>>>> = {
  'slide-left': slide('X', '100%', '-100%'),
  'slide-right': slide('X', '-100%', '100%'),
  'slide-up': slide('Y', '100%', '-100%'),
  'slide-down': slide('Y', '-100%', '100%'),
  'zoom-in': zoom(0.5),
  'zoom-out': zoom(1.5),
}

export function getTransitionStyles(
  transition: TransitionStyle | null | undefined,
  state: LayerState,
): CSSProperties {
  const { type, duration, easing } = transition ?? DEFAULT_TRANSITION
  const opacity = state === 'entered' ? 1 : 0
  if (!isAnimated(transition)) return { opacity }
  const transform = Object.hasOwn(TRANSFORMS, type) ? TRANSFORMS[type][state] : undefined
  const timing = `${duration}ms ${easing}`
  if (!transform) return { opacity, transition: `opacity ${timing}` }
  return { opacity, transform, transition: `opacity ${timing}, transform ${timing}` }
}

/** How long a leaving layer stays to be seen, in ms. */
export function exitDuration(transition: TransitionStyle | null | undefined): number {
  return isAnimated(transition) ? (transition ?? DEFAULT_TRANSITION).duration : DEFAULT_LAYER_DURATION
}

function isAnimated(transition: TransitionStyle | null | undefined): boolean {
  const { enabled, type } = transition ?? DEFAULT_TRANSITION
  return enabled && type !== 'none'
}

function slide(axis: 'X' | 'Y', from: string, to: string) {
  return {
    entering: `translate${axis}(${from})`,
    entered: `translate${axis}(0)`,
    exiting: `translate${axis}(${to})`,
  }
}

function zoom(size: number) {
  return { entering: `scale(${size})`, entered: 'scale(1)', exiting: `scale(${size})` }
}
