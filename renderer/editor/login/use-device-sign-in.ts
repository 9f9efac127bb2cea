import { useEffect, useMemo, useRef, useState } from 'react'
import { messageOf } from '../../../bridge/message-of'
import { says } from '../../../bridge/say'
import { useAuthStore } from '../../cloud/auth'
import { systemAPI } from '../../system/system'
import i18n from '../../texts'

const POLL_DELAY = 5000

type Phase = 'idle' | 'waiting' | 'success' | 'error'

const nothingYet = { userCode: '', verificationUrl: '' }

/** One sign-in at a time: answers to an attempt that was given up change nothing any more. */
export function useDeviceSignIn() {
  const [phase, setPhase] = useState<Phase>('idle')
  const [authorization, setAuthorization] = useState(nothingYet)
  const [error, setError] = useState('')
  /** the address is to be typed by hand, on this computer or another one */
  const [needsTyping, setNeedsTyping] = useState(false)
  const attempt = useRef(0)
  const pollTimer = useRef<ReturnType<typeof setTimeout> | undefined>(undefined)

  const operations = useMemo(() => {
    const abandon = () => {
      clearTimeout(pollTimer.current)
      attempt.current += 1
      return attempt.current
    }
    const fail = (text: string) => {
      setError(text)
      setPhase('error')
    }

    /** The next poll waits until this one is answered, however long that takes. */
    const pollLater = (current: number, deviceCode: string) => {
      pollTimer.current = setTimeout(async () => {
        try {
          const isSignedIn = await useAuthStore.getState().pollAuth(deviceCode)
          if (attempt.current !== current) return
          if (isSignedIn) setPhase('success')
          else pollLater(current, deviceCode)
        } catch (reason) {
          if (attempt.current !== current) return
          if (says(reason, 'sign-in-expired')) fail(i18n.t('login.codeExpired'))
          else fail(messageOf(reason, i18n.t('login.waitingFailed')))
        }
      }, POLL_DELAY)
    }

    const start = async () => {
      const current = abandon()
      setError('')
      setNeedsTyping(false)
      setPhase('waiting')
      try {
        const { userCode, verificationUrl, deviceCode } = await useAuthStore.getState().login()
        if (attempt.current !== current) return
        setAuthorization({ userCode, verificationUrl })
        systemAPI.openExternal(verificationUrl).catch((reason) => {
          console.warn('[auth]', reason)
          if (attempt.current === current) setNeedsTyping(true)
        })
        pollLater(current, deviceCode)
      } catch (reason) {
        if (attempt.current === current) fail(messageOf(reason, i18n.t('login.startFailed')))
      }
    }

    const reset = () => {
      abandon()
      setError('')
      setAuthorization(nothingYet)
      setPhase('idle')
    }
    return { abandon, start, reset }
  }, [])

  useEffect(
    () => () => {
      operations.abandon()
    },
    [operations],
  )

  const openPage = () => {
    // Whoever asks again may have seen nothing open, whatever the system says.
    setNeedsTyping(true)
    systemAPI.openExternal(authorization.verificationUrl).catch((reason) => console.warn('[auth]', reason))
  }
  const { start, reset } = operations
  return {
    phase,
    error,
    ...authorization,
    typedAddress: needsTyping && withoutQuery(authorization),
    start,
    reset,
    openPage,
  }
}

/** Short enough to be typed; the code goes into the page. */
function withoutQuery({ verificationUrl }: typeof nothingYet): string {
  if (!URL.canParse(verificationUrl)) return verificationUrl
  const { origin, pathname } = new URL(verificationUrl)
  return origin + pathname
}
