/*
 * Decides which kind of editor is on screen and which item it works on. The hook keeps the chosen
 * tab in local state and moves it to the type of an item when an edit of that type begins. The
 * pane gets the tab as a prop and reads the edited item from the program store again, so an item
 * whose type differs from the tab reaches the editor as null.
 */
import { useEffect, useState } from 'react'
import type { Slide } from '../../../bridge/records/program'
import { useProgramStore } from '../../program/store'
import { Later } from '../startup/Later'
import { BibleEditor } from './BibleEditor'
import { endEdit } from './form-drafts'
import type { EditorTab } from './TypeTab'

/** Which kind the editor makes: the operator's choice, or that of the item being edited. */
export function useEditorTab() {
  const [selectedType, setSelectedType] = useState<EditorTab>('bible')
  const editingSlide = useProgramStore((state) => state.getEditingSlide())
  const setCreationDraft = useProgramStore((state) => state.setCreationDraft)
  const editingType = editingSlide?.type
  const editingId = editingSlide?.id

  // Runs when the type changes and not on each render, so a tab chosen during an edit isn't pulled
  // back.
  useEffect(() => {
    if (editingType) setSelectedType(editingType)
  }, [editingType])

  // The cleanup holds the id of the edit that ends, so endEdit gets the old id when another item
  // is edited, when editing stops and on unmount.
  useEffect(() => (editingId ? () => endEdit(editingId) : undefined), [editingId])

  const selectType = (type: EditorTab) => {
    // Without this the draft of a new item of the kind left behind would stay in the store.
    setCreationDraft(null)
    setSelectedType(type)
  }
  return { selectedType, selectType, isEditing: editingSlide !== null }
}

/** The editor of the chosen kind, working on the edited item when it is of that kind, else on a new one. */
export function ItemEditorPane({ selectedType }: { selectedType: EditorTab }) {
  const editingSlide = useProgramStore((state) => state.getEditingSlide())
  // The comparison makes the cast sound: with a lyrics item being edited, edited('bible') is null
  // and the Bible editor starts on a new item.
  const edited = <Type extends Slide['type']>(type: Type) =>
    editingSlide?.type === type ? (editingSlide as Extract<Slide, { type: Type }>) : null

  switch (selectedType) {
    case 'bible':
      return <BibleEditor editingSlide={edited('bible')} />
    case 'lyrics':
      return <Later part="LyricsEditor" editingSlide={edited('lyrics')} />
    case 'announcement':
      return <Later part="AnnouncementEditor" editingSlide={edited('announcement')} />
    case 'ppt':
      return <Later part="PPTEditor" editingSlide={edited('ppt')} />
    case 'pdf':
      return <Later part="PDFEditor" editingSlide={edited('pdf')} />
    case 'video':
      return <Later part="VideoEditor" editingSlide={edited('video')} />
    case 'widgets':
      return <Later part="WidgetPanel" />
    case 'image':
      return <Later part="ImageEditor" editingSlide={edited('image')} />
    case 'sermon':
      return <Later part="SermonEditor" editingSlide={edited('sermon')} />
  }
}
