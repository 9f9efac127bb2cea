import { pageStorage } from '../../system/page-storage'

/** Notices that stay away once the operator has closed them. */
export const PreferenceKeys = {
  cloudResourceEditNoticeDismissed: 'selvane-cloud-resource-edit-notice-dismissed',
  pptSupportLimitNoticeDismissed: 'selvane-ppt-support-limit-notice-dismissed',
  pdfSupportLimitNoticeDismissed: 'selvane-pdf-support-limit-notice-dismissed',
  imageEmbedNoticeDismissed: 'selvane-image-embed-notice-dismissed',
} as const

export type PreferenceKey = (typeof PreferenceKeys)[keyof typeof PreferenceKeys]

export function getBooleanPreference(key: PreferenceKey, defaultValue = false): boolean {
  const stored = pageStorage()?.getItem(key)
  return stored ? stored === 'true' : defaultValue
}

/** Remembers the preference as true. */
export function setBooleanPreference(key: PreferenceKey): void {
  try {
    pageStorage()?.setItem(key, 'true')
  } catch {
    // With a full disk the notice comes back next time.
  }
}
