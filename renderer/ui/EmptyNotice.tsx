import { Empty } from 'antd'
import styles from './EmptyNotice.module.css'

/** In place of a list that has no entries yet. */
export function EmptyNotice({ text }: { readonly text: string }) {
  return (
    <div className={`${styles.empty} qz-lamplight`}>
      <Empty image={Empty.PRESENTED_IMAGE_SIMPLE} description={text} />
    </div>
  )
}
