import { App } from 'antd'
import { save } from './saving'
import { useSermon } from './sermon-document'

/** Saves at once and says so. */
export function useSave() {
  const { message } = App.useApp()
  return async () => {
    const { isInProgram } = useSermon.getState()
    try {
      await save()
      message.success(isInProgram ? '讲章已保存' : '讲章已添加到流程单')
    } catch (error) {
      console.error('[sermon]', error)
      message.error('讲章还没有保存：编辑窗口没有回应，稍后会自动重试')
    }
  }
}
