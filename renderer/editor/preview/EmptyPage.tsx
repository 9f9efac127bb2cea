import { Empty } from 'antd'
import styles from './EmptyPage.module.css'

interface EmptyPageProps {
  readonly text: string
  /** what lies behind it stays in sight */
  readonly isOnPicture?: boolean
}

/** In place of a picture when there is nothing to show. */
export function EmptyPage({ text, isOnPicture = false }: EmptyPageProps) {
  return (
    <div className={`${styles.empty} ${isOnPicture ? styles.onPicture : 'qz-lamplight'}`}>
      <Empty image={Empty.PRESENTED_IMAGE_SIMPLE} description={text} />
    </div>
  )
}
