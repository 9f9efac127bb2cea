import { useEffect, useRef } from 'react'
import {
  type BibleFrame,
  type BibleSlide,
  DEFAULT_OUTPUT,
  type ProjectionProfile,
  type Slide,
} from '../../../bridge/records/program'
import type { SlideStyle } from '../../../bridge/records/style'
import { calculateAllFrames, getCanvasSize, loadFrameFont } from '../../shared/program/bible-frames'
import { getSlideStyle } from '../../shared/program/payload'
import { sameJson } from '../../shared/program/plain-data'
import { type ProgramStore, useProgramStore } from '../../shared/program/store'
import { fontFamilyList } from '../../shared/render'
import { getDisplayedSlide, useActiveProfile } from './displayed'

const keyOf = (profile: ProjectionProfile | null) => profile?.id ?? DEFAULT_OUTPUT

const isBible = (slide: Slide | undefined): slide is BibleSlide => slide?.type === 'bible'

function getDisplayedBible(state: ProgramStore): BibleSlide | undefined {
  const slide = getDisplayedSlide(state)
  return isBible(slide) ? slide : undefined
}

/**
 * Cuts Bible items into screens, one output after another, since each has its own canvas and text size. Measuring
 * text is the dearest work of the preview: it happens when something that decides about the screens has changed.
 */
export function useBibleFrames(): void {
  const slide = useProgramStore(getDisplayedBible)
  const overview = useProgramStore((state) => (state.overviewMode ? state.program : undefined))
  const isCreating = useProgramStore((state) => state.creationDraft !== null)
  const defaultStyle = useProgramStore((state) => state.defaultStyle)
  const profiles = useProgramStore((state) => state.profiles)
  const profile = useActiveProfile()
  const measuredFrom = useRef('')

  // What is on show is measured whenever its words or looks differ from the last time, drafts included.
  useEffect(() => {
    if (!slide) return
    const { text, layout } = getSlideStyle(defaultStyle, slide, profile)
    const inputs = JSON.stringify([
      [slide.id, keyOf(profile), getCanvasSize(profile), slide.passages, slide.versionName],
      [text?.fontFamily, text?.fontSize, text?.lineHeight, text?.letterSpacing, layout],
    ])
    if (inputs === measuredFrom.current) return
    measuredFrom.current = inputs
    measureFrames(slide, profile, defaultStyle)
  }, [slide, profile, defaultStyle])

  useEffect(() => {
    for (const candidate of overview ?? []) {
      if (isBible(candidate)) measureIfNeeded(candidate, profile, defaultStyle)
    }
  }, [overview, profile, defaultStyle])

  useEffect(() => {
    if (!slide || isCreating) return
    for (const output of [...profiles, null]) measureIfNeeded(slide, output, defaultStyle)
  }, [slide, isCreating, profiles, defaultStyle])
}

function measureIfNeeded(
  slide: BibleSlide,
  profile: ProjectionProfile | null,
  defaultStyle: SlideStyle,
): void {
  // The item may have been measured since it was drawn.
  const current = findBible(slide.id) ?? slide
  const state = current.framesByProfile?.[keyOf(profile)]
  if (!state || state.dirty) measureFrames(current, profile, defaultStyle)
}

function measureFrames(slide: BibleSlide, profile: ProjectionProfile | null, defaultStyle: SlideStyle): void {
  const style = getSlideStyle(defaultStyle, slide, profile)
  const measure = () => calculateAllFrames(slide.passages, style, getCanvasSize(profile), slide.versionName)

  const frames = measure()
  storeFrames(slide.id, keyOf(profile), frames)
  if (isFontLoaded(style, slide)) return
  // The screens can't wait for the font, but they are cut anew when it has come.
  loadFrameFont(style, slide.passages).then(() => {
    const isUnchanged = findBible(slide.id)?.passages === slide.passages
    const remeasured = isUnchanged ? measure() : frames
    if (!sameJson(remeasured, frames)) storeFrames(slide.id, keyOf(profile), remeasured)
  })
}

function isFontLoaded({ text }: SlideStyle, slide: BibleSlide): boolean {
  const words = slide.passages.flatMap((passage) => passage.verses.map((verse) => verse.Scripture)).join('')
  return document.fonts.check(`${text.fontSize}px ${fontFamilyList(text.fontFamily)}`, words)
}

function findBible(id: string): BibleSlide | undefined {
  const { program, creationDraft } = useProgramStore.getState()
  const slide = creationDraft?.id === id ? creationDraft : program.find((candidate) => candidate.id === id)
  return isBible(slide ?? undefined) ? (slide as BibleSlide) : undefined
}

function storeFrames(slideId: string, outputKey: string, frames: readonly BibleFrame[]): void {
  if (frames.length === 0) return
  const { creationDraft, updateCreationDraftBibleFrames, initBibleFrames } = useProgramStore.getState()
  if (creationDraft?.id === slideId) updateCreationDraftBibleFrames(outputKey, frames)
  else initBibleFrames(slideId, outputKey, frames)
}
