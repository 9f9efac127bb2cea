/*
 * Draws a manuscript line by line, choosing the element for each line by the signs it begins with.
 * No line looks at its neighbours, so each item of a list is a paragraph of its own.
 */
import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import styles from './Manuscript.module.css'
import { Nothing } from './Nothing'
import { useReadingPlace } from './use-reading-place'

interface ManuscriptProps {
  readonly slideId?: string
  readonly text?: string
}

/** The words of the sermon, with its headings, quotations and lists set apart. */
export function Manuscript({ slideId = '', text }: ManuscriptProps) {
  const { t } = useTranslation('sync')
  return text ? <Words slideId={slideId} text={text} /> : <Nothing>{t('noManuscript')}</Nothing>
}

/**
 * Apart from Manuscript so that the reading place is followed only while there is an article to
 * measure.
 */
function Words({ slideId, text }: Required<ManuscriptProps>) {
  const articleRef = useRef<HTMLElement>(null)
  useReadingPlace(articleRef, slideId, text)
  return (
    <article ref={articleRef} className={styles.manuscript}>
      {text.split('\n').map((line, index) => (
        <ManuscriptLine key={index} line={line} />
      ))}
    </article>
  )
}

function ManuscriptLine({ line }: { readonly line: string }) {
  // A lone > counts as an empty line, so this has to come before the other checks.
  if (!line.replace(/^>/, '').trim()) return <div className={styles.spacer} />
  // Two signs give an h2. Five don't match, and the line stays a paragraph.
  const heading = /^(#{1,4})\s+(.+)$/s.exec(line)
  if (heading) {
    const Heading = (['h1', 'h2', 'h3', 'h4'] as const)[heading[1].length - 1]
    return <Heading>{heading[2]}</Heading>
  }
  if (line === '---') return <hr />
  if (line.startsWith('> ')) return <blockquote>{line.slice(2)}</blockquote>
  if (/^[-*]\s/.test(line)) return <p className={styles.bullet}>{line.slice(2)}</p>
  // Words that begin like one of these have a backslash before them.
  return <p>{line.replace(/^\\/, '')}</p>
}
