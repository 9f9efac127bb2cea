/*
 * Offers opening and exporting the manuscript as commands that tell their outcome, and after an
 * opening that left something out also a button to show it.
 */
import { App, Button } from 'antd'
import { messageOf } from '../../bridge/message-of'
import { FAILURE_SECONDS } from '../ui/failure-seconds'
import { exportMarkdown, openMarkdown, showOpening } from './markdown-files'
import { useSermon } from './sermon-document'

/**
 * With one key for all, a second message takes the place of the first, and the button can close
 * it.
 */
const LEFT_OUT = 'opening-left-out'

/** The manuscript as a Markdown file. */
export function useFileCommands() {
  const { message } = App.useApp()
  const attempt = async (work: () => Promise<void>, failed: string) => {
    try {
      await work()
    } catch (error) {
      console.error('[sermon]', error)
      const reason = messageOf(error)
      message.error(reason ? `${failed}：${reason}` : failed)
    }
  }
  const tellLeftOut = () => {
    // The message may outlast its sermon. If another item is at hand when the button is pressed,
    // it only closes the message.
    const { item } = useSermon.getState()
    const show = () => {
      message.destroy(LEFT_OUT)
      if (useSermon.getState().item === item) showOpening()
    }
    const content = (
      <>
        “讲章正文”上面的内容没有放进投影。{' '}
        <Button type="link" size="small" onClick={show}>
          放进投影
        </Button>
      </>
    )
    message.open({ key: LEFT_OUT, type: 'info', duration: FAILURE_SECONDS, content })
  }
  const openFile = async () => {
    const opened = await openMarkdown()
    if (!opened) return
    message.success('已打开讲章文件')
    if (opened.lacksOpening) tellLeftOut()
  }
  const exportFile = async () => {
    if (await exportMarkdown()) message.success('讲章已导出')
  }
  return {
    openFile: () => attempt(openFile, '打开文件失败'),
    exportFile: () => attempt(exportFile, '导出失败'),
  }
}
