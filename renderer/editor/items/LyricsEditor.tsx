import { Button, Input } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { LyricsSlide } from '../../../bridge/records/program'
import { getSectionContent, parseLyricsToSections } from '../../program/sections'
import { useProgramStore } from '../../program/store'
import { Field } from '../../ui/Field'
import { ArrangementResultView } from '../songs/ArrangementResultView'
import { arrangeSongs } from '../songs/arrange-songs'
import { SongSelector } from '../songs/SongSelector'
import { formKey, showCreationDraft, useTextForm } from './drafts'
import { EditorCard } from './EditorCard'
import styles from './EditorCard.module.css'
import { mergeSectionsWithOriginalStyles, removePunctuation } from './lyrics-text'
import { ScriptButtons } from './ScriptButtons'

interface LyricsEditorProps {
  readonly editingSlide: LyricsSlide | null
}

/** Writes a song: each paragraph becomes one screen. */
export function LyricsEditor({ editingSlide }: LyricsEditorProps) {
  return <LyricsForm key={formKey(editingSlide)} editingSlide={editingSlide} />
}

type SongText = {
  readonly title: string
  readonly lyrics: string
}

const EMPTY: SongText = { title: '', lyrics: '' }

const textOf = ({ title, sections }: LyricsSlide): SongText => ({
  title,
  lyrics: sections.map(getSectionContent).join('\n\n'),
})

function LyricsForm({ editingSlide }: LyricsEditorProps) {
  const { t } = useTranslation('editor')
  const isEditing = editingSlide !== null
  const { addSlide, updateSlide, stopEditing, updateEditingDraft } = useProgramStore.getState()
  const [isSelecting, setSelecting] = useState(false)
  // A song from the catalogue takes nothing over from the one that it replaces.
  const [stored, setStored] = useState(editingSlide?.sections ?? [])
  const isArranging = useProgramStore((state) =>
    Boolean(state.arrangementProgress || state.arrangementResult),
  )

  const makeSong = ({ title, lyrics }: SongText) => {
    const sections = parseLyricsToSections(lyrics)
    if (!title.trim() || sections.length === 0) return null
    return { type: 'lyrics', title: title.trim(), sections, currentSection: 0 } as const
  }
  const keepStyles = (sections: readonly string[]) => mergeSectionsWithOriginalStyles(sections, stored)

  const { fields, change, clear } = useTextForm({
    isEditing,
    initial: editingSlide ? textOf(editingSlide) : EMPTY,
    empty: EMPTY,
    show: (text) => {
      if (!isEditing) return showCreationDraft(makeSong(text))
      updateEditingDraft({ title: text.title, sections: keepStyles(parseLyricsToSections(text.lyrics)) })
    },
  })
  const song = makeSong(fields)

  const finish = () => {
    if (!song) return
    if (editingSlide) {
      const { title, sections } = song
      updateSlide(editingSlide.id, { title, sections: keepStyles(sections), placeholder: false })
      stopEditing()
    } else {
      addSlide(song)
      clear()
    }
  }

  const form = (
    <EditorCard
      title={t(isEditing ? 'lyrics.editTitle' : 'lyrics.createTitle')}
      isEditing={isEditing}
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
            aria-describedby={`${id}-hint`}
            rows={10}
            placeholder={t('lyrics.lyricsPlaceholder')}
            value={fields.lyrics}
            onChange={(event) => change({ lyrics: event.target.value })}
          />
        )}
      </Field>
      <div className={styles.tools}>
        <ScriptButtons fields={fields} onChange={change} />
        <Button
          size="small"
          disabled={!fields.lyrics.trim()}
          onClick={() => change({ lyrics: removePunctuation(fields.lyrics) })}
        >
          {t('lyrics.removePunctuation')}
        </Button>
      </div>
    </EditorCard>
  )
  return (
    <>
      {isArranging ? <ArrangementResultView /> : form}
      <SongSelector
        open={isSelecting}
        onClose={() => setSelecting(false)}
        onSelect={(chosen) => {
          setStored([])
          change(chosen)
        }}
        onStartArrangement={arrangeSongs}
      />
    </>
  )
}
