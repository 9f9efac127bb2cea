/*
 * Offers the sermon templates as cards and begins a sermon with the one that is clicked, through
 * `beginWith`. The cards know nothing of the guide: their details button puts a preaching type
 * into the window's view state. The chooser follows that state and shows one guide for all cards,
 * until closing it sets the type back to null.
 */
import { CheckOutlined, FolderOpenOutlined, WarningOutlined } from '@ant-design/icons'
import { Button } from 'antd'
import type { SermonTemplate } from '../../program/sermon-text/manuscript'
import { IconButton } from '../../ui/IconButton'
import { PreachingGuideModal } from '../preaching/PreachingGuideModal'
import { getPreachingTypeInfo } from '../preaching/preaching-types'
import { SERMON_TEMPLATES } from '../preaching/sermon-templates'
import { useFileCommands } from '../use-file-commands'
import { useWindowView } from '../window-view'
import { beginWith } from '../writing'
import styles from './TemplateChooser.module.css'
import { TitleBar } from './TitleBar'

/** How a new sermon begins. */
export function TemplateChooser() {
  const { openFile } = useFileCommands()
  const guideType = useWindowView((state) => state.guideType)
  return (
    <>
      <TitleBar
        tools={
          <IconButton label="打开讲章 (.md)" icon={<FolderOpenOutlined aria-hidden />} onClick={openFile} />
        }
      >
        <h1>选择讲章模板</h1>
      </TitleBar>
      <main className={styles.chooser}>
        <ul className={styles.cards}>
          {SERMON_TEMPLATES.map((template) => (
            <TemplateCard key={template.id} template={template} />
          ))}
        </ul>
      </main>
      <PreachingGuideModal
        open={guideType !== null}
        preachingType={guideType}
        onClose={() => useWindowView.setState({ guideType: null })}
      />
    </>
  )
}

function TemplateCard({ template }: { readonly template: SermonTemplate }) {
  // `tags` and `recommended` may be missing. React leaves out an attribute that is undefined, so
  // `data-recommended` is absent then, while `data-blank` is always written, as "true" or "false".
  const { name, description, icon, tags, recommended, preachingType } = template
  // The template carries no strong and weak points, so they are looked up by its type. The blank
  // template has no type, and its card ends after the description.
  const info = getPreachingTypeInfo(preachingType)
  return (
    <li className={styles.card} data-recommended={recommended} data-blank={!preachingType}>
      {recommended && <span className={styles.badge}>★ 推荐</span>}
      {/* It covers the card, so that a click anywhere on it chooses the template. */}
      <button type="button" className={styles.choose} onClick={() => beginWith(template)}>
        <span className={styles.icon} aria-hidden>
          {icon}
        </span>
        {name}
      </button>
      <p>{description}</p>
      {tags && (
        <div className={styles.tags}>
          {tags.map((tag) => (
            <span key={tag}>{tag}</span>
          ))}
        </div>
      )}
      {info && (
        <>
          <p className={styles.point}>
            <CheckOutlined aria-hidden /> {info.pro}
          </p>
          <p className={styles.point}>
            <WarningOutlined aria-hidden /> {info.con}
          </p>
          <Button className={styles.details} onClick={() => useWindowView.setState({ guideType: info.type })}>
            查看详情
          </Button>
        </>
      )}
    </li>
  )
}
