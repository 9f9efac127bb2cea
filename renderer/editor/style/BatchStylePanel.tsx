import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import type { TextStyle } from '../../../bridge/records/style'
import { sameJson } from '../../shared/program/plain-data'
import { useProgramStore } from '../../shared/program/store'
import { DEFAULT_TEXT_STYLE } from '../../shared/program/style'
import { MessageBar } from './MessageBar'
import { TextFields } from './TextFields'
import styles from './tabs.module.css'

/** What all the styles agree on; a field in which they differ, or which none of them sets, is absent. */
export function commonTextStyle(texts: readonly (Partial<TextStyle> | undefined)[]): Partial<TextStyle> {
  const [first, ...others] = texts
  const agreed = (Object.keys(DEFAULT_TEXT_STYLE) as (keyof TextStyle)[]).filter((key) =>
    others.every((text) => sameJson(text?.[key], first?.[key])),
  )
  return Object.fromEntries(agreed.map((key) => [key, first?.[key]]))
}

/** Gives the text of several items the same look, in what is changed here and nothing else. */
export function BatchStylePanel() {
  const { t } = useTranslation('editor')
  const count = useProgramStore((state) => state.selectedSlideIds.size)
  const batchUpdateTextStyle = useProgramStore((state) => state.batchUpdateTextStyle)
  const texts = useProgramStore(
    useShallow(({ program, selectedSlideIds }) =>
      program.filter((slide) => selectedSlideIds.has(slide.id)).map((slide) => slide.style?.text),
    ),
  )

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
