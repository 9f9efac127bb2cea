/*
 * Shows one modal window for two questions, the words of a section or the name of its singers. The
 * open dialog, with the text typed so far, lives in section-dialog; keys go there and come back as
 * the field's value. Confirming writes the text to the programme store and then closes, while
 * cancelling or Escape closes without writing.
 */
import { Input, Modal } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useProgramStore } from '../../program/store'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import {
  closeSectionDialog,
  type SectionDialog,
  typeInSectionDialog,
  useSectionDialog,
} from './section-dialog'

/** Asks for the words of a section, or for who sings it. */
export function SectionDialogs() {
  const { t } = useTranslation(['editor', 'common'])
  const dialog = useSectionDialog()
  // What was asked stays readable while the dialog fades out.
  const [shown, setShown] = useState<SectionDialog | null>(null)
  // Copies only a dialog that is open. When it turns null the last copy stays, so title, width and
  // kind of field don't jump during the fade.
  useEffect(() => {
    if (dialog) setShown(dialog)
  }, [dialog])

  useEscapeToClose(dialog !== null, closeSectionDialog, ESCAPE_PRIORITY.MODAL)

  const apply = () => {
    // The window can still take a click or Enter while it fades; by then dialog is null and
    // nothing is written twice.
    if (!dialog) return
    const { asksFor, slideId, sectionIndex, text } = dialog
    const { updateSectionContent, updateSectionLabel } = useProgramStore.getState()
    // Emptied words are stored as an empty text, but an empty singer label becomes undefined,
    // which removes the label.
    if (asksFor === 'content') updateSectionContent(slideId, sectionIndex, text)
    else updateSectionLabel(slideId, sectionIndex, text || undefined)
    closeSectionDialog()
  }

  // The live dialog goes first, because the copy is updated by an effect and would lag one render
  // behind the keys. The copy serves only once the dialog is closed.
  const text = (dialog ?? shown)?.text ?? ''
  const asksForContent = shown?.asksFor === 'content'
  // Sections count from 0 in the store and from 1 for people: index 2 is titled as section 3.
  const index = (shown?.sectionIndex ?? 0) + 1
  return (
    <Modal
      open={dialog !== null}
      title={t(asksForContent ? 'stylePanel.editSectionContent' : 'stylePanel.setSingerLabel', { index })}
      width={asksForContent ? 500 : 360}
      okText={t(asksForContent ? 'common:save' : 'common:confirm')}
      cancelText={t('common:cancel')}
      destroyOnHidden
      onOk={apply}
      onCancel={closeSectionDialog}
    >
      {asksForContent ? (
        <Input.TextArea
          autoFocus
          rows={8}
          value={text}
          placeholder={t('stylePanel.inputContentPlaceholder')}
          onChange={(event) => typeInSectionDialog(event.target.value)}
        />
      ) : (
        <Input
          autoFocus
          value={text}
          placeholder={t('stylePanel.customLabelPlaceholder')}
          onChange={(event) => typeInSectionDialog(event.target.value)}
          onPressEnter={apply}
        />
      )}
    </Modal>
  )
}
