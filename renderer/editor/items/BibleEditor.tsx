/*
 * Gathers passages in a form, typed as references or picked in a dialog, and makes program items
 * of them. Both ways end in the same list of passages, from which one function derives title,
 * version and content. For a new item the result is shown as the creation draft while passages are
 * gathered, and finishing may cut it into several items; an edited item stays one and is saved in
 * place. Typed references are read asynchronously, so the field is emptied first and gets back
 * what couldn't be read. The version selected for the next passages is shared with the Bible state
 * and may differ from that of passages already there.
 */
import { BookOutlined, DeleteOutlined, DownloadOutlined } from '@ant-design/icons'
import { App, Button, Divider, Input, Select, Space, Tooltip } from 'antd'
import { useEffect, useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { BiblePassage, BibleSlide } from '../../../bridge/records/program'
import type { PartialSlideStyle } from '../../../bridge/records/style'
import { useProgramStore } from '../../program/store'
import { verseNumbers } from '../../program/verse-numbers'
import { readWritten } from '../../scripture/named-version'
import { readPassages } from '../../scripture/read-passages'
import { type Bible, useBible } from '../../scripture/use-bible'
import { VersionNotice } from '../../scripture/VersionNotice'
import { modKey } from '../../system/modifier-key'
import { listNames } from '../../texts/list-names'
import { Field } from '../../ui/Field'
import { isKeyTaken } from '../../ui/input/key-owner'
import { usePopup } from '../../ui/use-popup'
import { Later } from '../startup/Later'
import styles from './BibleEditor.module.css'
import { showCreationDraft, useEditContent, useItemForm } from './drafts'
import { EditorCard } from './EditorCard'
import { expectAtForm, findDraft } from './form-drafts'
import { getPassageText, splitPassages } from './split-passages'

interface BibleEditorProps {
  readonly editingSlide: BibleSlide | null
}

/** Gathers passages of Scripture, picked or typed, into one or more items. */
export function BibleEditor({ editingSlide }: BibleEditorProps) {
  // Called above the keyed form, so the Bible state outlives the form when another item is opened.
  const bible = useBible()
  // The key mounts a new form for another item. An open picker or a waiting reference therefore
  // doesn't carry over from one item to the next.
  return <BibleForm key={editingSlide?.id ?? 'new'} editingSlide={editingSlide} bible={bible} />
}

interface BibleFields {
  /**
   * The order matters: the first reference names the item.
   */
  readonly passages: readonly BiblePassage[]
  /** a reference that hasn't been read yet */
  readonly manualInput: string
  /** of the passages */
  readonly versionId: string
  /**
   * Goes into the creation draft and the items added from it. It isn't read from an edited item,
   * and saving one passes no style.
   */
  readonly style?: PartialSlideStyle
}

const EMPTY: BibleFields = { passages: [], manualInput: '', versionId: '' }

/**
 * An edit starts without typed text; only passages and version come from the item.
 */
const fieldsOf = ({ passages, versionId }: BibleSlide): BibleFields => ({
  passages,
  manualInput: '',
  versionId,
})

/**
 * Compares references by position and ignores the words. Corrected text counts as the same, while
 * a changed order, an added or a removed passage doesn't.
 */
const hasSameReferences = (before: readonly BiblePassage[], now: readonly BiblePassage[]) =>
  before.length === now.length && before.every(({ reference }, index) => reference === now[index].reference)

function BibleForm({ editingSlide, bible }: BibleEditorProps & { readonly bible: Bible }) {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  const isEditing = editingSlide !== null
  // The fields live in the form's draft rather than in state of this component; form.key finds
  // that draft again in the effect and after a read.
  const form = useItemForm({ kind: 'bible', slide: editingSlide, empty: EMPTY, read: fieldsOf })
  const { passages, manualInput, versionId: formVersion, style } = form.fields
  const setManualInput = (manualInput: string) => form.change({ manualInput })
  const [isPicking, setPicking] = useState(false)
  const { selectedVersion, setSelectedVersion } = bible

  const editedVersion = editingSlide?.versionId
  // An edited item may come from a computer with other versions. A new one needs a version that is here.
  const isUsable = isEditing || bible.versions.some(({ id }) => id === formVersion)
  // Carries the form's version over to the Bible state, when the form opens and when its version
  // changes. A version that can't be used for a new item is passed on as an empty id.
  useEffect(() => {
    setSelectedVersion(isUsable ? formVersion : '')
  }, [isUsable, formVersion, setSelectedVersion])
  const chooseVersion = (versionId: string) => {
    // The Bible state learns of the choice in any case, the form only if there is something to
    // keep it with.
    bible.chooseVersion(versionId)
    // A choice alone is nothing that somebody would miss.
    if (isEditing || passages.length > 0) form.change({ versionId })
  }
  // Builds on the current fields, not on the passages of this render: reading takes time, and a
  // passage added or removed meanwhile would otherwise be undone.
  const addPassages = (added: readonly BiblePassage[]) =>
    form.change((current) => ({ passages: [...current.passages, ...added], versionId: selectedVersion }))
  /** A new item without passages has no version of its own, or its form would never be empty again. */
  const changePassages = (passages: readonly BiblePassage[]) =>
    form.change({ passages, ...(!isEditing && passages.length === 0 && { versionId: EMPTY.versionId }) })
  // Passages of earlier files have the name that stands with their item.
  const nameOf = (passage: BiblePassage) => passage.versionName || editingSlide?.versionName || versionName
  // The item may come from a computer with other versions: it keeps the name it has.
  const isForeign =
    selectedVersion === editedVersion && !bible.versions.some(({ id }) => id === editedVersion)
  // With an item of version cuv on a computer that has just CUVSO, the item's own name is shown.
  // Once CUVSO is chosen, its name from the Bible state takes over.
  const versionName = (isForeign && editingSlide?.versionName) || bible.selectedVersionName

  /** They keep it when another version is chosen for what is added next. */
  const keepVersion = (chosen: readonly BiblePassage[]) => {
    // Nothing needs marking for a new item, for an item without a version name, or while the name
    // is unchanged.
    if (!editingSlide?.versionName || versionName === editingSlide.versionName) return chosen
    const { versionId, versionName: name } = editingSlide
    // If an item of version A is switched to B, its unmarked passages are stamped with A's id and
    // name, while the item itself gets B. Passages that carry a name already are left as they are.
    return chosen.map((passage) =>
      passage.versionName ? passage : { ...passage, versionId, versionName: name },
    )
  }

  // Serves the draft, the saved edit and each added item alike. The callers in this component pass
  // at least one passage; an empty list would give an empty title.
  const makeItem = (chosen: readonly BiblePassage[]) => {
    const [first] = chosen
    // One passage lends its reference as the name. For 约翰福音 3:16-36 and 3:1-36 the name is built
    // from the first reference and the count 2.
    const name =
      chosen.length > 1
        ? t('bible.multiPassageTitle', { reference: first.reference, count: chosen.length })
        : (first?.reference ?? '')
    // Somebody may have given it another name, which holds while only words are corrected.
    const title = editingSlide && hasSameReferences(editingSlide.passages, chosen) ? editingSlide.title : name
    return { title, versionId: selectedVersion, versionName, passages: keepVersion(chosen) }
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: the title changes with the passages only
  useEffect(() => {
    // Returns without touching the shared draft: an edited item has its own way to be saved, and a
    // draft put aside must not replace what is shown now.
    if (isEditing || findDraft(form.key)?.isAside) return
    // Null takes the draft away when the last passage is removed.
    showCreationDraft(
      passages.length > 0 ? { type: 'bible', ...makeItem(passages), framesByProfile: {} } : null,
      style,
    )
  }, [isEditing, passages, selectedVersion, versionName])

  useEffect(() => {
    const openPicker = (event: KeyboardEvent) => {
      // Lower case is compared because Shift or Caps Lock yields B. A key that something else
      // claims, such as a focused text field, is left alone.
      if (event.key.toLowerCase() !== 'b' || !(event.ctrlKey || event.metaKey) || isKeyTaken(event)) return
      event.preventDefault()
      setPicking(true)
    }
    window.addEventListener('keydown', openPicker)
    // Without the removal, each form mounted for another item would leave a listener behind.
    return () => window.removeEventListener('keydown', openPicker)
  }, [])

  /** A reference that was to be added before the books were there to look it up. */
  const [isAsked, setAsked] = useState(false)
  // Runs in a fixed order: empty the field, recognise the references, fetch their verses, then add
  // what was found and put back the rest.
  const addTyped = async () => {
    if (!manualInput.trim()) return
    // The text stays in the field meanwhile. The effect below calls again once the books are
    // loaded.
    if (bible.booksLoading) return setAsked(true)
    // Free for the next reference while these are read; and a second Enter doesn't add them twice.
    setManualInput('')
    // Taken before the first wait and asked after the verses are read, so that passages don't land
    // in a form that no longer expects them.
    const isAwaited = expectAtForm(form.key)
    // Text typed in the meantime wins over what would be put back. An empty string is not
    // undefined, so passing one doesn't bring back the whole input.
    const putBack = (text = manualInput) =>
      form.change((current) => ({ manualInput: current.manualInput || text }))
    const own = { id: selectedVersion, name: versionName }
    // A failure becomes an empty list, and every() is true for an empty list, so it takes the same
    // path as text without any reference.
    const written = await readWritten(manualInput, { ...bible, own }).catch(() => [])
    if (written.every(({ references }) => references.length === 0)) {
      putBack()
      // Nothing is wrong with the format when the version isn't here.
      return message.warning(t(bible.books.length > 0 ? 'bible.parseError' : 'bible.fetchFailed'))
    }
    // If one read fails, the whole result is null: nothing is added in part, and the full text
    // returns to the field.
    const read = await Promise.all(
      written.map(async ({ version, references }) => ({
        version: version.name,
        ...(await readPassages(references, version)),
      })),
    ).catch(() => null)
    if (!isAwaited()) return
    const found = read?.flatMap(({ passages }) => passages) ?? []
    // Covers a failed read as well as references without verses; the text is back before the
    // warning appears.
    if (found.length === 0) putBack()
    if (!read) return message.warning(t('bible.fetchFailed'))
    if (found.length > 0) {
      // What nobody could read is there to be mended.
      putBack(written.flatMap(({ unread }) => unread).join('; '))
      // For 约 3；腊 8:28 the field gets 腊 8:28 back and John 3 is added.
      addPassages(found)
      message.success(t('bible.addSuccess', { count: found.length }))
    }
    // Reported apart from the success: a known book may lack the chapter in one version while
    // other passages were found.
    for (const { version, missing } of read) {
      if (missing.length > 0)
        message.warning(t('bible.notInVersion', { version, reference: listNames(missing) }))
    }
  }

  // Has no dependency list on purpose of using the latest render: addTyped then sees the current
  // text and version. The first line ends it quickly in other renders.
  useEffect(() => {
    if (!isAsked || bible.booksLoading) return
    // Reset before the call, or the renders that follow would start the reading again.
    setAsked(false)
    void addTyped()
  })

  // Null as long as there are no passages, so an edit has no content to offer.
  const finishEdit = useEditContent(editingSlide, passages.length > 0 ? makeItem(passages) : null)

  const finish = () => {
    if (isEditing) return finishEdit()
    const { addSlide } = useProgramStore.getState()
    // Splitting happens here and not in the draft, which shows all passages as one item until they
    // are added.
    const items = splitPassages(passages)
    for (const item of items) {
      addSlide({ type: 'bible', ...makeItem(item), framesByProfile: {}, ...(style && { style }) })
    }
    if (items.length > 1) message.info(t('bible.autoSplit', { count: items.length }))
    // Clears the typed text along with the passages, which is why that text is set again right
    // after.
    form.clear()
    // What nobody could read, or hasn't been read yet, still waits there.
    if (manualInput.trim()) setManualInput(manualInput)
  }

  return (
    <>
      <EditorCard
        title={t(isEditing ? 'bible.editTitle' : 'bible.createTitle')}
        isEditing={isEditing}
        form={form}
        onFinish={finish}
        canFinish={passages.length > 0}
        saveText="saveChanges"
      >
        <VersionChoice bible={bible} shownName={versionName} onChoose={chooseVersion} />
        <VersionNotice bible={bible} />
        <Tooltip title={t('bible.shortcutHint', { modKey })}>
          <Button
            block
            className={styles.picker}
            icon={<BookOutlined aria-hidden />}
            onClick={() => setPicking(true)}
          >
            {t('bible.openSelector')}
          </Button>
        </Tooltip>
        <ReferenceInput value={manualInput} onChange={setManualInput} onAdd={addTyped} />
        {passages.length > 0 && <PassageList passages={passages} nameOf={nameOf} onChange={changePassages} />}
      </EditorCard>
      <Later
        part="BibleSelector"
        open={isPicking}
        onClose={() => setPicking(false)}
        onSelect={addPassages}
        defaultVersion={selectedVersion}
      />
    </>
  )
}

interface VersionChoiceProps {
  readonly bible: Bible
  /**
   * Handed in rather than looked up in the versions, because an edited item's version may not be
   * among them.
   */
  readonly shownName: string
  onChoose(versionId: string): void
}

/**
 * The selected value carries its own label, so a version missing from the options is still shown
 * by name instead of by id. For the same reason onChange receives an object, of which only the id
 * is passed on. Without a selection, undefined lets the placeholder appear.
 */
function VersionChoice({ bible, shownName, onChoose }: VersionChoiceProps) {
  const { t } = useTranslation('editor')
  const list = usePopup()
  const { versions, selectedVersion, downloadingVersion } = bible
  return (
    <Field label={t('bible.version')}>
      {(id) => (
        <Select
          id={id}
          placeholder={t('bible.selectVersion')}
          {...list}
          loading={downloadingVersion !== null}
          value={selectedVersion ? { value: selectedVersion, label: shownName } : undefined}
          labelInValue
          onChange={({ value }) => onChoose(value)}
          options={versions.map(({ id: value, name, downloaded }) => ({
            value,
            label: downloaded ? (
              name
            ) : (
              <>
                {name} <DownloadOutlined />
              </>
            ),
          }))}
        />
      )}
    </Field>
  )
}

interface ReferenceInputProps {
  readonly value: string
  onChange(text: string): void
  onAdd(): void
}

/**
 * Keeps no text of its own: typing, pasting and emptying after a read all go through value and
 * onChange.
 */
function ReferenceInput({ value, onChange, onAdd }: ReferenceInputProps) {
  const { t } = useTranslation('editor')
  // Ties the label and the hint on formats to the input, and stays unique if the form is on the
  // page twice.
  const id = useId()
  return (
    <>
      <Divider className={styles.section}>{t('bible.orManualInput')}</Divider>
      <label htmlFor={id} className={styles.hint}>
        {t('bible.manualInputHint')}
      </label>
      <div className={styles.reference}>
        <Space.Compact block>
          <Input
            id={id}
            aria-describedby={`${id}-formats`}
            placeholder={t('bible.manualInputPlaceholder')}
            value={value}
            onChange={(event) => onChange(event.target.value)}
            onPaste={(event) => {
              // Runs of line breaks count as one, and those at the ends are trimmed away: two
              // references with a blank line between them give two lines.
              const lines = event.clipboardData
                .getData('text')
                .trim()
                .split(/[\r\n]+/)
              // A single line is left to the browser's own paste.
              if (lines.length === 1) return
              // A field of one line would join the references without anything between them.
              event.preventDefault()
              // The pasted lines replace the selection as an ordinary paste would. With the cursor
              // at the end of "约 3; ", the lines 太 5 and 诗 1 give "约 3; 太 5; 诗 1".
              const { selectionStart, selectionEnd } = event.currentTarget
              const [before, after] = [value.slice(0, selectionStart ?? 0), value.slice(selectionEnd ?? 0)]
              onChange(before + lines.join('; ') + after)
            }}
            onPressEnter={(event) => {
              // In a form Enter would add what has been gathered so far.
              event.preventDefault()
              onAdd()
            }}
          />
          <Button onClick={onAdd}>{t('bible.parseAndAdd')}</Button>
        </Space.Compact>
      </div>
      <p id={`${id}-formats`} className={`${styles.hint} ${styles.formats}`}>
        {t('bible.formatHint')}
      </p>
    </>
  )
}

interface PassageListProps {
  readonly passages: readonly BiblePassage[]
  /** names the version of its words */
  nameOf(passage: BiblePassage): string
  /**
   * Receives the whole new list, not the single change.
   */
  onChange(passages: readonly BiblePassage[]): void
}

/**
 * Corrected words go into editedContent beside the verses, which stay untouched, so the reference
 * and the verse count hold. Changes are made on copies, since the list belongs to the form.
 * Sections are keyed by position because the same reference may occur twice.
 */
function PassageList({ passages, nameOf, onChange }: PassageListProps) {
  const { t } = useTranslation(['editor', 'common'])
  const sum = (count: (passage: BiblePassage) => number) =>
    passages.reduce((total, passage) => total + count(passage), 0)
  return (
    <>
      <Divider className={styles.section}>
        {t('bible.selectedPassages', {
          passages: passages.length,
          verses: sum((passage) => verseNumbers(passage.verses).length),
          chars: sum((passage) => getPassageText(passage).length),
        })}
      </Divider>
      {passages.map((passage, index) => (
        <section key={index} className={styles.passage} aria-label={passage.reference}>
          <header>
            <h3>
              {passage.reference} <small>({nameOf(passage)})</small>
            </h3>
            <Button
              type="text"
              size="small"
              danger
              icon={<DeleteOutlined aria-hidden />}
              aria-label={t('common:delete')}
              onClick={() => onChange(passages.toSpliced(index, 1))}
            />
          </header>
          <Input.TextArea
            aria-label={passage.reference}
            autoSize={{ minRows: 2, maxRows: 8 }}
            value={getPassageText(passage)}
            onChange={(event) =>
              onChange(passages.with(index, { ...passage, editedContent: event.target.value }))
            }
          />
        </section>
      ))}
    </>
  )
}
