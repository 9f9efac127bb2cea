/*
 * Edits a notice of a title and a text, either a new one or one already in the programme. Typing
 * goes through `useTextForm`, whose `show` passes the words on to a preview: the slide's editing
 * draft, or a creation draft while there is no slide yet. Finishing needs both fields to hold more
 * than blanks, and then either ends the edit or adds a slide and clears the form. What is kept is
 * trimmed, while the inputs show the words as typed.
 */
import { Input } from 'antd'
import { useTranslation } from 'react-i18next'
import type { AnnouncementSlide } from '../../../bridge/records/program'
import type { PartialSlideStyle } from '../../../bridge/records/style'
import { useProgramStore } from '../../program/store'
import { Field } from '../../ui/Field'
import { showCreationDraft, useEditContent, useTextForm } from './drafts'
import { EditorCard } from './EditorCard'
import styles from './EditorCard.module.css'
import { ScriptButtons } from './ScriptButtons'

interface AnnouncementEditorProps {
  readonly editingSlide: AnnouncementSlide | null
}

/** Writes a notice of one screen. */
export function AnnouncementEditor({ editingSlide }: AnnouncementEditorProps) {
  // Another slide gets another key, so the form mounts afresh and no field state passes from one
  // notice to the next.
  return <AnnouncementForm key={editingSlide?.id ?? 'new'} editingSlide={editingSlide} />
}

interface NoticeFields {
  readonly title: string
  readonly content: string
  readonly style?: PartialSlideStyle
}

const EMPTY: NoticeFields = { title: '', content: '' }

const fieldsOf = ({ title, content }: AnnouncementSlide): NoticeFields => ({ title, content })

const trimmed = ({ title, content }: NoticeFields) => ({ title: title.trim(), content: content.trim() })

function AnnouncementForm({ editingSlide }: AnnouncementEditorProps) {
  const { t } = useTranslation('editor')
  const isEditing = editingSlide !== null
  // Read once without subscribing: these are only actions, and the form needn't render again with
  // every change of the store.
  const { addSlide, updateEditingDraft } = useProgramStore.getState()

  const form = useTextForm({
    kind: 'announcement',
    slide: editingSlide,
    empty: EMPTY,
    read: fieldsOf,
    // An edit passes on the words untrimmed and without the style. A new notice is shown as soon
    // as one field has something: ' Picnic ' with no text gives the title 'Picnic', and two blank
    // fields take the preview away with null.
    show: ({ style, ...text }) => {
      if (isEditing) return updateEditingDraft(text)
      const { title, content } = trimmed(text)
      // Half a notice can't be added yet, but it can be seen growing.
      showCreationDraft(title || content ? { type: 'announcement', title, content } : null, style)
    },
  })
  const { fields, change } = form
  const { title, content } = trimmed(fields)
  const isComplete = title !== '' && content !== ''

  // Null stands for an edit that can't be finished yet, as when the title is only spaces.
  const finishEdit = useEditContent(editingSlide, isComplete ? { title, content } : null)

  const finish = () => {
    if (!isComplete) return
    if (isEditing) finishEdit()
    else {
      addSlide({ type: 'announcement', title, content })
      // Emptied only after the slide was added, so the next notice starts blank.
      form.clear()
    }
  }

  return (
    <EditorCard
      title={t(isEditing ? 'announcement.editTitle' : 'announcement.createTitle')}
      isEditing={isEditing}
      form={form}
      onFinish={finish}
      canFinish={isComplete}
    >
      <Field label={t('announcement.titleLabel')}>
        {(id) => (
          <Input
            id={id}
            name="title"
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
            name="content"
            rows={8}
            placeholder={t('announcement.contentPlaceholder')}
            value={fields.content}
            onChange={(event) => change({ content: event.target.value })}
          />
        )}
      </Field>
      <div className={styles.tools}>
        <ScriptButtons texts={{ title: fields.title, content: fields.content }} />
      </div>
    </EditorCard>
  )
}
