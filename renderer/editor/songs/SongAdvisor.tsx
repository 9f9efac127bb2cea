/*
 * Lets the operator enter a theme and shows the answer about the chosen songs as it grows. Theme,
 * text and running state all come in through the advice object, and the component itself holds
 * only a reference for scrolling. Without text and while idle it offers the start button, during a
 * run the text with a cursor, and afterwards the text with a button to ask again.
 */
import { ArrowLeftOutlined, BulbOutlined } from '@ant-design/icons'
import { Button, Input } from 'antd'
import { useLayoutEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import type { SongInfo } from '../../../bridge/records'
import styles from './SongAdvisor.module.css'
import type { SongAdvice } from './use-song-advice'

interface SongAdvisorProps {
  /**
   * Its owner keeps the theme and the answer, so they don't depend on this component staying
   * mounted.
   */
  readonly advice: SongAdvice
  /**
   * Used here only to list the titles under the theme; asking goes through advice.ask, which isn't
   * given them from here.
   */
  readonly songs: readonly SongInfo[]
  onBack(): void
}

/** Ranks the ticked songs for a theme, in the words of a language model. */
export function SongAdvisor({ advice, songs, onBack }: SongAdvisorProps) {
  const { t } = useTranslation('editor')
  const { theme, text, isRunning } = advice
  // Null while the start button stands in place of the answer, hence the optional call in the
  // effect.
  const answer = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end stays in sight while the text grows
  useLayoutEffect(() => {
    // Runs before the browser paints, so the new text doesn't flash up unscrolled. The full height
    // is more than can be scrolled, and the browser stops at the end.
    answer.current?.scrollTo({ top: answer.current.scrollHeight })
  }, [text, isRunning])

  return (
    <>
      <header className={styles.header}>
        <div className={styles.heading}>
          <Button type="link" icon={<ArrowLeftOutlined aria-hidden />} onClick={onBack}>
            {t('songSelector.backToPreview')}
          </Button>
          <h3>
            <BulbOutlined aria-hidden /> {t('songSelector.aiAdvisor')}
          </h3>
        </div>
        <Input.TextArea
          autoSize={{ minRows: 2, maxRows: 4 }}
          disabled={isRunning}
          aria-label={t('songSelector.aiThemePlaceholder')}
          placeholder={t('songSelector.aiThemePlaceholder')}
          value={theme}
          onChange={(event) => advice.setTheme(event.target.value)}
        />
        <p>
          {t('songSelector.candidateSongs')}：{songs.map(({ title }) => `《${title}》`).join('、')}
        </p>
      </header>
      {text || isRunning ? (
        <section ref={answer} className={styles.answer} aria-label={t('songSelector.aiAdvisor')}>
          {text}
          {isRunning ? (
            <span className={styles.cursor}>▊</span>
          ) : (
            <Button size="small" className={styles.retry} onClick={advice.ask}>
              {t('songSelector.retryRecommend')}
            </Button>
          )}
        </section>
      ) : (
        <div className={styles.start}>
          <Button block type="primary" onClick={advice.ask}>
            {t('songSelector.startRecommend')}
          </Button>
        </div>
      )}
    </>
  )
}
