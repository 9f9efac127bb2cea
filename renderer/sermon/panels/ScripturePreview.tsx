/*
 * Finds the Bible references in a free line of text, reads their verses and shows them as short
 * excerpts that unfold. usePassages reads again whenever the text, the books or the version
 * change, and ScripturePreview draws no passage until the reading has ended. Removal isn't done
 * here: the reference goes up to the owner, whose new text starts the next reading.
 */
import { DeleteOutlined } from '@ant-design/icons'
import { Button } from 'antd'
import { useEffect, useState } from 'react'
import type { BibleBook, BiblePassage } from '../../../bridge/records'
import { toPassageVerse } from '../../scripture/build-passage'
import { readVerses } from '../../scripture/read-passages'
import type { ParsedReference } from '../../scripture/reference'
import { findReferences } from '../../scripture/written-references'
import styles from './ScripturePreview.module.css'
import { getPassagePlainText, getPreviewExcerpt, isPreviewExpandable } from './scripture-references'

const MAX_VISIBLE_PREVIEW_PASSAGES = 2

interface ScripturePreviewProps {
  readonly scripture: string
  readonly books: readonly BibleBook[]
  readonly version: string
  onRemove(reference: string): void
}

/** The words of the theme, so that the preacher has them in sight. */
export function ScripturePreview({ scripture, books, version, onRemove }: ScripturePreviewProps) {
  const { passages, isLoading } = usePassages(scripture, books, version)
  const [showsAll, setShowsAll] = useState(false)
  // Counted from all passages even while they are all shown, so the button stays there to fold
  // them again: five passages give 3, and the folded list offers +3.
  const hidden = Math.max(0, passages.length - MAX_VISIBLE_PREVIEW_PASSAGES)
  const visible = showsAll ? passages : passages.slice(0, MAX_VISIBLE_PREVIEW_PASSAGES)

  return (
    <section className={styles.preview} aria-label="经文预览">
      <header>
        经文预览
        {hidden > 0 && !isLoading && (
          <Button type="link" size="small" onClick={() => setShowsAll(!showsAll)}>
            {showsAll ? '收起' : `展开更多（+${hidden}）`}
          </Button>
        )}
      </header>
      {isLoading && <p>正在加载经文内容...</p>}
      {!isLoading && passages.length === 0 && <p>当前引用无法加载预览</p>}
      {!isLoading &&
        visible.map((passage) => (
          <Passage key={passage.reference} passage={passage} onRemove={() => onRemove(passage.reference)} />
        ))}
    </section>
  )
}

function Passage({ passage, onRemove }: { readonly passage: BiblePassage; onRemove(): void }) {
  // Kept for each passage by itself, and lost when the passages are read anew, since the list is
  // taken out while loading.
  const [isExpanded, setExpanded] = useState(false)
  return (
    <article aria-label={passage.reference}>
      <h3>
        {passage.reference}
        <Button type="text" size="small" icon={<DeleteOutlined aria-hidden />} onClick={onRemove}>
          删除
        </Button>
      </h3>
      <p>
        {isExpanded ? getPassagePlainText(passage.verses) : getPreviewExcerpt(passage)}
        {isPreviewExpandable(passage) && (
          <button type="button" onClick={() => setExpanded(!isExpanded)}>
            {isExpanded ? '收起全文' : '展开全文'}
          </button>
        )}
      </p>
    </article>
  )
}

/** All passages are read at once. An answer that comes after another question counts for nothing. */
function usePassages(scripture: string, books: readonly BibleBook[], version: string) {
  const [passages, setPassages] = useState<readonly BiblePassage[]>([])
  const [isLoading, setLoading] = useState(false)

  // Books are compared by identity, so an owner that builds a new array at each render makes each
  // of its renders read everything again.
  useEffect(() => {
    const references = version ? findReferences(scripture, books) : []
    if (references.length === 0) {
      setPassages([])
      setLoading(false)
      return
    }
    let isCurrent = true
    setLoading(true)
    // The passages keep the order of the text, whichever is read first. One failed reading rejects
    // them all and ends in the warning; references without verses just drop out.
    Promise.all(references.map((reference) => readPassage(reference, version)))
      .then(
        (read) => isCurrent && setPassages(read.filter(({ verses }) => verses.length > 0)),
        (error) => console.warn('[sermon] no preview:', error),
      )
      .finally(() => isCurrent && setLoading(false))
    // React runs this before the next effect and on removal, so a late answer can't end the
    // loading that belongs to a newer question either.
    return () => {
      isCurrent = false
    }
  }, [scripture, books, version])
  return { passages, isLoading }
}

/**
 * Spreading the parsed reference carries its reference text along, which serves as the key, the
 * heading and what onRemove gets.
 */
async function readPassage(reference: ParsedReference, version: string): Promise<BiblePassage> {
  const verses = await readVerses(reference, version)
  return { ...reference, verses: verses.map(toPassageVerse) }
}
