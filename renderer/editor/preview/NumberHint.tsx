/*
 * Shows the buffered number with a translated prompt, and nothing while the buffer is empty or a
 * slide is being edited.
 */
import { useTranslation } from 'react-i18next'
import { useProgramStore } from '../../program/store'
import { useNumberBuffer } from '../keyboard/use-preview-keys'
import styles from './NumberHint.module.css'

/** The number being typed for a jump, until Enter takes it. */
export function NumberHint() {
  const { t } = useTranslation('editor')
  const number = useNumberBuffer()
  const isEditing = useProgramStore((state) => state.editingSlideId !== null)
  // Comes after the hooks, so that their order is the same whether or not the hint is drawn.
  if (!number || isEditing) return null
  return (
    <div className={styles.hint} role="status">
      <strong>{number}</strong>
      {t('preview.pressEnterToJump')}
    </div>
  )
}
