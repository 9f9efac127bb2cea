/*
 * Draws the sermon header as a controlled form: what it shows comes from meta, and an edit goes
 * back through onChange as a complete new header. Title, author and date are typed, while the
 * scripture field is read-only and changes through the passage chooser, the clear button or the
 * preview's remove action. The form's own state is just whether the chooser is open.
 */
import { BookOutlined, CalendarOutlined, UserOutlined } from '@ant-design/icons'
import { Button } from 'antd'
import { type ReactNode, useId, useState } from 'react'
import type { SermonMeta } from '../../../bridge/records/program'
import { BibleSelector } from '../../scripture/BibleSelector'
import { useBible } from '../../scripture/use-bible'
import styles from './MetaForm.module.css'
import { ScripturePreview } from './ScripturePreview'
import { addPassages, removeReference } from './scripture-references'
import { WordInput } from './WordInput'

interface MetaFormProps {
  readonly meta: SermonMeta
  /** Gets the whole new header. */
  onChange(meta: SermonMeta): void
  /** Enter leads on from the title. */
  onTitleDone(): void
}

/** The manuscript's header: what the sermon is called, who gives it and when, and on which passages. */
export function MetaForm({ meta, onChange, onTitleDone }: MetaFormProps) {
  const [isChoosing, setChoosing] = useState(false)
  const { books, selectedVersion } = useBible()
  const scripture = meta.scripture ?? ''
  // Lays the changes over the header of this render, so fields that aren't named keep their
  // values: { title: 'A', author: 'B' } with { author: 'C' } gives { title: 'A', author: 'C' }.
  // Fields that change together belong in one call, since a second call from the same render
  // starts from the same old meta.
  const change = (changes: Partial<SermonMeta>) => onChange({ ...meta, ...changes })
  const choose = () => setChoosing(true)

  return (
    <section className={styles.form} aria-label="讲章信息">
      <WordInput
        className={styles.title}
        aria-label="讲章标题"
        placeholder="讲章标题"
        value={meta.title}
        onChange={(title) => change({ title })}
        onKeyDown={(event) => {
          // An input method has this key until its word is finished.
          if (event.key !== 'Enter' || event.nativeEvent.isComposing || event.keyCode === 229) return
          // Enter means here that the title is finished, so the browser's own action for the key
          // is held back.
          event.preventDefault()
          onTitleDone()
        }}
      />
      <div className={styles.row}>
        <HeaderField
          icon={<UserOutlined aria-hidden />}
          name="讲员姓名"
          value={meta.author}
          onChange={(author) => change({ author })}
        />
        <HeaderField
          icon={<CalendarOutlined aria-hidden />}
          name="日期"
          value={meta.date}
          onChange={(date) => change({ date })}
        />
        <div className={styles.scripture}>
          <BookOutlined aria-hidden />
          <input
            readOnly
            aria-label="主题经文"
            placeholder="选择主题经文，可累加多段引用"
            title={scripture}
            value={scripture}
            onClick={choose}
          />
          <Button type="text" size="small" onClick={choose}>
            选择
          </Button>
          {scripture && (
            <Button type="text" size="small" onClick={() => change({ scripture: '' })}>
              清空
            </Button>
          )}
        </div>
      </div>
      {scripture && (
        <ScripturePreview
          // Another theme begins folded.
          key={scripture}
          scripture={scripture}
          books={books}
          version={selectedVersion}
          onRemove={(reference) => change({ scripture: removeReference(scripture, reference, books) })}
        />
      )}
      <BibleSelector
        open={isChoosing}
        onClose={() => setChoosing(false)}
        onSelect={(passages) => {
          // A choice without passages leaves the header untouched and calls no onChange. Otherwise
          // the new passages join the references that are already there.
          if (passages.length > 0) change({ scripture: addPassages(scripture, passages, books) })
        }}
      />
    </section>
  )
}

interface HeaderFieldProps {
  readonly icon: ReactNode
  readonly name: string
  readonly value: string | undefined
  onChange(value: string): void
}

/**
 * A header without an author or a date gives undefined here; the default turns it into '', so the
 * input still gets a string.
 */
function HeaderField({ icon, name, value = '', onChange }: HeaderFieldProps) {
  // The form draws this field twice, so each one needs an id of its own to pair its label with its
  // input.
  const id = useId()
  return (
    <label className={styles.field} htmlFor={id}>
      {icon}
      <WordInput id={id} aria-label={name} placeholder={name} value={value} onChange={onChange} />
    </label>
  )
}
