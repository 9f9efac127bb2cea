import { useEffect } from 'react'
import { useSettingsStore } from '../../settings/store/settings'
import { Later } from '../startup/Later'
import type { TourAnchors } from './GuidedTour'
import { finishWelcome, openWelcomeAtFirstStart, useGuidance } from './guidance'
import { initAnalytics, setAnalyticsEnabled } from './usage-events'

/** Meets whoever has never seen the program, and counts how far they get unless they would rather not. */
export function FirstSteps({ anchors }: { readonly anchors: TourAnchors }) {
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
      <Later
        part="GuidedTour"
        open={tourOpen}
        refs={anchors}
        onFinish={() => useGuidance.setState({ tourOpen: false })}
      />
    </>
  )
}
