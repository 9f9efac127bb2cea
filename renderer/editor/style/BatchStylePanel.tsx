/*
 * Edits the text style of all selected slides together: their texts are reduced to one by
 * `commonTextStyle`, and changes go straight to the store's `batchUpdateTextStyle`. With no slide
 * selected, only a message is shown.
 */
import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import { useProgramStore } from '../../program/store'
import { commonTextStyle } from './common-text-style'
import { MessageBar } from './MessageBar'
import { TextFields } from './TextFields'
import styles from './tabs.module.css'

/** Gives the text of several items the same look, in what is changed here and nothing else. */
export function BatchStylePanel() {
  const { t } = useTranslation('editor')
  const batchUpdateTextStyle = useProgramStore((state) => state.batchUpdateTextStyle)
  const texts = useProgramStore(
    useShallow(({ program, selectedSlideIds }) =>
      program.filter((slide) => selectedSlideIds.has(slide.id)).map((slide) => slide.style?.text),
    ),
  )
  // Counts the selected ids that are found in the programme. A slide without a text style still
  // counts, as an undefined entry.
  const count = texts.length

  if (count === 0) return <MessageBar tone="info" text={t('stylePanel.batchNoSelection')} />
  return (
    <>
      <MessageBar tone="info" text={t('stylePanel.batchEditTitle', { count })} />
      <div className={`${styles.page} ${styles.alone}`}>
        <div className={styles.fields}>
          <TextFields text={commonTextStyle(texts)} onChange={batchUpdateTextStyle} />
        </div>
      </div>
    </>
  )
}
