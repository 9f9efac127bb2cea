import { useCallback } from 'react'
import type { BackgroundConfig, SlideStyle, StylePreset } from '../../../bridge/records'
import type { CanvasSize } from '../../program/canvas'
import { fitStyle } from '../../program/margins'
import { DEFAULT_TRANSITION } from '../../program/style'
import { useCanvasSize } from '../preview/displayed'

/** The preset made for the canvas, or for the shape nearest to it. Those marked as default go first. */
export function findBestPreset(presets: readonly StylePreset[], canvas: CanvasSize): StylePreset | undefined {
  const defaults = presets.filter(({ isDefault }) => isDefault)
  const exact = defaults.find(
    ({ canvasWidth, canvasHeight }) => canvasWidth === canvas.width && canvasHeight === canvas.height,
  )
  const distance = ({ canvasWidth, canvasHeight }: StylePreset) =>
    Math.abs(canvasWidth / canvasHeight - canvas.width / canvas.height)
  const candidates = defaults.length > 0 ? defaults : presets
  return exact ?? candidates.toSorted((one, other) => distance(one) - distance(other))[0]
}

/**
 * The style with a preset laid over it, on a canvas that may be smaller than the preset's. A preset changes how a background
 * looks, never which one it is.
 */
export function applyPreset(
  style: SlideStyle,
  { styleConfig, canvasWidth, canvasHeight }: StylePreset,
  canvas: CanvasSize,
  background: BackgroundConfig | null = style.background,
): SlideStyle {
  const { type, path } = background ?? {}
  const styled = {
    background: background && { ...background, ...styleConfig.background, type, path },
    text: { ...style.text, ...styleConfig.text },
    layout: { ...style.layout, ...styleConfig.layout },
    transition: { ...(style.transition ?? DEFAULT_TRANSITION), ...styleConfig.transition },
  }
  return fitStyle(styled, canvas, { width: canvasWidth, height: canvasHeight })
}

interface StyledPanel {
  readonly value: SlideStyle
  onChange(style: SlideStyle): void
}

/** The presets of backgrounds as the panel uses them, for the output that is being styled. */
export function useStylePresets({ value, onChange }: StyledPanel) {
  const canvas = useCanvasSize()

  return {
    bestPreset: useCallback(
      (presets: readonly StylePreset[] = []) => findBestPreset(presets, canvas),
      [canvas],
    ),
    /** Lays it over the given background, else over the one in use. */
    applyPreset: (preset: StylePreset, background?: BackgroundConfig) =>
      onChange(applyPreset(value, preset, canvas, background)),
  }
}
