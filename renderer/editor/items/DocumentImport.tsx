import { Progress, Spin } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { DocumentImportProgress, ImportTimings } from '../../../bridge/records/import'
import { Notice } from '../../ui/Notice'
import styles from './DocumentEditor.module.css'

export type DocumentKind = 'ppt' | 'pdf'

const TICK = 200
const seconds = (ms: number) => (ms / 1000).toFixed(1)

/** The steps' durations in short, for whoever helps a church with a slow computer. */
export function describeTimings(timings: ImportTimings | undefined): string {
  const steps = [
    ['S1', timings?.step1Ms],
    ['S2', timings?.step2Ms],
    ['S3', timings?.step3Ms],
    ['T', timings?.totalMs],
  ] as const
  return steps.flatMap(([label, ms]) => (ms === undefined ? [] : `${label}:${Math.round(ms)}ms`)).join('；')
}

interface RunningImportProps {
  readonly kind: DocumentKind
  /** as `performance.now()` tells it */
  readonly startedAt: number
  readonly progress: DocumentImportProgress | null
}

/** What is happening to the file, and how far it is. */
export function RunningImport({ kind, startedAt, progress }: RunningImportProps) {
  const { t } = useTranslation('editor')
  const text = progress?.message || t(`${kind}.converting`)
  const percent = progress?.percent === undefined ? undefined : Math.round(progress.percent)
  const reached = useFurthest(percent)

  return (
    <div className={styles.running}>
      <output className={styles.step}>
        <Spin size="small" />
        <span>{text}</span>
      </output>
      {reached > 0 && <Progress percent={reached} showInfo={false} size={['100%', 4]} aria-label={text} />}
      <Elapsed startedAt={startedAt} />
      {percent !== undefined && <p>{t(`${kind}.progressPercent`, { percent })}</p>}
    </div>
  )
}

/** Later steps tell no percentage; the bar then stays where it was. */
function useFurthest(percent: number | undefined): number {
  const [reached, setReached] = useState(0)
  if (percent !== undefined && percent > reached) setReached(percent)
  return Math.max(reached, percent ?? 0)
}

function Elapsed({ startedAt }: { startedAt: number }) {
  const { t } = useTranslation('editor')
  const [elapsed, setElapsed] = useState(0)
  useEffect(() => {
    const ticker = setInterval(() => setElapsed(performance.now() - startedAt), TICK)
    return () => clearInterval(ticker)
  }, [startedAt])
  return <p>{t('pdf.elapsed', { seconds: seconds(elapsed) })}</p>
}

export interface ImportSummary {
  readonly durationMs: number
  readonly progress: DocumentImportProgress | null
}

export function FinishedImport({ kind, summary }: { kind: DocumentKind; summary: ImportSummary }) {
  const { t } = useTranslation('editor')
  return (
    <Notice tone="success" title={t(`${kind}.convertDone`)}>
      <p>{t(`${kind}.convertTime`, { seconds: seconds(summary.durationMs) })}</p>
    </Notice>
  )
}
