/*
 * Offers two resets for one output, each behind a small question next to its button. Confirming
 * calls the store directly with the output's id and touches no form, so cancelling the surrounding
 * dialog does not bring the styles back.
 */
import { Button, Popconfirm } from 'antd'
import { useTranslation } from 'react-i18next'
import { useProgramStore } from '../../program/store'
import { usePopup } from '../../ui/use-popup'
import styles from './ProfileDialog.module.css'

/** Takes an output back to the programme's own looks. That happens at once, however the dialog is left. */
export function StyleReset({ outputId }: { readonly outputId: string }) {
  const { t } = useTranslation(['editor', 'common'])
  // Actions only, read without subscribing, so this part does not render again when the styles
  // change.
  const { clearProfileStyleOverrides, clearAllProfileOverrides } = useProgramStore.getState()
  return (
    <section className={styles.box}>
      <header>
        <strong>{t('profile.resetStyleOverrides')}</strong>
      </header>
      <p>{t('profile.resetStyleOverridesDesc')}</p>
      <div className={styles.actions}>
        <ClearButton
          label={t('profile.clearGlobalStyle')}
          question={t('profile.clearGlobalStyleConfirm')}
          consequence={t('profile.clearGlobalStyleDesc')}
          okText={t('common:clear')}
          onConfirm={() => clearProfileStyleOverrides(outputId)}
        />
        <ClearButton
          danger
          label={t('profile.clearAllStyle')}
          question={t('profile.clearAllStyleConfirm')}
          consequence={t('profile.clearAllStyleDesc')}
          okText={t('common:clearAll')}
          onConfirm={() => clearAllProfileOverrides(outputId)}
        />
      </div>
    </section>
  )
}

interface ClearButtonProps {
  readonly label: string
  readonly question: string
  readonly consequence: string
  readonly okText: string
  /**
   * Colours both the button itself and the one that confirms.
   */
  readonly danger?: boolean
  onConfirm(): void
}

/**
 * The focus starts on cancel, so pressing Enter straight after opening changes nothing. The label
 * stays on the button, while question and consequence are the title and the text of the popup.
 */
function ClearButton({ label, question, consequence, okText, danger, onConfirm }: ClearButtonProps) {
  const { t } = useTranslation('common')
  const popup = usePopup()
  return (
    <Popconfirm
      {...popup}
      title={question}
      description={<div className={styles.consequence}>{consequence}</div>}
      okText={okText}
      okButtonProps={{ danger }}
      cancelText={t('cancel')}
      cancelButtonProps={{ autoFocus: true }}
      destroyOnHidden
      onConfirm={onConfirm}
    >
      <Button size="small" danger={danger}>
        {label}
      </Button>
    </Popconfirm>
  )
}
