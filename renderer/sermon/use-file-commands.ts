/*
 * Offers opening and exporting the manuscript as two commands that tell in a message how they
 * ended.
 */
import { App } from 'antd'
import { messageOf } from '../../bridge/message-of'
import { exportMarkdown, openMarkdown } from './markdown-files'

/** The manuscript as a Markdown file. */
export function useFileCommands() {
  const { message } = App.useApp()
  const tell = async (work: () => Promise<boolean>, done: string, failed: string) => {
    try {
      // A false result is passed over in silence; only what is thrown counts as a failure.
      if (await work()) message.success(done)
    } catch (error) {
      console.error('[sermon]', error)
      const reason = messageOf(error)
      message.error(reason ? `${failed}：${reason}` : failed)
    }
  }
  return {
    openFile: () => tell(openMarkdown, '已打开讲章文件', '打开文件失败'),
    exportFile: () => tell(exportMarkdown, '讲章已导出', '导出失败'),
  }
}
