import { create } from 'zustand'
import { clamp } from '../../program/plain-data'

const STORAGE_KEY = 'previewScale'
const STEP = 0.05

export function clampPreviewScale(scale: number): number {
  return Math.round(clamp(scale, 0.2, 2) * 100) / 100
}

function readPreviewScale(): number {
  const stored = Number(localStorage.getItem(STORAGE_KEY))
  return Number.isFinite(stored) && stored > 0 ? stored : 1
}

/** How large the cards of songs and documents are drawn; 1 is their own size. Kept from run to run. */
export const usePreviewScale = create(() => ({ previewScale: readPreviewScale() }))

function setPreviewScale(previewScale: number): void {
  localStorage.setItem(STORAGE_KEY, String(previewScale))
  usePreviewScale.setState({ previewScale })
}

// What can't be read as a size gives way to the one in use.
setPreviewScale(readPreviewScale())

export const zoomOut = () =>
  setPreviewScale(clampPreviewScale(usePreviewScale.getState().previewScale - STEP))
export const zoomIn = () => setPreviewScale(clampPreviewScale(usePreviewScale.getState().previewScale + STEP))
export const zoomReset = () => setPreviewScale(1)
