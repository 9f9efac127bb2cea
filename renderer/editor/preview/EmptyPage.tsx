import { Empty } from 'antd'
import styles from './EmptyPage.module.css'

/** In place of a picture when there is nothing to show. */
export function EmptyPage({ text }: { readonly text: string }) {
  return (
    <div className={`${styles.empty} qz-lamplight`}>
      <Empty image={Empty.PRESENTED_IMAGE_SIMPLE} description={text} />
    </div>
  )
}
