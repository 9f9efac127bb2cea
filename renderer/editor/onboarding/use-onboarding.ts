/*
 * Derives from the stored onboarding settings whether the welcome or the tour is due, and passes
 * on the actions that change them. Step 0 means the welcome, a higher one the tour, and completed
 * rules out both.
 */
import { useSettingsStore } from '../../settings/store/settings'

/** The first-run guidance as the editor's screens read and change it. */
export function useOnboarding() {
  const onboarding = useSettingsStore((state) => state.preferences.onboarding)
  const {
    setOnboardingStep: setStep,
    completeOnboarding,
    resetOnboarding,
    setPrimaryUseCase,
  } = useSettingsStore.getState()
  const { completed, step } = onboarding

  return {
    onboarding,
    shouldShowWelcome: !completed && step === 0,
    shouldShowTour: !completed && step > 0,
    currentStep: step,
    setStep,
    // Reads the step when called, not when rendered, so two calls in a row advance by two.
    advanceStep: () => setStep(useSettingsStore.getState().preferences.onboarding.step + 1),
    completeOnboarding,
    skipOnboarding: completeOnboarding,
    resetOnboarding,
    setPrimaryUseCase,
  }
}
