import { App } from 'antd'
import { useCallback, useEffect, useRef, useState } from 'react'
import { requireToken } from './ask-platform'

/**
 * What the platform answers to `ask`: asked at once, again whenever `ask` is another one, and on `load`. A question
 * that fails takes nothing from the screen and is told there; with nothing to show yet, `failure` stands in its place.
 */
export function useAnswer<Reply>(ask: () => Promise<Reply | undefined>, failureText: string) {
  const { message } = App.useApp()
  const [answer, setAnswer] = useState<Reply>()
  const [failure, setFailure] = useState<Error | null>(null)
  const [isLoading, setLoading] = useState(false)
  const known = useRef(false)
  const requests = useRef(0)

  const load = useCallback(async () => {
    requests.current += 1
    const request = requests.current
    // After several changes in a row, an older answer may come last.
    const isWanted = () => requests.current === request
    setLoading(true)
    try {
      let reply = await ask()
      if (reply === undefined && !known.current) {
        // Nobody had a sign-in to ask with. Where nothing else stands, the reason is said.
        await requireToken()
        reply = await ask()
      }
      if (!isWanted() || reply === undefined) return
      setFailure(null)
      known.current = true
      setAnswer(reply)
    } catch (error) {
      if (!isWanted()) return
      const text = (error as Partial<Error>).message || failureText
      if (known.current) message.error(text)
      else setFailure(new Error(text, { cause: error }))
    } finally {
      if (isWanted()) setLoading(false)
    }
  }, [ask, failureText, message])

  useEffect(() => {
    void load()
    return () => {
      requests.current += 1
    }
  }, [load])
  return { answer, failure, isLoading, load }
}
