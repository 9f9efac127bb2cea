import type { Editor } from '@tiptap/core'
import { useEffect, useRef, useState } from 'react'
import { useNewest } from '../../ui/use-newest'
import styles from './BlockEditor.module.css'
import { getBlockTypeName } from './block-kind'
import { createEditor } from './create-editor'
import { FormatToolbar } from './FormatToolbar'
import { writeMarkdown } from './markdown/write'
import { moveBlockAt, stepTextBlock } from './move-block'
import { extractOutlineFromDoc, type OutlineEntry } from './outline'

export interface BlockEditorProps {
  /** The body to begin with. Another text comes in through the editor that `onEditorReady` hands over. */
  readonly content: string
  /** the texts of the pages pinned by hand, as pages hold them */
  readonly customSlideContents: ReadonlySet<string>
  onChange(body: string): void
  onOutlineUpdate(outline: readonly OutlineEntry[]): void
  onSave(): void
  /** Scripture is wanted at the cursor. */
  onInsertVerse(): void
  onEditorReady(editor: Editor | null): void
  /** null when the cursor is elsewhere */
  onBlockTypeChange(name: string | null): void
  onCursorPosChange(position: number): void
  onForceSlide(position: number, text: string): void
}

/** The writing surface. */
export function BlockEditor(props: BlockEditorProps) {
  const newest = useNewest(props)
  const surface = useRef<HTMLDivElement>(null)
  const [editor, setEditor] = useState<Editor | null>(null)

  useEffect(() => {
    const call = newest.current
    const created = createEditor(surface.current!, call.content, (event) => handleKey(created, event))
    const handleKey = (editor: Editor, event: KeyboardEvent) => {
      const { key, ctrlKey, metaKey, altKey, shiftKey } = event
      if ((ctrlKey || metaKey) && key === 's') newest.current.onSave()
      else if (altKey && key === 'ArrowUp') moveBlockAt(editor, editor.state.selection.from, 'up')
      else if (altKey && key === 'ArrowDown') moveBlockAt(editor, editor.state.selection.from, 'down')
      else if (key === 'Tab' && !ctrlKey && !metaKey && !altKey) stepTextBlock(editor, shiftKey ? -1 : 1)
      else return false
      event.preventDefault()
      return true
    }

    const tellBlock = () => newest.current.onBlockTypeChange(getBlockTypeName(created))
    const tellCursor = () => {
      newest.current.onCursorPosChange(created.state.selection.from)
      tellBlock()
    }
    created.on('update', () => {
      newest.current.onChange(writeMarkdown(created.state.doc))
      newest.current.onOutlineUpdate(extractOutlineFromDoc(created.state.doc))
      tellBlock()
    })
    created.on('selectionUpdate', tellCursor)
    created.on('focus', tellCursor)
    created.on('blur', () => newest.current.onBlockTypeChange(null))

    setEditor(created)
    newest.current.onOutlineUpdate(extractOutlineFromDoc(created.state.doc))
    newest.current.onEditorReady(created)
    return () => {
      newest.current.onEditorReady(null)
      created.destroy()
    }
  }, [newest])

  return (
    <>
      {editor && <FormatToolbar editor={editor} />}
      <div ref={surface} className={styles.surface} />
    </>
  )
}
