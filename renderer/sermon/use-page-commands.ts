import { App } from 'antd'
import { deletePinned, togglePinned } from './writing'

/** Pages that the preacher adds and takes away by hand. */
export function usePageCommands() {
  const { message } = App.useApp()
  return {
    togglePin: (position: number, text: string) => {
      if (togglePinned(position, text) === 'pinned') message.success('已生成投影页')
      else message.info('已取消投影页')
    },
    deletePage: (index: number) => {
      deletePinned(index)
      message.info('已删除投影页')
    },
  }
}
