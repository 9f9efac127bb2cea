import styles from './PageNumber.module.css'

interface PageNumberProps {
  /** from 0 */
  readonly index: number
  readonly className?: string
}

/** Where a page stands in its item, as people count. */
export function PageNumber({ index, className = '' }: PageNumberProps) {
  return <span className={`${styles.number} ${className}`}>{index + 1}</span>
}
