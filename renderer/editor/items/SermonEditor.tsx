/*
 * Shows a sermon's text, figures and outline, and takes the text in from a separate writing window
 * or from a file. A loaded file goes straight into the edited item or becomes a new one, after
 * which the operator is told about parts left out of the pages and about missing pictures. The two
 * ways exclude each other: while the window is open for the sermon of this card, loading is
 * disabled. Whether it is open is kept outside the card, which is remounted whenever another item
 * is edited.
 */
import { EditOutlined, FileAddOutlined } from '@ant-design/icons'
import { App, Button, Tabs, Tag } from 'antd'
import { useEffect, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SermonSlide } from '../../../bridge/records/program'
import { describe, say } from '../../../bridge/say'
import { type ManuscriptStats, parseManuscript } from '../../manuscript/parse-manuscript'
import { isSlideOf } from '../../program/items'
import { parseFrontMatter } from '../../program/sermon-text/manuscript'
import { readSermon } from '../../program/sermon-text/preparation'
import { useProgramStore } from '../../program/store'
import { putIntoWords } from '../../texts/from-main'
import { EmptyNotice } from '../../ui/EmptyNotice'
import { FAILURE_SECONDS } from '../../ui/failure-seconds'
import { tellMissingPictures } from '../sermons/missing-pictures'
import { hasNameOfLast } from '../sermons/put-sermon'
import { openSermonWindow } from '../sermons/sermon-saves'
import { useSermonWindow } from '../sermons/sermon-window'
import { EditorCard } from './EditorCard'
import { openManuscript, withOpening } from './manuscript-file'
import styles from './SermonEditor.module.css'
import { SermonOutline } from './SermonOutline'

interface SermonEditorProps {
  readonly editingSlide: SermonSlide | null
}

/** Takes a preacher's manuscript in and finds its way around in it. */
export function SermonEditor({ editingSlide }: SermonEditorProps) {
  // An empty item stays in the same card when its sermon comes: the card knows that this can't be cancelled any more.
  return <SermonCard key={editingSlide?.id ?? 'new'} editingSlide={editingSlide} />
}

function SermonCard({ editingSlide }: SermonEditorProps) {
  const { t } = useTranslation('editor')
  const [tab, setTab] = useState('writing')
  // Turns true when a file has gone into the edited item and never back; the next item gets a new
  // card and starts with false.
  const [isSaved, setSaved] = useState(false)
  const currentSlide = useProgramStore((state) => state.program[state.currentIndex])
  // Only the outline falls back to the sermon at the current place in the program. The writing tab
  // works with the edited item alone.
  const sermon = editingSlide ?? (currentSlide?.type === 'sermon' ? currentSlide : null)
  const manuscript = sermon?.manuscript ?? ''
  // Parsed again only when the text changes, not when the tab or the current page does.
  const { outline, stats } = useMemo(() => parseManuscript(manuscript), [manuscript])
  const isEditing = editingSlide !== null
  const writer = useWriter(editingSlide)

  // An edited item without text passes undefined instead of false for canFinish. The card then has
  // no button for finishing, and the edit can just be cancelled.
  return (
    <EditorCard
      title={t(isEditing ? 'sermon.editManuscript' : 'sermon.defaultTitle')}
      isEditing={isEditing}
      onFinish={useProgramStore.getState().stopEditing}
      canFinish={editingSlide?.manuscript ? true : undefined}
      canCancel={!isSaved}
    >
      <Tabs
        className={styles.tabs}
        size="small"
        activeKey={tab}
        onChange={setTab}
        items={[
          {
            key: 'writing',
            label: t('sermon.writingTab'),
            children: (
              <>
                <WriteButton hasText={Boolean(editingSlide?.manuscript)} {...writer} />
                <LoadButton
                  editingSlide={editingSlide}
                  isDisabled={writer.isOpen}
                  onSaved={() => setSaved(true)}
                />
                {editingSlide?.manuscript ? (
                  <Summary sermon={editingSlide} stats={stats} />
                ) : (
                  <EmptyNotice text={t('sermon.emptyHint')} />
                )}
              </>
            ),
          },
          {
            key: 'outline',
            label: t('sermon.outlineTab'),
            children:
              sermon && outline.length > 0 ? (
                <SermonOutline sermon={sermon} outline={outline} />
              ) : (
                <EmptyNotice text={t(manuscript ? 'sermon.noOutline' : 'sermon.noContent')} />
              ),
          },
        ]}
      />
    </EditorCard>
  )
}

