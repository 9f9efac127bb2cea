/*
 * Shows an informational notice until it is closed, and stores the closing as a preference, so
 * later mounts render nothing.
 */
import { type ReactNode, useState } from 'react'
import {
  getBooleanPreference,
  type PreferenceKey,
  setBooleanPreference,
} from '../../settings/store/boolean-preferences'
import { Notice } from '../../ui/Notice'

interface DismissibleNoticeProps {
  /** remembers that it was closed */
  readonly preference: PreferenceKey
  readonly title: string
  readonly children: ReactNode
}

/** Good to know once: closed, it stays away. */
export function DismissibleNotice({ preference, ...notice }: DismissibleNoticeProps) {
  // The preference is read once, on mounting; a change made elsewhere doesn't hide a notice
  // already shown.
  const [isShown, setShown] = useState(() => !getBooleanPreference(preference))
  if (!isShown) return null
  const dismiss = () => {
    setShown(false)
    setBooleanPreference(preference)
  }
  return <Notice tone="info" {...notice} onClose={dismiss} />
}
