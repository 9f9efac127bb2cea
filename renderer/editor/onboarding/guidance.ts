import { create } from 'zustand'
import { useProgramStore } from '../../program/store'
import { useSettingsStore } from '../../settings/store/settings'
import { programAPI } from '../../system/program'
import i18n from '../../texts'
import { startNewProgram } from '../files/new-program'
import { findOnboardingLyricsSlide, getBlankOnboardingDemoItems } from './sample-song'

interface Guidance {
  readonly welcomeOpen: boolean
  readonly tourOpen: boolean
}

/** Which part of the first steps is on the window. How far somebody got stands in the settings. */
export const useGuidance = create<Guidance>(() => ({ welcomeOpen: false, tourOpen: false }))

/** The welcome has to be gone before the tour measures its panels. */
const TOUR_DELAY_MS = 300

let isAtWork = false

/** Opens the welcome for newcomers, and for nobody who has opened a file before. */
export async function openWelcomeAtFirstStart(): Promise<void> {
  if (!isNew()) return
  const files = await programAPI.getRecentFiles().catch(() => [])
  if (files.length > 0) goOnWithoutWelcome()
  else if (!isAtWork) useGuidance.setState({ welcomeOpen: true })
}

/**
 * For whoever has been here before. A crash may have cost the settings their last minute, and with it the welcome's end:
 * nobody is welcomed in the middle of a service, nor at any start after that.
 */
export function goOnWithoutWelcome(): void {
  isAtWork = true
  useGuidance.setState({ welcomeOpen: false })
  if (isNew()) useSettingsStore.getState().completeOnboarding()
}

function isNew(): boolean {
  const { completed, step } = useSettingsStore.getState().preferences.onboarding
  return !completed && step === 0
}

export function finishWelcome(startTour: boolean): void {
  useGuidance.setState({ welcomeOpen: false })
  const settings = useSettingsStore.getState()
  if (!startTour) {
    settings.completeOnboarding()
    return
  }

  const { program, loadTemplate } = useProgramStore.getState()
  const isBlank = settings.preferences.onboarding.primaryUseCase === 'blank'
  if (isBlank && !findOnboardingLyricsSlide(program)) {
    loadTemplate(
      getBlankOnboardingDemoItems(i18n.getFixedT(null, ['program', 'onboarding'])),
      program.length === 0,
    )
  }
  settings.setOnboardingStep(1)
  setTimeout(() => useGuidance.setState({ tourOpen: true }), TOUR_DELAY_MS)
}

/** From the help menu, whose dialog has said that the running order goes. */
export function restartGuidance(): void {
  startNewProgram()
  useSettingsStore.getState().resetOnboarding()
  useGuidance.setState({ tourOpen: false, welcomeOpen: true })
}
