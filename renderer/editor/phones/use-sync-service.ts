/*
 * Polls the phone service while its panel is watched and gives that panel the status, the password
 * and the actions to start, stop and change it. The password in force and the text in the input
 * field are held apart, so typing alters nothing until start or changePassword sends it. Starting
 * and stopping share one busy flag and end in a notice of success or failure.
 */
import { App } from 'antd'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { messageOf } from '../../../bridge/message-of'
import { PHONE_PORT } from '../../../bridge/phones/requests'
import type { SyncServerStatus } from '../../../bridge/records'
import { syncClientAPI } from '../../system/sync-client'

const POLL_MS = 3000

export type SyncService = ReturnType<typeof useSyncService>

/** The service as the open panel sees it, and what the operator can do with it. */
export function useSyncService(isWatching: boolean) {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  const [status, setStatus] = useState<SyncServerStatus>()
  const [isBusy, setBusy] = useState(false)
  const [password, setPassword] = useState('')
  const [passwordInput, setPasswordInput] = useState('')
  /** Whoever has begun to type keeps what is there, however late the service tells its password. */
  const isInputTaken = useRef(false)

  useEffect(() => {
    if (!isWatching) return
    // With each opening of the panel the first answer may fill the field again, over text left
    // from before.
    isInputTaken.current = false
    const poll = async () => {
      try {
        const current = await syncClientAPI.getStatus()
        setStatus(current)
        setPassword(current.password)
        if (!isInputTaken.current) setPasswordInput(current.password)
        // Only the first answer that arrives fills the field; a failed poll leaves that to the
        // next, three seconds later.
        isInputTaken.current = true
      } catch (error) {
        console.error('获取同步服务状态失败:', error)
      }
    }
    // The interval first fires after POLL_MS, so without this call the panel would wait that long
    // for a status.
    void poll()
    const timer = setInterval(poll, POLL_MS)
    return () => clearInterval(timer)
  }, [isWatching])

  const whileBusy = async (act: () => Promise<void>, success: string, failure: string) => {
    // A second press of a quick hand.
    if (isBusy) return
    setBusy(true)
    try {
      await act()
      message.success(success)
    } catch (error) {
      // Only a taken port has wording of its own; other errors show their own message.
      const isPortTaken = (error as { readonly code?: string }).code === 'EADDRINUSE'
      const reason = isPortTaken ? t('syncPanel.portTaken', { port: PHONE_PORT }) : messageOf(error)
      message.error(`${failure}: ${reason}`)
    } finally {
      setBusy(false)
    }
  }

  return {
    status,
    isBusy,
    password,
    passwordInput,
    typePassword(text: string) {
      isInputTaken.current = true
      setPasswordInput(text)
    },

    start: () =>
      whileBusy(
        async () => {
          const started = await syncClientAPI.start(PHONE_PORT, passwordInput)
          setStatus(started)
          // The service's answer counts here, not what was typed.
          setPassword(started.password)
        },
        t('syncPanel.started'),
        t('syncPanel.startFailed'),
      ),

    stop: () =>
      whileBusy(
        async () => {
          await syncClientAPI.stop()
          setStatus(await syncClientAPI.getStatus())
        },
        t('syncPanel.stopped'),
        t('syncPanel.stopFailed'),
      ),

    async changePassword() {
      try {
        await syncClientAPI.setPassword(passwordInput)
        // Reached only once the service has accepted it; after a failure the former password
        // stays.
        setPassword(passwordInput)
        message.success(t('syncPanel.passwordUpdated'))
      } catch {
        message.error(t('syncPanel.passwordUpdateFailed'))
      }
    },
  }
}
