import { CalendarOutlined, UserOutlined } from '@ant-design/icons'
import { changeMeta, useSermon } from '../sermon-document'
import styles from './MetaForm.module.css'

/** The manuscript's header: what the sermon is called, who gives it and when, and on which passages. */
export function MetaForm() {
  const meta = useSermon((state) => state.meta)
  return (
    <section className={styles.form} aria-label="讲章信息">
      <input
        className={styles.title}
        aria-label="讲章标题"
        placeholder="讲章标题"
        value={meta.title}
        onChange={({ target }) => changeMeta({ ...meta, title: target.value })}
      />
      <div className={styles.row}>
        <label>
          <UserOutlined aria-hidden />
          <input
            placeholder="讲员姓名"
            aria-label="讲员姓名"
            value={meta.author ?? ''}
            onChange={({ target }) => changeMeta({ ...meta, author: target.value })}
          />
        </label>
        <label>
          <CalendarOutlined aria-hidden />
          <input
            placeholder="日期"
            aria-label="日期"
            value={meta.date ?? ''}
            onChange={({ target }) => changeMeta({ ...meta, date: target.value })}
          />
        </label>
      </div>
    </section>
  )
}
