import { Input } from 'antd'
import { useTranslation } from 'react-i18next'
import type { AnnouncementSlide } from '../../../bridge/records/program'
import { useProgramStore } from '../../program/store'
import { Field } from '../../ui/Field'
import { formKey, showCreationDraft, useTextForm } from './drafts'
import { EditorCard } from './EditorCard'
import styles from './EditorCard.module.css'
import { ScriptButtons } from './ScriptButtons'

interface AnnouncementEditorProps {
  readonly editingSlide: AnnouncementSlide | null
}

/** Writes a notice of one screen. */
export function AnnouncementEditor({ editingSlide }: AnnouncementEditorProps) {
  return <AnnouncementForm key={formKey(editingSlide)} editingSlide={editingSlide} />
}

type NoticeText = {
  readonly title: string
  readonly content: string
}

const EMPTY: NoticeText = { title: '', content: '' }

const trimmed = ({ title, content }: NoticeText): NoticeText => ({
  title: title.trim(),
  content: content.trim(),
})

function AnnouncementForm({ editingSlide }: AnnouncementEditorProps) {
  const { t } = useTranslation('editor')
  const isEditing = editingSlide !== null
  const { addSlide, updateSlide, stopEditing, updateEditingDraft } = useProgramStore.getState()

  const { fields, change, clear } = useTextForm({
    isEditing,
    initial: editingSlide ? { title: editingSlide.title, content: editingSlide.content } : EMPTY,
    empty: EMPTY,
    show: (text) => {
      if (isEditing) return updateEditingDraft(text)
      const { title, content } = trimmed(text)
      // Half a notice can't be added yet, but it can be seen growing.
      showCreationDraft(title || content ? { type: 'announcement', title, content } : null)
    },
  })
  const { title, content } = trimmed(fields)
  const isComplete = title !== '' && content !== ''

  const finish = () => {
    if (!isComplete) return
    if (editingSlide) {
      updateSlide(editingSlide.id, { title, content, placeholder: false })
      stopEditing()
    } else {
      addSlide({ type: 'announcement', title, content })
      clear()
    }
  }

  return (
    <EditorCard
      title={t(isEditing ? 'announcement.editTitle' : 'announcement.createTitle')}
      isEditing={isEditing}
      onFinish={finish}
      canFinish={isComplete}
    >
      <Field label={t('announcement.titleLabel')}>
        {(id) => (
          <Input
            id={id}
            placeholder={t('announcement.titlePlaceholder')}
            value={fields.title}
            onChange={(event) => change({ title: event.target.value })}
          />
        )}
      </Field>
      <Field label={t('announcement.contentLabel')}>
        {(id) => (
          <Input.TextArea
            id={id}
            rows={8}
            placeholder={t('announcement.contentPlaceholder')}
            value={fields.content}
            onChange={(event) => change({ content: event.target.value })}
          />
        )}
      </Field>
      <div className={styles.tools}>
        <ScriptButtons fields={fields} onChange={change} />
      </div>
    </EditorCard>
  )
}
