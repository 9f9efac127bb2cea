import { App, Button } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import type { SetAsideProgram } from '../../../bridge/records'
import { fileNameOf } from '../../system/file-name'
import i18n from '../../texts'
import { useFileState } from './file-state'
import { bringBack } from './take-over'

/** Long enough to notice what has happened, and to think. */
const SECONDS = 15

export const nameOfSetAside = ({ filePath, cloudName }: Pick<SetAsideProgram, 'filePath' | 'cloudName'>) =>
  (filePath && fileNameOf(filePath)) || cloudName || i18n.t('titleBar.untitled')

/** Offers a programme back right when another one has taken its place. */
export function useSetAsideNotice(): void {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const setAside = useFileState((state) => state.setAside)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each, not again when the language changes
  useEffect(() => {
    if (!setAside) return
    // Under the same key the next notice would only have the seconds that this one has left.
    const key = `set-aside-${setAside.mark}`
    const close = () => message.destroy(key)
    const restore = async () => {
      close()
      if (!(await bringBack(setAside.mark))) message.info(t('titleBar.setAsideGone'))
    }
    message.open({
      key,
      type: 'info',
      duration: SECONDS,
      content: (
        <>
          {t(setAside.isSaved ? 'titleBar.replacedByPhone' : 'titleBar.setAside', {
            name: nameOfSetAside(setAside),
          })}{' '}
          <Button type="link" size="small" onClick={restore}>
            {t('titleBar.unsavedTake')}
          </Button>
        </>
      ),
    })
    return close
  }, [setAside])
}
