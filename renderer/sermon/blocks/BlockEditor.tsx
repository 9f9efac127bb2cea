/*
 * Holds one editor inside a plain div and surrounds it with the toolbar, the block handle, the
 * slash menu and the table size picker. An effect makes the editor and wires its events, which
 * carry the body as Markdown, the outline, the cursor position and the block name out through the
 * props. The same update event opens or closes the slash menu, whose choice comes back to
 * `runCommand`. The text lives in the editor; React state holds just the editor itself and what
 * the two popups need.
 */
import type { Editor } from '@tiptap/core'
import { App } from 'antd'
import { useEffect, useRef, useState } from 'react'
import { FAILURE_SECONDS } from '../../ui/failure-seconds'
import { useNewest } from '../../ui/use-newest'
import { releasePicture } from '../picture-files'
import styles from './BlockEditor.module.css'
import { BlockHandle } from './BlockHandle'
import { getBlockTypeName } from './block-kind'
import { createEditor } from './create-editor'
import { FormatToolbar } from './FormatToolbar'
import { writeMarkdown } from './markdown/write'
import { moveBlockAt, stepTextBlock } from './move-block'
import { extractOutlineFromDoc, type OutlineEntry } from './outline'
import { SlashCommandMenu } from './SlashCommandMenu'
import { checkSlashCommand, type Place, placeBelowCursor, type SlashCommand } from './slash-command'
import type { SlashItem } from './slash-items'
import { TableContextMenu } from './tables/TableContextMenu'
import { TableSizePicker } from './tables/TableSizePicker'
import { isMakingWord } from './unfinished-word'
import { usePictureQuestion } from './use-picture-question'

interface BlockEditorProps {
  /** The body to begin with. Another text comes in through the editor that `onEditorReady` hands over. */
  readonly content: string
  /** the texts of the pages pinned by hand, as pages hold them */
  readonly customSlideContents: ReadonlySet<string>
  onChange(body: string): void
  onOutlineUpdate(outline: readonly OutlineEntry[]): void
  /** Scripture is wanted at the cursor. */
  onInsertVerse(): void
  onEditorReady(editor: Editor | null): void
  /** null when the cursor is elsewhere */
  onBlockTypeChange(name: string | null): void
  onCursorPosChange(position: number): void
  onForceSlide(position: number, text: string): void
}

