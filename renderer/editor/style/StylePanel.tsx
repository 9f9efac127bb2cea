import { Activity, useState } from 'react'
import type { PartialSlideStyle, StylePart } from '../../../bridge/records/style'
import { ResourceImporter } from '../backgrounds/ResourceImporter'
import { resolveBackgroundResource } from '../backgrounds/resolve-background'
import { useBackgrounds } from '../backgrounds/use-backgrounds'
import type { EditingContext } from '../style-routing'
import { BackgroundTab } from './BackgroundTab'
import { ContextBar, type ResetProps } from './ContextBar'
import { LayoutTab } from './LayoutTab'
import { PanelTabs } from './PanelTabs'
import { useStylePresets } from './presets'
import { SectionStyle } from './SectionStyle'
import { type StyleTabProps, TextTab } from './TextTab'
import { TransitionTab } from './TransitionTab'
import styles from './tabs.module.css'

interface StylePanelProps extends StyleTabProps, ResetProps {
  readonly editingContext: EditingContext
  /** a single lyrics section or sermon page is being designed */
  readonly sectionMode: boolean
  readonly sectionIndex: number | null
  readonly sectionStyle?: PartialSlideStyle
  onSectionStyleChange?(style: PartialSlideStyle | undefined): void
  onExitSectionMode(): void
}

const visibleIf = (isVisible: boolean) => (isVisible ? 'visible' : 'hidden')

/**
 * Edits one whole style and hands it over after every change; whose it is, and what of it is stored, is decided
 * outside. Hidden faces and backgrounds stay as they are: the operator comes back to the same place.
 */
export function StylePanel(props: StylePanelProps) {
  const { value, onChange, sectionIndex } = props
  const [tab, setTab] = useState<StylePart>('background')
  const [isImporting, setImporting] = useState(false)
  const library = useBackgrounds()
  const { bestPreset, applyPreset } = useStylePresets({ value, onChange })
  const resource = resolveBackgroundResource(value.background, library.resources)
  const isSection = props.sectionMode && sectionIndex !== null
  const edited = { value, onChange }

  return (
    <>
      <Activity mode={visibleIf(!isSection)}>
        <ContextBar
          {...props}
          presets={resource?.stylePresets ?? []}
          bestPreset={bestPreset(resource?.stylePresets)}
          onPresetApply={applyPreset}
        />
        <PanelTabs tab={tab} onTabChange={setTab}>
          <Activity mode={visibleIf(tab === 'background')}>
            <BackgroundTab {...edited} library={library} onImport={() => setImporting(true)} />
          </Activity>
          {tab !== 'background' && (
            <div className={styles.page}>
              {tab === 'text' && <TextTab {...edited} />}
              {tab === 'layout' && <LayoutTab {...edited} resource={resource} />}
              {tab === 'transition' && <TransitionTab {...edited} />}
            </div>
          )}
        </PanelTabs>
      </Activity>
      <Activity mode={visibleIf(isSection)}>
        <SectionStyle
          value={value}
          index={sectionIndex ?? 0}
          sectionStyle={props.sectionStyle}
          onChange={props.onSectionStyleChange}
          onExit={props.onExitSectionMode}
          library={library}
        />
      </Activity>
      <ResourceImporter
        open={isImporting}
        openMetadataEditor={false}
        onClose={() => setImporting(false)}
        onImported={library.reload}
      />
    </>
  )
}
