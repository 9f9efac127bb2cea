import { App } from 'antd'
import { useEffect } from 'react'
import { useNewest } from '../ui/use-newest'
import { save } from './saving'
import { useSermon } from './sermon-document'

/** Saves at once and says so. `isAsked`: see `save`. */
export function useSave() {
  const { message } = App.useApp()
  return async (isAsked: boolean) => {
    const { isInProgram } = useSermon.getState()
    try {
      await save(isAsked)
      message.success(isInProgram ? '讲章已保存到流程单' : '讲章已添加到流程单')
    } catch (error) {
      console.error('[sermon]', error)
      message.error('讲章还没有保存：编辑窗口没有回应，稍后会自动重试')
    }
  }
}

/** Ctrl+S, wherever the cursor stands in the window. */
export function useSaveKey(): void {
  const newest = useNewest(useSave())
  useEffect(() => {
    // The shell keeps this key from the browser, and the kit passes over keys that somebody has taken.
    const saveByKey = ({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent) => {
      // With caps lock it is a capital letter.
      if ((ctrlKey || metaKey) && !shiftKey && key.toLowerCase() === 's') newest.current(true)
    }
    addEventListener('keydown', saveByKey)
    return () => removeEventListener('keydown', saveByKey)
  }, [newest])
}
