/*
 * Runs the slow actions of a background's dialog and tells which one is under way. Each passes
 * through `run`, which keeps its name in `working` until the action ends. Successful saves, resets
 * and deletions are announced and then end in `finish`, which closes the dialog only if it still
 * shows the background the action began with. An analysis instead hands what it found to the
 * caller's `take` and leaves the dialog open.
 */
import { App } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { messageOf } from '../../bridge/message-of'
import type { BackgroundResource, ResourceMetadata } from '../../bridge/records'
import { isFileInUse } from '../program/media-uses'
import { aiAPI } from '../system/ai'
import { resourcesAPI } from '../system/resources'
import { useNewest } from '../ui/use-newest'
import { type MetadataForm, toMetadata } from './metadata-form'

export interface MetadataTasks {
  readonly open: boolean
  onClose(): void
  /** true when it was stored */
  onSave(resourceId: string, metadata: ResourceMetadata): Promise<boolean>
  /** Gives the catalogue's metadata back; true when done. */
  onReset?(resourceId: string): Promise<boolean>
  /** The dialog has deleted the background. */
  onDelete?(resourceId: string): void
}

type Work = 'analyze' | 'save' | 'reset' | 'delete'

/** What takes a while in the dialog of a background, each with a word at its end. */
export function useMetadataWork(
  { open, onClose, onSave, onReset, onDelete }: MetadataTasks,
  resourceId: string | undefined,
) {
  const { t } = useTranslation(['editor', 'common'])
  const { message } = App.useApp()
  const [working, setWorking] = useState<Work | null>(null)
  // Undefined while the dialog is closed, so an answer that comes after closing matches no
  // background.
  const shownId = useNewest(open ? resourceId : undefined)

  const run = async (work: Work, action: () => Promise<void>) => {
    setWorking(work)
    try {
      await action()
    } finally {
      // Reached after an early return or a throw as well, so the dialog can't stay busy. An error
      // still goes on to whoever awaits `run`.
      setWorking(null)
    }
  }
  /** A slow answer may come when another background has been opened. */
  const isShown = ({ id }: BackgroundResource) => shownId.current === id
  // When A is stored after B has been opened, the success is still announced, but B stays open.
  const finish = (resource: BackgroundResource) => {
    if (isShown(resource)) onClose()
  }
  const reason = (error: unknown) => ({ error: messageOf(error, t('common:unknownError')) })

  return {
    working,

    analyze: (resource: BackgroundResource, take: (found: ResourceMetadata) => void) =>
      run('analyze', async () => {
        try {
          const result = await aiAPI.analyzeBackground(resource.localPath)
          // Stands before both outcomes: an answer for a background left behind neither fills the
          // form of the next one nor shows its refusal there.
          if (!isShown(resource)) return
          if (!result.success) {
            message.error(result.error || t('metadata.analyzeFailed'))
            return
          }
          take(result.metadata)
          message.success(t('metadata.aiAnalyzeSuccess'))
        } catch (error) {
          message.error(t('metadata.analyzeFailedWithError', reason(error)))
        }
      }),

    save: (resource: BackgroundResource, form: MetadataForm) =>
      run('save', async () => {
        // A rejection becomes false, so both kinds of failure end in the same message; the error
        // itself goes only to the console.
        const isStored = await onSave(resource.id, toMetadata(form)).catch((error) => {
          console.error('Save error:', error)
          return false
        })
        if (!isStored) {
          message.error(t('common:saveFailed'))
          return
        }
        message.success(t('common:saveSuccess'))
        finish(resource)
      }),

    reset: (resource: BackgroundResource) =>
      run('reset', async () => {
        try {
          // Without an `onReset` the call gives undefined, which counts as not done.
          if (!(await onReset?.(resource.id))) {
            message.error(t('metadata.resetFailed'))
            return
          }
          message.success(t('metadata.resetToCloudDefault'))
          finish(resource)
        } catch (error) {
          message.error(t('metadata.resetFailedWithError', reason(error)))
        }
      }),

    remove: (resource: BackgroundResource) =>
      run('delete', async () => {
        try {
          if (!(await resourcesAPI.deleteResource(resource.id, isFileInUse(resource.localPath)))) {
            message.error(t('common:deleteFailed'))
            return
          }
          message.success(t('common:deleteSuccess'))
          // Told whichever background is shown by now, unlike the closing below, because the
          // deletion holds either way.
          onDelete?.(resource.id)
          finish(resource)
        } catch (error) {
          message.error(t('common:deleteFailedWithError', reason(error)))
        }
      }),
  }
}
