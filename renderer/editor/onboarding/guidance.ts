import { create } from 'zustand'
import type { ProgramMark } from '../../../bridge/records'
import { useCloudFileStore } from '../../cloud/cloud-file'
import type { TemplateEntry } from '../../program/actions/running-order'
import { isPlaceholder } from '../../program/records'
import { useProgramStore } from '../../program/store'
import { useSettingsStore } from '../../settings/store/settings'
import { programAPI } from '../../system/program'
import i18n from '../../texts'
import { useFileState } from '../files/file-state'
import { startFromTemplate, startNewProgram } from '../files/new-program'
import { bringBack } from '../files/take-over'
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

/** Opens the welcome for newcomers and whoever has asked for it, and for nobody else who has opened a file before. */
export async function openWelcomeAtFirstStart(): Promise<void> {
  if (!isNew()) return
  const files = await programAPI.getRecentFiles().catch(() => [])
  if (files.length > 0 && !isWished()) goOnWithoutWelcome()
  else if (!isAtWork) useGuidance.setState({ welcomeOpen: true })
}

/**
 * For whoever has been here before. A crash may have cost the settings their last minute, and with it the welcome's end:
 * nobody is welcomed in the middle of a service, nor at any start after that.
 */
export function goOnWithoutWelcome(): void {
  isAtWork = true
  useGuidance.setState({ welcomeOpen: false })
  // A wish waits for the next start.
  if (isNew() && !isWished()) useSettingsStore.getState().completeOnboarding()
}

const isWished = () => useSettingsStore.getState().preferences.onboarding.isWished === true

function isNew(): boolean {
  const { completed, step } = useSettingsStore.getState().preferences.onboarding
  return !completed && step === 0
}

/**
 * What the first steps have taken the place of. They play in a programme of their own: nothing of them gets into
 * somebody's file.
 */
let interrupted: ProgramMark | null = null

/** The one that the tour may fill with its song. */
let tourProgram: ProgramMark | null = null

export const isTourProgram = () => useProgramStore.getState().mark === tourProgram

/** Lays out a running order to begin with. */
export function layOutFirstProgram(entries: readonly TemplateEntry[]): void {
  if (hasWork()) interrupted = useProgramStore.getState().mark
  startFromTemplate(entries)
}

/** Empty places are nobody's work. */
function hasWork(): boolean {
  const { program, currentFilePath } = useProgramStore.getState()
  const isStored = currentFilePath !== null || useCloudFileStore.getState().currentCloudFile !== null
  return isStored || !program.every(isPlaceholder)
}

async function returnToWork(): Promise<void> {
  const mark = interrupted
  interrupted = null
  // Whatever has been opened meanwhile stays.
  if (!mark || (hasWork() && !isTourProgram())) return
  await bringBack(mark)
  // Nobody misses what the tour has left.
  useFileState.setState({ setAside: null })
}

export function finishWelcome(startTour: boolean): void {
  useGuidance.setState({ welcomeOpen: false })
  const settings = useSettingsStore.getState()
  if (!startTour) {
    settings.completeOnboarding()
    void returnToWork()
    return
  }

  const { program, isDirty, loadTemplate, markClean } = useProgramStore.getState()
  const isBlank = settings.preferences.onboarding.primaryUseCase === 'blank'
  const demo = getBlankOnboardingDemoItems(i18n.getFixedT(null, ['program', 'onboarding']))
  if (hasWork()) layOutFirstProgram(demo)
  else if (isBlank && !findOnboardingLyricsSlide(program)) {
    loadTemplate(demo, program.length === 0)
    if (!isDirty) markClean()
  }
  tourProgram = useProgramStore.getState().mark
  settings.setOnboardingStep(1)
  setTimeout(() => useGuidance.setState({ tourOpen: true }), TOUR_DELAY_MS)
}

export function finishTour(): void {
  useGuidance.setState({ tourOpen: false })
  void returnToWork()
}

/** From the help menu, whose dialog has said that the running order goes. */
export function restartGuidance(): void {
  startNewProgram()
  useSettingsStore.getState().resetOnboarding()
  useGuidance.setState({ tourOpen: false, welcomeOpen: true })
}