/**
 * A failure is caught and logged here, so callers needn't await this, and the card stays usable
 * for loading a file.
 */
const openWriter = (slide: SermonSlide | null) =>
  openSermonWindow(slide).catch((error) => console.error('The sermon window did not open:', error))

/** The window for writing. It comes up with the item as soon as that is edited. */
function useWriter(editingSlide: SermonSlide | null) {
  // Asks about this card's sermon, not about the window as such. If it is open for item a, the
  // card of item b counts it as closed; a card without an item counts it as open when it was
  // opened for a new sermon.
  const isOpen = useSermonWindow(
    ({ isOpen, slideId, isNew }) => isOpen && (editingSlide ? slideId === editingSlide.id : isNew),
  )
  const open = () => openWriter(editingSlide)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the card belongs to this one item
  useEffect(() => {
    // Runs once per card, and the key gives another item its own card. With open as a dependency
    // it would run after each render, since that function is made anew every time. A new sermon
    // waits for the button.
    if (editingSlide) open()
  }, [])
  return { isOpen, onOpen: open }
}

interface WriteButtonProps {
  readonly hasText: boolean
  readonly isOpen: boolean
  onOpen(): void
}

function WriteButton({ hasText, isOpen, onOpen }: WriteButtonProps) {
  const { t } = useTranslation('editor')
  const text = hasText ? 'sermon.editManuscript' : 'sermon.writeManuscript'
  return (
    <Button
      block
      type="primary"
      size="large"
      className={styles.write}
      icon={<EditOutlined aria-hidden />}
      disabled={isOpen}
      onClick={onOpen}
    >
      {t(isOpen ? 'sermon.writerWindowOpen' : text)}
    </Button>
  )
}

interface LoadButtonProps extends SermonEditorProps {
  /** The window for writing has the text now. */
  readonly isDisabled: boolean
  /** The edited item has its new text already. */
  onSaved(): void
}

