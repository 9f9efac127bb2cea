import { App, Button } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import type { SetAsideProgram } from '../../../bridge/records'
import { fileNameOf } from '../../system/file-name'
import i18n from '../../texts'
import { useFileState } from './file-state'
import { takeBack } from './left-work'
import { bringBack } from './take-over'

/** Long enough to notice what has happened, and to think. */
const SECONDS = 15
/** Whoever stands before a dark hall has other things to do first. */
const BROKEN_OFF_SECONDS = 60

export const nameOfSetAside = ({ filePath, cloudName }: Pick<SetAsideProgram, 'filePath' | 'cloudName'>) =>
  (filePath && fileNameOf(filePath)) || cloudName || i18n.t('titleBar.untitled')

interface Offer {
  /** Under the same one the next notice would only have the seconds that this one has left. */
  readonly key: string
  readonly content: string
  readonly seconds?: number
  restore(): Promise<unknown>
  onIgnored?(): void
}

/** Puts up a notice with which one click brings a programme back. Answers how to close it. */
function useOffer(): (offer: Offer) => () => void {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  return ({ key, content, seconds = SECONDS, restore, onIgnored }) => {
    let isAnswered = false
    const close = () => message.destroy(key)
    const answer = () => {
      isAnswered = true
      close()
      void restore()
    }
    message.open({
      key,
      type: 'info',
      duration: seconds,
      onClose: () => !isAnswered && onIgnored?.(),
      content: (
        <>
          {content}{' '}
          <Button type="link" size="small" onClick={answer}>
            {t('titleBar.unsavedTake')}
          </Button>
        </>
      ),
    })
    return close
  }
}

/** Offers a programme back right when another one has taken its place. */
export function useSetAsideNotice(): void {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const offer = useOffer()
  const setAside = useFileState((state) => state.setAside)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each, not again when the language changes
  useEffect(() => {
    if (!setAside) return
    return offer({
      key: `set-aside-${setAside.mark}`,
      content: t(setAside.isSaved ? 'titleBar.replacedByPhone' : 'titleBar.setAside', {
        name: nameOfSetAside(setAside),
      }),
      restore: async () => {
        if (!(await bringBack(setAside.mark))) message.info(t('titleBar.setAsideGone'))
      },
    })
  }, [setAside])
}

/** Tells whoever has opened a file what earlier runs have left, and where it waits. */
export function useLeftWorkNotice(): void {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const offer = useOffer()
  const leftWork = useFileState((state) => state.leftWork)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each, not again when the language changes
  useEffect(() => {
    if (!leftWork) return
    const { work, isBrokenOff, others } = leftWork
    const { mark, filePath, cloudFile } = work.copy
    const name = nameOfSetAside({ filePath, cloudName: cloudFile?.fileName ?? null })
    return offer({
      key: `left-${mark}`,
      content: t(`titleBar.${isBrokenOff ? 'leftBrokenOff' : others ? 'leftSeveral' : 'leftOne'}`, {
        name,
        count: others,
      }),
      seconds: isBrokenOff ? BROKEN_OFF_SECONDS : SECONDS,
      restore: () =>
        takeBack(work).catch((error) => {
          console.error('[files] the left work could not be restored:', error)
          message.error(t('titleBar.openFailed'))
        }),
      onIgnored: () => isBrokenOff && workingCopy.keepLeft(),
    })
  }, [leftWork])
}
