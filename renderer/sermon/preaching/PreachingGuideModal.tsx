/*
 * Turns a key of the preaching catalogue into a dialog that explains that way of preaching. The
 * key is looked up at each render, and the entry found fills a column of titled panels, with the
 * steps of preparation numbered by their place in the list. No state is kept here: whether the
 * dialog is open, and for which key, is up to the owner, who hears of closing through onClose.
 */
import { Modal } from 'antd'
import type { ReactNode } from 'react'
import styles from './PreachingGuideModal.module.css'
import type { PreachingSection } from './preaching-type'
import { getPreachingTypeInfo, TEN_STEP_EXPOSITION } from './preaching-types'

interface PreachingGuideModalProps {
  readonly open: boolean
  /** a key of the catalogue */
  readonly preachingType: string | null
  onClose(): void
}

/** Shows one way of preaching in full. */
export function PreachingGuideModal({ open, preachingType, onClose }: PreachingGuideModalProps) {
  // Null or a key that the catalogue doesn't have gives no dialog at all, even when open is true.
  // An owner that clears the key on closing therefore takes the dialog out at once, without its
  // closing animation.
  const info = getPreachingTypeInfo(preachingType)
  if (!info) return null
  // Of these, templateIntro alone is put in as HTML; the others are shown as text, so a tag in
  // them would be seen as typed.
  const { type, icon, name, nameEn, templateIntro, explain, feature, pro, con, sections, tip } = info
  return (
    <Modal centered width={760} open={open} footer={null} onCancel={onClose}>
      <header className={styles.header}>
        <span aria-hidden>{icon}</span>
        <div>
          <h2>{name}</h2>
          <small>{nameEn}</small>
        </div>
      </header>
      <div className={styles.body}>
        {templateIntro && (
          <p className={styles.introduction} dangerouslySetInnerHTML={{ __html: templateIntro }} />
        )}
        <Panel title="📋 解释">{explain}</Panel>
        <Panel title="🔍 特点">{feature}</Panel>
        <div className={styles.sides}>
          <Panel title="✅ 优势">{pro}</Panel>
          <Panel title="⚠️ 劣势">{con}</Panel>
        </div>
        {sections.length > 0 && (
          <Panel title="📝 预备步骤">
            <ol className={styles.steps}>
              {sections.map((section, index) => (
                <Step key={section.title} number={index + 1} section={section} />
              ))}
            </ol>
          </Panel>
        )}
        <Panel title="💡 预备小贴士">
          {tip}
          {type === 'expository' && <TenSteps />}
        </Panel>
      </div>
    </Modal>
  )
}

function Panel({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section className={styles.panel}>
      <h3>{title}</h3>
      {children}
    </section>
  )
}

function Step({ number, section }: { readonly number: number; readonly section: PreachingSection }) {
  // The placeholder goes into a pre element, which keeps its line breaks and the blanks that
  // indent a line.
  const { title, time, guide, content, placeholder } = section
  return (
    <li>
      <span className={styles.number}>{number}</span>
      <div>
        <h4>
          {title}
          <small>{time}</small>
        </h4>
        <p>
          <i>{guide}</i>
        </p>
        <p>{content}</p>
        <pre>{placeholder}</pre>
      </div>
    </li>
  )
}

function TenSteps() {
  const { steps, summary } = TEN_STEP_EXPOSITION
  return (
    <details className={styles.tenSteps}>
      <summary>什么是「十步释经法」？</summary>
      <p>为本程序整理的十个步骤，供牧者逐步预备释经讲章。</p>
      <ol>
        {steps.map(({ name, nameEn, desc }) => (
          <li key={name}>
            <b>{name}</b> <small>{nameEn}</small> — {desc}
          </li>
        ))}
      </ol>
      <p>核心路线：{summary}</p>
    </details>
  )
}
