import { useSyncExternalStore } from 'react'
import { getGlobalNumberBuffer, onNumberBufferChanged } from '../../ui/input/digit-buffer'
import { jumpTo, stepSermon, stepSideways } from '../preview/pick-page'
import { useKeyboardShortcuts } from './use-keyboard-shortcuts'

const shortcuts = {
  onSpace: stepSermon,
  onArrowLeft: () => stepSideways(-1),
  onArrowRight: () => stepSideways(1),
  onNumberEnter: jumpTo,
} as const

/** The keys that stay inside the current item. Up and down belong to the whole window. */
export function usePreviewKeys(): void {
  useKeyboardShortcuts(shortcuts)
}

/** The digits typed so far for a jump. */
export const useNumberBuffer = () => useSyncExternalStore(onNumberBufferChanged, getGlobalNumberBuffer)
