import { useEffect, useState } from 'react'
import type { Slide } from '../../../bridge/records/program'
import { useProgramStore } from '../../program/store'
import { WidgetPanel } from '../widgets/WidgetPanel'
import { AnnouncementEditor } from './AnnouncementEditor'
import { BibleEditor } from './BibleEditor'
import { PDFEditor, PPTEditor } from './DocumentEditor'
import { ImageEditor } from './ImageEditor'
import { LyricsEditor } from './LyricsEditor'
import { SermonEditor } from './SermonEditor'
import type { EditorTab } from './TypeTab'
import { VideoEditor } from './VideoEditor'

/** Which kind the editor makes: the operator's choice, or that of the item being edited. */
export function useEditorTab() {
  const [selectedType, setSelectedType] = useState<EditorTab>('bible')
  const editingSlide = useProgramStore((state) => state.getEditingSlide())
  const setCreationDraft = useProgramStore((state) => state.setCreationDraft)
  const editingType = editingSlide?.type

  useEffect(() => {
    if (editingType) setSelectedType(editingType)
  }, [editingType])

  const selectType = (type: EditorTab) => {
    setCreationDraft(null)
    setSelectedType(type)
  }
  return { selectedType, selectType, isEditing: editingSlide !== null }
}

/** The editor of the chosen kind, working on the edited item when it is of that kind, else on a new one. */
export function ItemEditorPane({ selectedType }: { selectedType: EditorTab }) {
  const editingSlide = useProgramStore((state) => state.getEditingSlide())
  const edited = <Type extends Slide['type']>(type: Type) =>
    editingSlide?.type === type ? (editingSlide as Extract<Slide, { type: Type }>) : null

  switch (selectedType) {
    case 'bible':
      return <BibleEditor editingSlide={edited('bible')} />
    case 'lyrics':
      return <LyricsEditor editingSlide={edited('lyrics')} />
    case 'announcement':
      return <AnnouncementEditor editingSlide={edited('announcement')} />
    case 'ppt':
      return <PPTEditor editingSlide={edited('ppt')} />
    case 'pdf':
      return <PDFEditor editingSlide={edited('pdf')} />
    case 'video':
      return <VideoEditor editingSlide={edited('video')} />
    case 'widgets':
      return <WidgetPanel />
    case 'image':
      return <ImageEditor editingSlide={edited('image')} />
    case 'sermon':
      return <SermonEditor editingSlide={edited('sermon')} />
  }
}
