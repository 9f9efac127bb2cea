import { App } from 'antd'
import { useEffect } from 'react'
import type { SermonSaveWish } from '../../bridge/records'
import { useNewest } from '../ui/use-newest'
import { useProgrammeFile } from './programme-file'
import { save } from './saving'

/** A press that is on its way. Whoever presses twice means one save, and has one question to answer. */
let pressed: Promise<void> | undefined

/** Saves at once. What has become of a wish, the editor tells later (`ProgrammeFile`). */
export function useSave() {
  const { message } = App.useApp()
  const saveNow = async (wish?: SermonSaveWish) => {
    try {
      await save(wish)
      if (!wish) message.success('讲章已添加到流程单')
    } catch (error) {
      console.error('[sermon]', error)
      message.error('讲章还没有保存：编辑窗口没有回应，稍后会自动重试')
    }
  }
  return (wish?: SermonSaveWish) => {
    if (wish !== 'as decided') return saveNow(wish)
    if (!useProgrammeFile.getState().isUndecided) {
      pressed ??= saveNow(wish).finally(() => {
        pressed = undefined
      })
    }
    return pressed
  }
}

/** Ctrl+S, wherever the cursor stands in the window. */
export function useSaveKey(): void {
  const newest = useNewest(useSave())
  useEffect(() => {
    // The shell keeps this key from the browser, and the kit passes over keys that somebody has taken.
    const saveByKey = ({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent) => {
      // With caps lock it is a capital letter.
      if ((ctrlKey || metaKey) && !shiftKey && key.toLowerCase() === 's') newest.current('as decided')
    }
    addEventListener('keydown', saveByKey)
    return () => removeEventListener('keydown', saveByKey)
  }, [newest])
}
