import type { TFunction } from 'i18next'
import type { LyricsSlide, Slide, SlideType } from '../../../bridge/records/program'
import { useProgramStore } from '../../program/store'
import { takeEditIntoItem } from '../items/form-drafts'

/** The song of the running order that the tour fills and shows, with its place. */
export function findOnboardingLyricsSlide(
  program: readonly Slide[],
): { readonly slide: LyricsSlide; readonly index: number } | undefined {
  const songs = program.flatMap((slide, index) => (slide.type === 'lyrics' ? [{ slide, index }] : []))
  return songs.find(({ index }) => index === 1) ?? songs.find(({ slide }) => isEmpty(slide)) ?? songs[0]
}

const isEmpty = ({ placeholder, sections }: LyricsSlide) => placeholder === true || sections.length === 0

/** A small service to show something with, for whoever begins with an empty one. */
export const getBlankOnboardingDemoItems = (
  t: TFunction<['program', 'onboarding']>,
): readonly { readonly type: SlideType; readonly title: string }[] => [
  { type: 'announcement', title: t('program:items.welcomeAnnouncements') },
  { type: 'lyrics', title: t('onboarding:tour.sampleSongTitle') },
  { type: 'bible', title: t('program:items.mainScripture') },
]

/** Puts the sample song into its item, unless somebody's own words are there, and opens it. */
export function showSampleSong(t: TFunction<'onboarding'>): void {
  const programme = useProgramStore.getState()
  const { slide } = findOnboardingLyricsSlide(programme.program) ?? {}
  if (!slide) return
  const draft = programme.editingSlideId === slide.id ? programme.editingDraft : null
  const hasDraft = (draft?.sections?.length ?? 0) > 0
  if (!hasDraft && isEmpty(slide)) {
    programme.updateSlide(slide.id, {
      title: t('tour.sampleSongTitle'),
      sections: parseOnboardingLyricsSections(t('tour.sampleSongLyrics')),
      currentSection: 0,
      placeholder: false,
    })
    // Nobody has written it.
    if (!programme.isDirty) programme.markClean()
  }
  if (!hasDraft) programme.startEditing(slide.id)
}

/** Ends the edit that the sample song was shown in, with whatever has been changed there. */
export function finishSampleSong(): void {
  takeEditIntoItem()
  useProgramStore.getState().stopEditing()
}

const parseOnboardingLyricsSections = (lyrics: string) =>
  lyrics
    .split(/\n\s*\n/)
    .map((section) => section.trim())
    .filter(Boolean)
