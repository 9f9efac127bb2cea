/*
 * Shows a coloured bar that names the level being edited, and offers the presets of the
 * background, saving a preset and resetting the level. The type of `editingContext` decides the
 * colour, the wording and which stored style the reset concerns. Nothing is changed here: each
 * click goes to a callback of the parent, and the bar follows from the props that come back.
 */
import { BulbOutlined, SaveOutlined } from '@ant-design/icons'
import { Button, Dropdown, type MenuProps, Select, Tooltip } from 'antd'
import { useTranslation } from 'react-i18next'
import type { StylePreset } from '../../../bridge/records/resources'
import type { StylePart } from '../../../bridge/records/style'
import { usePopup } from '../../ui/use-popup'
import styles from './ContextBar.module.css'
import { MessageBar } from './MessageBar'
import type { EditingContext } from './style-routing'

/**
 * One flag and one clearing function for each level that can be given back. The flag says whether
 * that level stores anything, and so whether there is something to reset.
 */
export interface ResetProps {
  readonly hasProfileOverride: boolean
  readonly hasProfileSlideOverride: boolean
  readonly hasSlideStyle: boolean
  onClearProfileOverride(): void
  onClearProfileSlideOverride(): void
  onClearSlideStyle(): void
  onResetStyleParts(parts: readonly StylePart[]): void
}

interface ContextBarProps extends ResetProps {
  readonly editingContext: EditingContext
  /** of the background in use; none: nothing to choose */
  readonly presets: readonly StylePreset[]
  /**
   * Decides whether the list and the button for the recommendation appear at all, and is what the
   * list shows as selected.
   */
  readonly bestPreset: StylePreset | undefined
  onPresetApply(preset: StylePreset): void
  readonly savingPreset: boolean
  /** Absent where presets can't be kept. */
  onPresetSave?(): void
}

/**
 * A new kind of context without a tone here fails the type check.
 */
const TONES = {
  default: 'neutral',
  profile: 'info',
  'profile-slide': 'success',
  slide: 'warning',
} as const satisfies Record<EditingContext['type'], string>

/** Says whose style the panel changes, and gives it back to the level below. */
export function ContextBar(props: ContextBarProps) {
  const { t } = useTranslation('editor')
  const { editingContext: context, presets, bestPreset, onPresetApply, savingPreset, onPresetSave } = props
  const list = usePopup()
  return (
    <MessageBar
      tone={TONES[context.type]}
      text={useContextText(context)}
      below={
        bestPreset && (
          <Select
            {...list}
            size="small"
            className={styles.presets}
            aria-label={t('stylePanel.selectPreset')}
            placeholder={t('stylePanel.selectPreset')}
            value={bestPreset.id}
            options={presets.map(({ id, name, isDefault }) => ({
              value: id,
              label: isDefault ? `${name} ★` : name,
            }))}
            onSelect={(id: string) => {
              // The list reports only an id, so the preset is looked up again. If it is no longer
              // among `presets`, nothing happens.
              const chosen = presets.find((preset) => preset.id === id)
              if (chosen) onPresetApply(chosen)
            }}
          />
        )
      }
    >
      {bestPreset && (
        <Tooltip title={t('stylePanel.applyRecommendedPreset')}>
          <Button
            type="text"
            size="small"
            icon={<BulbOutlined aria-hidden />}
            aria-label={t('stylePanel.applyRecommendedPreset')}
            onClick={() => onPresetApply(bestPreset)}
          />
        </Tooltip>
      )}
      {onPresetSave && (
        <Tooltip title={t('stylePanel.saveAsPresetTip')}>
          <Button
            type="text"
            size="small"
            icon={<SaveOutlined aria-hidden />}
            loading={savingPreset}
            aria-label={t('stylePanel.saveAsPresetTip')}
            onClick={onPresetSave}
          />
        </Tooltip>
      )}
      <ResetMenu {...props} />
    </MessageBar>
  )
}

function useContextText(context: EditingContext): string {
  const { t } = useTranslation(['editor', 'common'])
  const profile = context.profileName
  // A new item has no title at first.
  const slide = context.slideName || t('common:untitled')
  // There is no default branch: as the function must return a string, a context type without a
  // case is reported by the type check.
  switch (context.type) {
    case 'default':
      return t('stylePanel.editingDefault')
    case 'profile':
      return t('stylePanel.editingProfileGlobal', { name: profile })
    case 'profile-slide':
      return t('stylePanel.editingProfileSlide', { profile, slide })
    case 'slide':
      return t('stylePanel.editingSlide', { name: slide })
  }
}

function ResetMenu(props: ResetProps & { readonly editingContext: EditingContext }) {
  const { t } = useTranslation(['editor', 'common'])
  const menu = usePopup()
  // Picks the flag and the clearing function of the current level. For `slide` with a stored style
  // this gives `[true, onClearSlideStyle]`. The default level has no level below it, so its flag
  // is fixed at false and no menu appears.
  const [isStored, clear] = {
    default: [false, () => {}] as const,
    profile: [props.hasProfileOverride, props.onClearProfileOverride] as const,
    'profile-slide': [props.hasProfileSlideOverride, props.onClearProfileSlideOverride] as const,
    slide: [props.hasSlideStyle, props.onClearSlideStyle] as const,
  }[props.editingContext.type]
  // Must stay below the hooks, which have to run even when there is nothing to reset.
  if (!isStored) return null

  // The first four keys are passed on as `StylePart` values, so they must match those names
  // exactly. The cast in `reset` would hide a misspelt one from the type check.
  const items: MenuProps['items'] = [
    { key: 'background', label: t('stylePanel.resetBackground') },
    { key: 'text', label: t('stylePanel.resetText') },
    { key: 'layout', label: t('stylePanel.resetLayout') },
    { key: 'transition', label: t('stylePanel.resetTransition') },
    { type: 'divider' },
    { key: 'all', label: t('stylePanel.resetAll'), danger: true },
  ]
  // `text` becomes `onResetStyleParts(['text'])`, one part at a time, whereas `all` calls the
  // clearing function picked above for the level.
  const reset: MenuProps['onClick'] = ({ key }) =>
    key === 'all' ? clear() : props.onResetStyleParts([key as StylePart])
  return (
    <Dropdown {...menu} trigger={['click']} placement="bottomRight" menu={{ items, onClick: reset }}>
      <Button type="link" size="small" className={styles.reset} aria-expanded={menu.open}>
        {t('common:reset')}
      </Button>
    </Dropdown>
  )
}
