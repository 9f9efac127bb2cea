/*
 * Lists the connected displays as buttons and hands the clicked one to the parent, which decides
 * what to take from it. Numbers, labels and notes come from useDisplayList; the marks for a
 * matching size and for the chosen display are worked out on each render from the props. Nothing
 * is remembered here, so the marks follow the parent's form as it changes.
 */
import { CheckOutlined } from '@ant-design/icons'
import { Button, Tag } from 'antd'
import { useTranslation } from 'react-i18next'
import type { DisplayInfo } from '../../../bridge/records'
import { projectorAPI } from '../../system/projector'
import styles from './ProfileDialog.module.css'
import { useDisplayList } from './use-display-list'

interface DisplayListProps {
  readonly displays: readonly DisplayInfo[]
  /** of the canvas; displays of this size are marked, except the one that an output would cover the editor on */
  readonly width: number
  readonly height: number
  /** the one that a new output is meant for */
  readonly chosenId?: number
  /** what a click does */
  readonly hint: string
  /**
   * Gets the whole display, so the caller can use its id, its size or both.
   */
  onChoose(display: DisplayInfo): void
}

/** The connected displays, each a way to fill in its size. */
export function DisplayList({ displays, width, height, chosenId, hint, onChoose }: DisplayListProps) {
  const { t } = useTranslation('editor')
  const list = useDisplayList(displays)
  // Failing to identify the displays is only logged. The list stays usable, and the rejection
  // doesn't go unhandled.
  const identify = () => projectorAPI.identifyDisplays().catch((error) => console.warn('[displays]', error))
  return (
    <section className={styles.displays} aria-label={t('profile.connectedDisplays')}>
      <header>
        <strong>{t('profile.connectedDisplays')}</strong>
        <Button type="link" size="small" className={styles.identify} onClick={identify}>
          {t('profile.identify')}
        </Button>
      </header>
      {displays.length === 0 && <p>{t('profile.noDisplays')}</p>}
      {list.map(({ display, number, note, label }) => {
        // Two sizes are shown: bounds, which the canvas is compared with, and the logical one. The
        // scale is a factor, so 1.25 reads as 125%.
        const { bounds, isPrimary, scaleFactor, logicalWidth, logicalHeight } = display
        // Both sides have to be equal to the pixel: a canvas of 1920 × 1080 matches neither 1080 ×
        // 1920 nor a larger display of the same ratio.
        const isMatch = !display.isOperators && bounds.width === width && bounds.height === height
        // Without a chosenId, aria-pressed is left off altogether, so the rows are announced as
        // plain buttons and not as switches that are off.
        return (
          <button
            key={display.id}
            type="button"
            className={styles.display}
            aria-pressed={chosenId === undefined ? undefined : display.id === chosenId}
            onClick={() => onChoose(display)}
          >
            <span className={styles.number} data-primary={isPrimary}>
              {number}
            </span>
            <span className={styles.about}>
              <span className={styles.label}>
                <span>{note ? `${label} ${note}` : label}</span>
                {isPrimary && (
                  <Tag color="blue" style={{ color: 'var(--qz-blue-text)' }}>
                    {t('profile.primary')}
                  </Tag>
                )}
              </span>
              <small>
                {`${bounds.width} × ${bounds.height} ${t('profile.scale')} ${Math.round(scaleFactor * 100)}%`}
                {`${t('profile.logical')} ${logicalWidth}×${logicalHeight}`}
              </small>
            </span>
            {isMatch && <Tag>{t('profile.match')}</Tag>}
            {display.id === chosenId && <CheckOutlined aria-hidden className={styles.chosen} />}
          </button>
        )
      })}
      <p>{hint}</p>
    </section>
  )
}
