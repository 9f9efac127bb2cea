/*
 * Imports a slide deck or a PDF file as pictures of its pages and makes a program item of them.
 * One form serves both kinds; the kind picks the import functions, the texts and the item's type.
 * A finished import fills the form's fields, from which an item is derived once there are pages
 * and a title. That item feeds the draft and is then added as new or saved into the edited one.
 * While an import runs there is no item, so nothing half replaced can be added.
 */
import { FileAddOutlined } from '@ant-design/icons'
import { App, Button, Input } from 'antd'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { DocumentImportProgress } from '../../../bridge/records/import'
import type { CloudResourceRef, DocumentSlide, SlidePage } from '../../../bridge/records/program'
import type { PartialSlideStyle } from '../../../bridge/records/style'
import { unlessEmpty } from '../../program/plain-data'
import { noteDigest } from '../../program/same-pictures'
import { useProgramStore } from '../../program/store'
import { PreferenceKeys } from '../../settings/store/boolean-preferences'
import { titleFromPath } from '../../system/file-name'
import { mediaAPI } from '../../system/media'
import { Field } from '../../ui/Field'
import { DismissibleNotice } from './DismissibleNotice'
import styles from './DocumentEditor.module.css'
import {
  type DocumentKind,
  describeTimings,
  FinishedImport,
  type ImportSummary,
  RunningImport,
} from './DocumentImport'
import { DocumentPages } from './DocumentPages'
import { DropArea } from './DropArea'
import { useEditContent, useFileItemDraft, useItemForm } from './drafts'
import { EditorCard } from './EditorCard'
import { OfficeSuiteNeeded, useOfficeSuite } from './office-suite'
import { type FileSource, useFileImport } from './use-file-import'

interface DocumentEditorProps {
  readonly editingSlide: DocumentSlide | null
}

/** Turns a slide deck into an item of one picture a slide. */
export function PPTEditor({ editingSlide }: DocumentEditorProps) {
  const { t } = useTranslation('editor')
  const { suite, lookAgain } = useOfficeSuite()
  // The form is mounted only once an office suite is found. Until then the card holds a notice
  // with a way to look again, and no import can be started.
  if (suite === 'found')
    return <DocumentForm key={editingSlide?.id ?? 'new'} kind="ppt" editingSlide={editingSlide} />
  return (
    <EditorCard
      title={t(editingSlide ? 'ppt.editTitle' : 'ppt.createTitle')}
      isEditing={editingSlide !== null}
    >
      <OfficeSuiteNeeded suite={suite} onLookAgain={lookAgain} />
    </EditorCard>
  )
}

/** Turns a PDF file into an item of one picture a page. */
export function PDFEditor({ editingSlide }: DocumentEditorProps) {
  // PDF files need no office suite, so the form is there at once. The key gives another item a
  // fresh form.
  return <DocumentForm key={editingSlide?.id ?? 'new'} kind="pdf" editingSlide={editingSlide} />
}

/**
 * An import reports progress while it runs and results in the list of pages.
 */
type DocumentSource = FileSource<DocumentImportProgress, readonly SlidePage[]>

/**
 * The endings ignore case and are anchored at the end: talk.PPTX matches for ppt, talk.pdf.zip
 * doesn't for pdf.
 */
const sources: Readonly<Record<DocumentKind, DocumentSource>> = {
  ppt: {
    selectFile: mediaAPI.selectPPTFile,
    importFile: mediaAPI.importPPT,
    onProgress: mediaAPI.onPptImportProgress,
    fileEnding: /\.(pptx?|odp)$/i,
  },
  pdf: {
    selectFile: mediaAPI.selectPDFFile,
    importFile: mediaAPI.importPDF,
    onProgress: mediaAPI.onPdfImportProgress,
    fileEnding: /\.pdf$/i,
  },
}

/** What can't be read is another picture than before. */
async function comparePictures(pages: readonly SlidePage[]): Promise<void> {
  // The digests come back in the order of the paths, so an index leads from a digest to its
  // picture.
  const paths = pages.map(({ imageUrl }) => imageUrl)
  try {
    for (const [index, digest] of (await files.getDigests(paths)).entries()) {
      // A picture without a digest is skipped and stays unknown to the comparison.
      if (digest) noteDigest(paths[index], digest)
    }
  } catch (error) {
    // Failing here costs the comparison, not the import: the pages are still returned to the form.
    console.warn('[import] pages not compared:', error)
  }
}

interface DocumentFields {
  readonly title: string
  readonly filePath: string
  /**
   * Belongs to the file at filePath, so it has to change together with it.
   */
  readonly fileCloudRef?: CloudResourceRef
  readonly pages: readonly SlidePage[]
  readonly style?: PartialSlideStyle
}

const EMPTY: DocumentFields = { title: '', filePath: '', pages: [] }

const fieldsOf = ({ title, filePath, fileCloudRef, pages, style }: DocumentSlide): DocumentFields => ({
  title,
  filePath,
  fileCloudRef,
  pages,
  style,
})