/** The writing surface with everything that belongs to it. */
export function BlockEditor(props: BlockEditorProps) {
  // The editor outlives many renders. Its handlers read the props through this when an event
  // comes, so a new callback from the parent needs no new editor.
  const newest = useNewest(props)
  const area = useRef<HTMLDivElement>(null)
  const surface = useRef<HTMLDivElement>(null)
  const [editor, setEditor] = useState<Editor | null>(null)
  const [slash, setSlash] = useState<SlashCommand | null>(null)
  const [tablePlace, setTablePlace] = useState<Place | null>(null)
  const isTypingCommand = useNewest(slash !== null)
  const askForPicture = usePictureQuestion()
  const { message } = App.useApp()
  const tellPictureWay = useNewest(() =>
    message.info('图片不能直接粘贴或拖入。请输入“/图片”，再填写它的网址或文件路径', FAILURE_SECONDS),
  )

  useEffect(() => {
    const handleKey = (event: KeyboardEvent) => {
      const { key, ctrlKey, metaKey, altKey, shiftKey } = event
      const { from } = created.state.selection
      if (altKey && key === 'ArrowUp') moveBlockAt(created, from, 'up')
      else if (altKey && key === 'ArrowDown') moveBlockAt(created, from, 'down')
      else if (key === 'Tab' && !ctrlKey && !metaKey && !altKey && !isTypingCommand.current) {
        // The key counts as used even where nothing could be stepped, so Tab doesn't take the
        // focus out of the text. While the slash menu is open, it isn't handled here.
        stepTextBlock(created, shiftKey ? -1 : 1)
      } else return false
      event.preventDefault()
      return true
    }
    const element = surface.current!
    const created = createEditor(element, newest.current.content, handleKey, () => tellPictureWay.current())

    const tellBlock = () => newest.current.onBlockTypeChange(getBlockTypeName(created))
    const tellCursor = () => {
      newest.current.onCursorPosChange(created.state.selection.from)
      tellBlock()
    }
    created.on('update', () => {
      // As long as `isMakingWord` holds, the body is not reported, and a later `update` has to
      // bring it. The outline, the menu and the block name follow at once.
      if (!isMakingWord(created)) newest.current.onChange(writeMarkdown(created.state.doc))
      newest.current.onOutlineUpdate(extractOutlineFromDoc(created.state.doc))
      setSlash(checkSlashCommand(created))
      tellBlock()
    })
    created.on('selectionUpdate', tellCursor)
    created.on('focus', tellCursor)
    created.on('blur', () => newest.current.onBlockTypeChange(null))

    setEditor(created)
    // `createEditor` puts the body in with `preventUpdate` set, so no `update` tells of the first
    // outline. Without this call the parent would hear of none until the first edit.
    newest.current.onOutlineUpdate(extractOutlineFromDoc(created.state.doc))
    newest.current.onEditorReady(created)
    return () => {
      newest.current.onEditorReady(null)
      created.destroy()
    }
  }, [newest, isTypingCommand, tellPictureWay])

  const runCommand = async ({ id }: SlashItem) => {
    if (!editor || !slash) return
    const { from } = slash
    // Covers what was typed from `slash.from` up to the cursor. Nothing changes yet: the branches
    // below add their step to the same chain, and `run()` applies it all together.
    const chain = editor.chain().focus().deleteRange({ from, to: editor.state.selection.from })
    setSlash(null)
    // The level is the last character of the id: `heading3` gives 3.
    if (id.startsWith('heading')) chain.toggleHeading({ level: Number(id.at(-1)) as 1 | 2 | 3 | 4 })
    else if (id === 'bulletList') chain.toggleBulletList()
    else if (id === 'orderedList') chain.toggleOrderedList()
    else if (id === 'blockquote') chain.toggleBlockquote()
    else if (id === 'horizontalRule') chain.setHorizontalRule()
    // For `table`, `bible` and `image` no step was added, so this just takes out the typed
    // command. It has to run first: the place for the table picker is measured in the text that
    // remains.
    chain.run()

    if (id === 'table') setTablePlace(placeBelowCursor(editor))
    if (id === 'bible') newest.current.onInsertVerse()
    if (id === 'image') {
      const src = await askForPicture()
      // The answer may come much later. Without a source there is nothing to insert, and by then
      // the editor may have been destroyed with its component.
      if (!src || editor.isDestroyed) return
      releasePicture(src)
      editor.chain().focus().setImage({ src }).run()
    }
  }
  const insertTable = (rows: number, cols: number) => {
    setTablePlace(null)
    // `rows` counts the header row as well: 3 rows and 2 columns give one header row with two rows
    // below it.
    editor?.chain().focus().insertTable({ rows, cols, withHeaderRow: true }).run()
  }

  return (
    <>
      {editor && <FormatToolbar editor={editor} onInsertTable={setTablePlace} />}
      <TableContextMenu editor={editor}>
        <div ref={area} className={styles.area}>
          <div ref={surface} className={styles.surface} />
          {editor && (
            <BlockHandle
              editor={editor}
              area={area}
              pinnedTexts={props.customSlideContents}
              onForceSlide={props.onForceSlide}
            />
          )}
        </div>
      </TableContextMenu>
      {slash && (
        <SlashCommandMenu
          query={slash.query}
          isAlone={slash.isAlone}
          position={slash.place}
          onSelect={runCommand}
          onClose={() => setSlash(null)}
        />
      )}
      {tablePlace && (
        <TableSizePicker place={tablePlace} onPick={insertTable} onClose={() => setTablePlace(null)} />
      )}
    </>
  )
}
