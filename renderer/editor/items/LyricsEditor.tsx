/*
 * Lets the operator write a song as a title and plain text, which is parsed into sections. What is
 * typed goes through the text form to its show callback, which previews a new song or updates the
 * draft of the edited one; finishing then adds the song or completes the edit. A song from the
 * library and the output of the text tools are typed into the form's inputs, so they take the same
 * way as the keyboard. While an arrangement runs or has a result, its view replaces the card.
 */
import { Button, Input } from 'antd'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { LyricsSlide } from '../../../bridge/records/program'
import type { PartialSlideStyle } from '../../../bridge/records/style'
import { isReplaced } from '../../program/replaced'
import { getSectionContent, parseLyricsToSections } from '../../program/sections'
import { useProgramStore } from '../../program/store'
import { Field } from '../../ui/Field'
import { typeInto } from '../../ui/input/type-into'
import { ArrangementResultView } from '../songs/ArrangementResultView'
import { arrangeSongs } from '../songs/arrange-songs'
import { SongSelector } from '../songs/SongSelector'
import { showCreationDraft, useEditContent, useTextForm } from './drafts'
import { EditorCard } from './EditorCard'
import styles from './EditorCard.module.css'
import { mergeSectionsWithOriginalStyles, removePunctuation } from './lyrics-text'
import { ScriptButtons } from './ScriptButtons'

interface LyricsEditorProps {
  readonly editingSlide: LyricsSlide | null
}

/** Writes a song: each paragraph becomes one screen. */
export function LyricsEditor({ editingSlide }: LyricsEditorProps) {
  // A change of item changes the key and so remounts the form; without it the fields and refs of
  // one song would carry over to the next.
  return <LyricsForm key={editingSlide?.id ?? 'new'} editingSlide={editingSlide} />
}

interface SongFields {
  readonly title: string
  readonly lyrics: string
  readonly style?: PartialSlideStyle
}

const EMPTY: SongFields = { title: '', lyrics: '' }

/**
 * Joins the sections with a blank line, so sections A and B appear as two paragraphs and parse
 * into two screens again.
 */
const fieldsOf = ({ title, sections }: LyricsSlide): SongFields => ({
  title,
  lyrics: sections.map(getSectionContent).join('\n\n'),
})

function LyricsForm({ editingSlide }: LyricsEditorProps) {
  const { t } = useTranslation('editor')
  const isEditing = editingSlide !== null
  const { addSlide, updateEditingDraft } = useProgramStore.getState()
  const [isSelecting, setSelecting] = useState(false)
  // Reduced to a boolean, so the steps of the progress don't render the form again while the
  // answer stays true.
  const isArranging = useProgramStore((state) =>
    Boolean(state.arrangementProgress || state.arrangementResult),
  )

  // Null stands for a song that isn't complete: a title of spaces alone or lyrics without a
  // section. It disables finishing and is also what the preview of a new song gets.
  const makeSong = ({ title, lyrics }: SongFields) => {
    const sections = parseLyricsToSections(lyrics)
    if (!title.trim() || sections.length === 0) return null
    return { type: 'lyrics', title: title.trim(), sections, currentSection: 0 } as const
  }
  /** Another song takes nothing over from the parts of the one before it. */
  const keepStyles = (sections: readonly string[]) =>
    !editingSlide || isReplaced(editingSlide, { ...editingSlide, sections })
      ? sections
      : mergeSectionsWithOriginalStyles(sections, editingSlide.sections)

  const form = useTextForm({
    kind: 'lyrics',
    slide: editingSlide,
    empty: EMPTY,
    read: fieldsOf,
    // An edit is drafted as typed, even when it is incomplete. The title “Grace ” keeps its space
    // here, or it would vanish under the cursor; makeSong trims it to “Grace” for finishing.
    show: (typed) => {
      if (!isEditing) return showCreationDraft(makeSong(typed), typed.style)
      const sections = keepStyles(parseLyricsToSections(typed.lyrics))
      updateEditingDraft({ title: typed.title, sections })
    },
  })
  const { fields, change } = form
  const song = makeSong(fields)
  // Null while the song is incomplete, as the content to finish with must have a title and
  // sections.
  const finishEdit = useEditContent(
    editingSlide,
    song && { title: song.title, sections: keepStyles(song.sections) },
  )

  const finish = () => {
    if (!song) return
    if (isEditing) finishEdit()
    else {
      // After adding, the key is still 'new' and the form stays mounted, so its fields have to be
      // cleared by hand.
      addSlide(song)
      form.clear()
    }
  }

  // An anchor inside the card from which the surrounding form is found. While the arrangement has
  // the card's place it is null, and so is the form given to typeInto.
  const tools = useRef<HTMLDivElement>(null)
  // Carries the choice from onSelect to onClosed. A ref will do, since nothing on screen depends
  // on it.
  const chosen = useRef<Pick<SongFields, 'title' | 'lyrics'>>(undefined)
  /** While the dialog is there, it keeps the cursor. */
  const takeChosen = () => {
    // A dialog closed without a choice leaves the typed text alone. The choice is dropped after
    // use, or the next closing would type the same song over newer text.
    if (!chosen.current) return
    typeInto(tools.current?.closest('form') ?? null, chosen.current)
    chosen.current = undefined
  }

  const card = (
    <EditorCard
      title={t(isEditing ? 'lyrics.editTitle' : 'lyrics.createTitle')}
      isEditing={isEditing}
      form={form}
      onFinish={finish}
      canFinish={song !== null}
    >
      <Field
        label={t('lyrics.songName')}
        aside={
          <Button type="link" size="small" onClick={() => setSelecting(true)}>
            {t('lyrics.selectFromLibrary')}
          </Button>
        }
      >
        {(id) => (
          <Input
            id={id}
            name="title"
            placeholder={t('lyrics.songNamePlaceholder')}
            value={fields.title}
            onChange={(event) => change({ title: event.target.value })}
          />
        )}
      </Field>
      <Field label={t('lyrics.lyricsContent')} hint={t('lyrics.lyricsHint')}>
        {(id) => (
          <Input.TextArea
            id={id}
            name="lyrics"
            aria-describedby={`${id}-hint`}
            rows={10}
            placeholder={t('lyrics.lyricsPlaceholder')}
            value={fields.lyrics}
            onChange={(event) => change({ lyrics: event.target.value })}
          />
        )}
      </Field>
      <div ref={tools} className={styles.tools}>
        <ScriptButtons texts={{ title: fields.title, lyrics: fields.lyrics }} />
        <Button
          size="small"
          disabled={!fields.lyrics.trim()}
          onClick={({ currentTarget }) =>
            typeInto(currentTarget.closest('form'), { lyrics: removePunctuation(fields.lyrics) })
          }
        >
          {t('lyrics.removePunctuation')}
        </Button>
      </div>
    </EditorCard>
  )
  // The selector stands outside the condition, so it stays mounted and can finish closing when the
  // card gives way to the arrangement.
  return (
    <>
      {isArranging ? <ArrangementResultView /> : card}
      <SongSelector
        open={isSelecting}
        onClose={() => setSelecting(false)}
        onSelect={(song) => {
          // Typing waits for onClosed, because the open dialog still holds the focus at this
          // point.
          chosen.current = song
        }}
        onClosed={takeChosen}
        onStartArrangement={arrangeSongs}
      />
    </>
  )
}