function DocumentForm({ kind, editingSlide }: DocumentEditorProps & { readonly kind: DocumentKind }) {
  const { t } = useTranslation(['editor', 'common'])
  const { message } = App.useApp()
  const isEditing = editingSlide !== null
  const form = useItemForm({ kind, slide: editingSlide, empty: EMPTY, read: fieldsOf })
  const { fields, change } = form
  // Kept outside the form's fields: leafing through the pages is no change to the item.
  const [previewIndex, setPreviewIndex] = useState(0)
  const [summary, setSummary] = useState<ImportSummary | null>(null)

  // Wraps the import of the chosen kind, so that choosing a file and dropping one both go through
  // the comparison.
  const source = {
    ...sources[kind],
    importFile: async (path: string) => {
      const pages = await sources[kind].importFile(path)
      // Old and new pages are digested together, before the new ones reach the form. A new item
      // has nothing to be compared with.
      if (editingSlide) await comparePictures([...editingSlide.pages, ...pages])
      return pages
    },
  }
  // Shared by the button and the drop area; both end in onDone or onFailed.
  const { run, failure, choose, takeDropped } = useFileImport(form.key, source, {
    failureText: t(`${kind}.importFailed`),
    onDone: ({ filePath, result: pages, progress, durationMs }) => {
      // The new file has no copy in the cloud yet.
      change({
        title: titleFromPath(filePath, source.fileEnding),
        filePath,
        fileCloudRef: undefined,
        pages,
      })
      // The new document may have fewer pages than the one previewed before.
      setPreviewIndex(0)
      console.info('[import]', kind, progress?.rendererUsed, describeTimings(progress?.timings))
      setSummary({ progress, durationMs })
      message.success(t(`${kind}.importSuccess`, { count: pages.length }))
    },
    // Otherwise the summary of an earlier import would stand beside the failure.
    onFailed: () => setSummary(null),
  })

  const { pages, filePath, fileCloudRef, style } = fields
  // The item gets the trimmed title, the input keeps the raw one, or a space between two words
  // couldn't be typed. A title of blanks gives no item, and finishing is then disabled.
  const title = fields.title.trim()
  const isImporting = run !== null
  // False during an import even if older pages exist, which hides the title and preview and leaves
  // the item null.
  const hasPages = pages.length > 0 && !isImporting
  // Stays the same object until one of its parts changes, so a render for import progress alone
  // doesn't produce a new draft.
  const item = useMemo(
    () =>
      hasPages && title ? ({ type: kind, title, filePath, pages, currentPage: previewIndex } as const) : null,
    [hasPages, title, kind, filePath, pages, previewIndex],
  )
  useFileItemDraft(item, form)
  // An edit is saved field by field, without the previewed page; the cloud reference goes along,
  // and is undefined after a new import.
  const finishEdit = useEditContent(
    editingSlide,
    item && { title, filePath, fileCloudRef, pages, style: unlessEmpty(style) },
  )

  const finish = () => {
    if (!item) return
    if (isEditing) return finishEdit()
    // The draft follows the preview, but the added item starts at its first page: leafing to page
    // 5 beforehand makes no difference.
    useProgramStore.getState().addSlide({ ...item, currentPage: 0 })
    message.success(t('common:addedToProgram'))
    form.clear()
    // The preview isn't part of the form, so clearing the form doesn't reset it.
    setPreviewIndex(0)
  }

  return (
    <DropArea isBusy={isImporting} onDrop={takeDropped}>
      <EditorCard
        title={t(isEditing ? `${kind}.editTitle` : `${kind}.createTitle`)}
        isEditing={isEditing}
        form={form}
        onFinish={finish}
        canFinish={hasPages ? item !== null : undefined}
      >
        <LimitsNotice kind={kind} />
        <div className={styles.choose}>
          <Button
            block
            type={hasPages ? 'default' : 'primary'}
            icon={<FileAddOutlined aria-hidden />}
            loading={isImporting}
            onClick={choose}
          >
            {t(isImporting ? `${kind}.converting` : `${kind}.selectFile`)}
          </Button>
          {failure && <p className={styles.failure}>{failure}</p>}
        </div>
        {run && <RunningImport kind={kind} startedAt={run.startedAt} progress={run.progress} />}
        {summary && !isImporting && <FinishedImport kind={kind} summary={summary} />}
        {hasPages && (
          <>
            <Field label={t(`${kind}.titleLabel`)}>
              {(id) => (
                <Input
                  id={id}
                  placeholder={t(`${kind}.titlePlaceholder`)}
                  value={fields.title}
                  onChange={(event) => change({ title: event.target.value })}
                />
              )}
            </Field>
            <DocumentPages
              label={t(`${kind}.pagePreview`)}
              pages={pages}
              activeIndex={previewIndex}
              onSelect={setPreviewIndex}
            />
          </>
        )}
      </EditorCard>
    </DropArea>
  )
}

/** What pictures of pages can't do. */
function LimitsNotice({ kind }: { readonly kind: DocumentKind }) {
  const { t } = useTranslation('editor')
  // The lines also serve as list keys, so two lines of one notice must not read the same.
  const [title, lines] =
    kind === 'ppt'
      ? [
          t('ppt.supportLimitNoticeTitle'),
          [
            t('ppt.supportLimitLine1'),
            t('ppt.supportLimitLine2'),
            t('ppt.supportLimitLine3'),
            t('ppt.supportLimitLine4'),
          ],
        ]
      : [t('pdf.supportNoticeTitle'), [t('pdf.supportNoticeLine1'), t('pdf.supportNoticeLine2')]]
  // The preference is chosen by kind, so closing the notice for slide decks leaves the one for PDF
  // files in place.
  return (
    <DismissibleNotice preference={PreferenceKeys[`${kind}SupportLimitNoticeDismissed`]} title={title}>
      <ul>
        {lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </DismissibleNotice>
  )
}