function LoadButton({ editingSlide, isDisabled, onSaved }: LoadButtonProps) {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  const [isLoading, setLoading] = useState(false)

  // Takes an id and not the item, because the message stays for a while and the item may have
  // changed by the time its button is pressed.
  const tellLeftOut = (id: string, lacksOpening: boolean) => {
    // One key per item: loading again replaces the message about that item instead of adding a
    // second one.
    const key = `notes-${id}`
    const show = async () => {
      message.destroy(key)
      const slide = useProgramStore.getState().program.find((item) => item.id === id)
      // The item may have been removed while the message was up.
      if (!isSlideOf(slide, 'sermon')) return
      // There the window for writing has its text by now, if it is open.
      if (lacksOpening && !useSermonWindow.getState().isOpen) {
        // Brings the left-out opening into the pages. In the case of one page with two headed
        // parts above the marker, the item then has five pages.
        useProgramStore.getState().updateSlide(id, await withOpening(slide))
      } else openWriter(slide)
    }
    message.open({
      key,
      type: 'info',
      duration: FAILURE_SECONDS,
      content: (
        <>
          {t(lacksOpening ? 'sermon.openingLeftOut' : 'sermon.notesLeftOut')}{' '}
          <Button type="link" size="small" onClick={show}>
            {t(lacksOpening ? 'sermon.showOpening' : 'sermon.showNotes')}
          </Button>
        </>
      ),
    })
  }

  const load = async () => {
    setLoading(true)
    try {
      const opened = await openManuscript()
      // Nothing was chosen. The finally below still runs and releases the button.
      if (!opened) return
      const { sermon, lacksOpening } = opened
      // Looks for pages whose picture still has a web address. Pages without a picture count as an
      // empty path, which doesn't match.
      if (sermon.projectionSlides.some(({ imagePath = '' }) => /^https?:/i.test(imagePath))) {
        message.info(t('sermon.picturesWait'), FAILURE_SECONDS)
      }
      const { addSlide, updateSlide } = useProgramStore.getState()
      // Comes out falsy without an edited item, or when its name belongs to the sermon being
      // replaced, so the next line falls through to the default.
      const ownName = editingSlide && !hasNameOfLast(editingSlide, sermon) && editingSlide.title
      // The file's own title comes first, then the item's name, then the default. For a file
      // without a title, an item called “Sermon a” keeps its name, but one named after its old
      // manuscript becomes “Sermon”.
      const title = sermon.title || ownName || t('sermon.defaultTitle')
      if (editingSlide) {
        // The spread has to come first, or the title from the file, which may be empty, would
        // overwrite the chosen one.
        updateSlide(editingSlide.id, {
          ...sermon,
          title,
          placeholder: false,
          // The points revealed so far were those of other pages.
          _revealedCountByProjection: undefined,
          _revealedCount: undefined,
        })
        // The store has the new text from here on, so the card must stop offering to cancel.
        onSaved()
        message.success(t('sermon.updated'))
      } else {
        addSlide({ type: 'sermon', ...sermon, title })
        message.success(t('sermon.addedToProgram'))
      }
      const { body } = parseFrontMatter(sermon.manuscript)
      // A body that comes back unchanged had nothing left out, so any difference means there are
      // notes or an opening to tell about.
      if (readSermon(body) !== body) {
        // A new item has no id in this card. It is found as the last of the program, which relies
        // on addSlide putting it at the end and on nothing being awaited in between.
        tellLeftOut(editingSlide?.id ?? useProgramStore.getState().program.at(-1)!.id, lacksOpening)
      }
      tellMissingPictures(sermon.projectionSlides)
    } catch (error) {
      // Also catches what goes wrong after the file was opened, such as an error while the item is
      // updated.
      console.error('Failed to load sermon markdown:', error)
      message.error(putIntoWords(say('open-failed', { reason: describe(error) })), FAILURE_SECONDS)
    } finally {
      setLoading(false)
    }
  }
  return (
    <Button
      block
      size="large"
      className={styles.load}
      icon={<FileAddOutlined aria-hidden />}
      loading={isLoading}
      disabled={isDisabled}
      onClick={load}
    >
      {t('sermon.loadManuscript')}
    </Button>
  )
}

/**
 * Shows the sermon without front matter and notes. The item's manuscript still holds both, so its
 * text can be longer than what stands here.
 */
function Summary({ sermon, stats }: { readonly sermon: SermonSlide; readonly stats: ManuscriptStats }) {
  const { t } = useTranslation('editor')
  const { title, manuscript, manuscriptMeta, manuscriptFilePath: path } = sermon
  return (
    <section className={styles.summary} aria-label={title}>
      <h3>{title}</h3>
      {manuscriptMeta?.author && <p className={styles.author}>{manuscriptMeta.author}</p>}
      <div className={styles.figures}>
        <Tag>{`${stats.wordCount} ${t('sermon.wordCount')}`}</Tag>
        <Tag>{`~${stats.estimatedMinutes} ${t('sermon.minutes')}`}</Tag>
        <Tag>{`${stats.projectionCount} ${t('sermon.projectionCount')}`}</Tag>
      </div>
      {path && (
        <p className={styles.path} title={path}>
          {path}
        </p>
      )}
      <p className={styles.text}>{readSermon(parseFrontMatter(manuscript).body).trim()}</p>
    </section>
  )
}
