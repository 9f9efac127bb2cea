/*
 * Keeps what the system says about the file association and the actions upon it, for one
 * component. check asks and stores the answer, fix attempts the repair, reports how it went and
 * then calls check, and openSettings only passes the request on. The flags and the status share
 * one state object, and each step changes it from the latest one, so that check and fix don't
 * overwrite each other's fields.
 */
import { App } from 'antd'
import { useCallback, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { messageOf } from '../../../bridge/message-of'
import type { FileAssociationStatus } from '../../../bridge/records/files'
import { describe, say } from '../../../bridge/say'
import { programAPI } from '../../system/program'
import { putIntoWords } from '../../texts/from-main'

export interface AssociationState {
  readonly checking: boolean
  readonly fixing: boolean
  /**
   * Null until the first answer; during a later check the previous one stays.
   */
  readonly status: FileAssociationStatus | null
}

/** What the system says about programme files, asked at first sight and after each repair. */
export function useFileAssociation() {
  const { t, i18n } = useTranslation('settings')
  const { message } = App.useApp()
  const [state, setState] = useState<AssociationState>({ checking: false, fixing: false, status: null })

  const check = useCallback(async () => {
    setState((known) => ({ ...known, checking: true }))
    // A rejected call becomes a status with source 'error' whose message gives the reason, so
    // checking is switched off after a failure too.
    const status = await programAPI.checkQzFileAssociation().catch(
      (error): FileAssociationStatus => ({
        supported: false,
        associated: false,
        source: 'error',
        message: putIntoWords(say('association-check-failed', { reason: describe(error) })),
      }),
    )
    setState((known) => ({ ...known, checking: false, status }))
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the answer comes in words, and so once more in another language
  useEffect(() => {
    check()
  }, [check, i18n.language])

  const fix = async () => {
    setState((known) => ({ ...known, fixing: true }))
    try {
      const result = await programAPI.fixQzFileAssociation()
      // A repair that failed warns if the user has to act, and otherwise only informs.
      const kind = result.success ? 'success' : result.requiresManualAction ? 'warning' : 'info'
      message[kind](result.message)
    } catch (error) {
      message.error(t('about.associationFailed', { error: messageOf(error) }))
    }
    setState((known) => ({ ...known, fixing: false }))
    // Runs after a failure as well, because the status shown should come from the system and not
    // from the outcome of the repair.
    await check()
  }

  const openSettings = () => {
    programAPI.openQzAssociationSettings().catch((error) => console.warn('[file association]', error))
  }

  return { ...state, check, fix, openSettings }
}
