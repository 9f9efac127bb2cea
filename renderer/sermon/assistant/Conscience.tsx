/*
 * Renders a banner that can be closed and a modal with a longer article, which the banner's link
 * opens. Two flags hold its own state, so closing one doesn't close the other. The article comes
 * in two forms: MarkdownText renders one in the modal, and the copy button gives the plain one to
 * useCopied, whose isCopied switches icon, label and tooltip together.
 */
import { CheckOutlined, CopyOutlined } from '@ant-design/icons'
import { Alert, Button, Modal, Tooltip } from 'antd'
import { useState } from 'react'
import styles from './Conscience.module.css'
import {
  CONSCIENCE_ARTICLE,
  CONSCIENCE_ARTICLE_PLAIN,
  CONSCIENCE_INTRODUCTION,
  CONSCIENCE_REMINDER,
} from './conscience-texts'
import { MarkdownText } from './ReplyBody'
import { useCopied } from './use-copied'

/** Reminds of what no machine can do for a preacher, and tells more to whoever asks. */
export function Conscience() {
  // Kept in this component's state alone: a closed banner stays away until the component is
  // mounted anew, as nothing here sets it back to true.
  const [isShown, setShown] = useState(true)
  // The footer button and onCancel both clear this flag. The Modal is controlled by it and
  // wouldn't close by itself.
  const [isReading, setReading] = useState(false)
  const { isCopied, copy } = useCopied()
  return (
    <>
      {isShown && (
        <Alert
          className={styles.banner}
          type="info"
          title="善用 AI，存无亏的良心"
          description={
            <>
              {CONSCIENCE_REMINDER}
              <Button type="link" size="small" onClick={() => setReading(true)}>
                为什么要慎用？
              </Button>
            </>
          }
          closable={{ closeIcon: true, 'aria-label': '关闭', onClose: () => setShown(false) }}
        />
      )}
      <Modal
        centered
        width={760}
        open={isReading}
        title={
          <>
            善用 AI，也要慎用 AI<small className={styles.subtitle}>给讲道者的提醒</small>
          </>
        }
        footer={<Button onClick={() => setReading(false)}>关闭</Button>}
        onCancel={() => setReading(false)}
      >
        <div className={styles.introduction}>
          <p>{CONSCIENCE_INTRODUCTION}</p>
          <Tooltip title={isCopied ? '已复制，可直接转发' : '复制全文，转发给需要的人'}>
            <Button
              icon={isCopied ? <CheckOutlined aria-hidden /> : <CopyOutlined aria-hidden />}
              onClick={() => copy(CONSCIENCE_ARTICLE_PLAIN)}
            >
              {isCopied ? '已复制' : '复制全文'}
            </Button>
          </Tooltip>
        </div>
        <div className={styles.article}>
          <MarkdownText text={CONSCIENCE_ARTICLE} />
        </div>
      </Modal>
    </>
  )
}
