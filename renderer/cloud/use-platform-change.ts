import { App } from 'antd'
import { useState } from 'react'

interface Change<Reply> {
  readonly request: () => Promise<Reply | undefined>
  /** said once the platform has done it */
  readonly success: string | ((reply: Reply) => string)
  /** said when it refuses without a word of its own */
  readonly failure: string
}

/** Asks the platform for a change and tells the person what came of it. */
export function usePlatformChange() {
  const { message } = App.useApp()
  const [isBusy, setBusy] = useState(false)

  /** Answers whether it was done. Without a sign-in nothing is asked and nothing said. */
  async function change<Reply>({ request, success, failure }: Change<Reply>): Promise<boolean> {
    setBusy(true)
    try {
      const reply = await request()
      if (reply === undefined) return false
      message.success(typeof success === 'function' ? success(reply) : success)
      return true
    } catch (error) {
      message.error((error as Partial<Error>).message || failure)
      return false
    } finally {
      setBusy(false)
    }
  }
  return { isBusy, change }
}
