/*
 * Shows the available templates in a dialog, one card per template with its items, and loads the
 * chosen one into the program. A card passes the items to loadTemplate and then closes the dialog
 * through the same onClose that cancelling uses. Whether the program is empty decides which
 * buttons a card offers.
 */
import { ProfileOutlined } from '@ant-design/icons'
import { Button, Modal } from 'antd'
import { useTranslation } from 'react-i18next'
import { coloredTypeIcons } from '../../program/item-kinds'
import { useProgramStore } from '../../program/store'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { loadTemplate } from '../files/new-program'
import { getProgramTemplates, type ProgramTemplate } from './program-templates'
import styles from './TemplateBrowserModal.module.css'

interface TemplateBrowserModalProps {
  readonly open: boolean
  /** also called after a template was loaded */
  readonly onClose: () => void
}

/** The running orders that come with the program, each as a list of items to fill. */
export function TemplateBrowserModal({ open, onClose }: TemplateBrowserModalProps) {
  const { t } = useTranslation('program')
  // Follows the open prop, so Escape is claimed only while the dialog shows.
  useEscapeToClose(open, onClose, ESCAPE_PRIORITY.MODAL)
  return (
    <Modal
      open={open}
      width={520}
      centered
      footer={null}
      destroyOnHidden
      title={
        <>
          <ProfileOutlined /> {t('templateBrowser.title')}
        </>
      }
      onCancel={onClose}
    >
      <div className={styles.templates}>
        {getProgramTemplates(t).map((template) => (
          <TemplateCard key={template.id} template={template} onLoaded={onClose} />
        ))}
      </div>
    </Modal>
  )
}

interface TemplateCardProps {
  readonly template: ProgramTemplate
  readonly onLoaded: () => void
}

function TemplateCard({ template, onLoaded }: TemplateCardProps) {
  const { t } = useTranslation('program')
  const isEmpty = useProgramStore((state) => state.program.length === 0)
  // true puts the template in place of the program, false adds it to the end of what is there.
  const load = (replace: boolean) => {
    loadTemplate(template.items, replace)
    onLoaded()
  }
  // With an empty program there is nothing to keep, so one button is enough: it loads with replace
  // set to true. With 5 items in the program the same button is labelled as replacing them, and a
  // second one appends.
  return (
    <section className={styles.card} aria-label={template.name}>
      <h3>
        {template.name} <small>{template.description}</small>
      </h3>
      <ul>
        {template.items.map(({ type, title }, index) => (
          <li key={index}>
            <span className={styles.icon} aria-hidden="true">
              {coloredTypeIcons[type]}
            </span>
            {title}
          </li>
        ))}
      </ul>
      <div className={styles.buttons}>
        <Button type="primary" size="small" onClick={() => load(true)}>
          {t(isEmpty ? 'templateBrowser.loadTemplate' : 'templateBrowser.replaceProgram')}
        </Button>
        {!isEmpty && (
          <Button size="small" onClick={() => load(false)}>
            {t('templateBrowser.appendToProgram')}
          </Button>
        )}
      </div>
    </section>
  )
}
