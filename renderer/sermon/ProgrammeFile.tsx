import { App, Button, Modal } from 'antd'
import { useEffect } from 'react'
import type { SermonFile, SermonSaveOutcome, SermonSaveWish } from '../../bridge/records'
import { sayAnew } from '../ui/say-anew'
import styles from './ProgrammeFile.module.css'
import { useProgrammeFile } from './programme-file'
import { useSave } from './use-save'

/** Of the one notice that a save has, however often somebody presses. */
const NOTICE = 'saved'

function describeOutcome(outcome: SermonSaveOutcome, fileName: string | null) {
  if (outcome === 'in the file') return ['success', `整份流程单已写入“${fileName}”`] as const
  if (outcome === 'failed') return ['error', `没能写入“${fileName}”。讲章已保存到流程单`] as const
  return ['success', '讲章已保存到流程单'] as const
}

/**
 * Says where the words are that somebody has saved. Many programmes begin with last week's file: the first time, nothing is
 * written over that before somebody says so.
 */
export function ProgrammeFile() {
  const { message } = App.useApp()
  useEffect(() => {
    const tell = (file: SermonFile, outcome?: SermonSaveOutcome) => {
      useProgrammeFile.setState({ ...file, ...(outcome && { isUndecided: outcome === 'undecided' }) })
      if (outcome && outcome !== 'undecided') {
        const [type, text] = describeOutcome(outcome, file.name)
        message.open({ key: NOTICE, type, content: sayAnew(text) })
      }
    }
    return sermonDesk.onFileChanged(tell)
  }, [message])
  return <FileQuestion />
}

/** Whoever closes it has said nothing, and is asked again the next time. No key that is still being typed answers it. */
function FileQuestion() {
  const save = useSave()
  const { name, isUndecided } = useProgrammeFile()
  const close = () => useProgrammeFile.setState({ isUndecided: false })
  const answer = (wish: SermonSaveWish) => () => {
    close()
    void save(wish)
  }
  return (
    <Modal open={isUndecided} title={`要写入“${name}”吗？`} closable={false} footer={null} onCancel={close}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the kit gives the focus to the first that takes it */}
      <p tabIndex={0} className={styles.reason}>
        讲章已经在流程单里。“{name}”打开以后还没有保存过，里面仍是原来的内容。
      </p>
      <div className={styles.answers}>
        <Button block onClick={answer('this file')}>
          <strong>全部写入“{name}”</strong>
          <span>用现在的整份流程单替换文件里原来的内容</span>
        </Button>
        <Button block onClick={answer('another file')}>
          <strong>另存为新文件…</strong>
          <span>“{name}”保持原样</span>
        </Button>
        <Button block onClick={answer('no file')}>
          <strong>只放在流程单里</strong>
          <span>不写入文件，以后在编辑窗口里保存</span>
        </Button>
      </div>
    </Modal>
  )
}
