import { useEffect } from 'react'
import { useSettingsStore } from '../../settings/store/settings'
import { Later } from '../startup/Later'
import type { TourAnchors } from './GuidedTour'
import { finishTour, finishWelcome, openWelcomeAtFirstStart, useGuidance } from './guidance'
import { initAnalytics, setAnalyticsEnabled } from './usage-events'

interface FirstStepsProps {
  readonly anchors: TourAnchors
  /** The tour points at the editor's panels, and waits while another view covers them. */
  readonly isEditorShown: boolean
}

/** Meets whoever has never seen the program, and counts how far they get unless they would rather not. */
export function FirstSteps({ anchors, isEditorShown }: FirstStepsProps) {
  const { welcomeOpen, tourOpen } = useGuidance()
  const countsUsage = useSettingsStore((state) => state.preferences.analyticsEnabled)

  useEffect(() => {
    openWelcomeAtFirstStart()
    return initAnalytics(useSettingsStore.getState().preferences.analyticsEnabled)
  }, [])
  useEffect(() => setAnalyticsEnabled(countsUsage), [countsUsage])

  return (
    <>
      <Later part="WelcomeFlow" open={welcomeOpen} onFinish={finishWelcome} />
      <Later part="GuidedTour" open={tourOpen && isEditorShown} refs={anchors} onFinish={finishTour} />
    </>
  )
}
