/*
 * Holds what the style tabs, the section editor, the importer and the metadata dialog share: the
 * library, the section browsing, the import under way and the resource being described. The item's
 * editor stays mounted and is hidden while a section is designed, whereas the section editor
 * exists just for that time. An edited style goes straight to onChange and is not kept here. A
 * finished import passes from the importer to the background tab and opens the metadata dialog.
 */
import { Activity, useState } from 'react'
import type { BackgroundResource, ImportedBackground } from '../../../bridge/records/resources'
import type { PartialSlideStyle, StylePart } from '../../../bridge/records/style'
import { resolveBackgroundResource } from '../../backgrounds/resolve-background'
import { useBackgrounds } from '../../backgrounds/use-backgrounds'
import { Later } from '../startup/Later'
import { BackgroundTab } from './BackgroundTab'
import { ContextBar, type ResetProps } from './ContextBar'
import { PanelTabs } from './PanelTabs'
import { usePresetKeeping } from './preset-keeping'
import { useStylePresets } from './presets'
import type { SectionBrowsing } from './SectionBackground'
import type { EditingContext } from './style-routing'
import type { StyleTabProps } from './TextTab'
import styles from './tabs.module.css'

interface StylePanelProps extends StyleTabProps, ResetProps {
  readonly editingContext: EditingContext
  /** a single lyrics section or sermon page is being designed */
  readonly sectionMode: boolean
  /**
   * Counts from zero, null when there is no section.
   */
  readonly sectionIndex: number | null
  readonly sectionStyle?: PartialSlideStyle
  onSectionStyleChange?(style: PartialSlideStyle | undefined): void
  onExitSectionMode(): void
}

/**
 * A hidden Activity keeps the state and DOM of its children but cleans up their effects, which run
 * again when it is shown. A plain condition would unmount the children and lose their state.
 */
const visibleIf = (isVisible: boolean) => (isVisible ? 'visible' : 'hidden')

/**
 * Edits one whole style and hands it over after every change; whose it is, and what of it is stored, is decided
 * outside. The library keeps its place while it is hidden, so that the operator finds it again.
 */
export function StylePanel(props: StylePanelProps) {
  const { value, onChange, sectionIndex } = props
  const [tab, setTab] = useState<StylePart>('background')
  // Kept here and not in the section editor, which is unmounted on leaving a section; search words
  // and tile size are thus still there for the next one. Tiles start 80 high, within the slider's
  // 40 to 160.
  const [browsing, setBrowsing] = useState<SectionBrowsing>({ video: '', image: '', tileHeight: 80 })
  const [isImporting, setImporting] = useState(false)
  const [imported, setImported] = useState<ImportedBackground>()
  // The resource whose metadata is open, or null for none. It is set by the background tab's edit
  // action and by a finished import.
  const [described, setDescribed] = useState<BackgroundResource | null>(null)
  const library = useBackgrounds()
  const { bestPreset, applyPreset } = useStylePresets({ value, onChange })
  // May be missing when the background has no match in the library. The preset list is then empty
  // and the context bar gets no save action.
  const resource = resolveBackgroundResource(value.background, library.resources)
  const { savingPreset, canKeepPresets, savePreset } = usePresetKeeping(value, library.reload)
  // Both must hold, since without an index there is no section to show. Comparing with null lets
  // index 0 through and narrows the type for the section editor below.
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
          savingPreset={savingPreset}
          onPresetSave={
            resource && canKeepPresets(resource) ? () => savePreset(resource.id, 'create') : undefined
          }
        />
        <PanelTabs tab={tab} onTabChange={setTab}>
          <Activity mode={visibleIf(tab === 'background')}>
            <BackgroundTab
              {...edited}
              library={library}
              imported={imported}
              onImport={() => setImporting(true)}
              onEditMetadata={setDescribed}
            />
          </Activity>
          {tab !== 'background' && (
            <div className={styles.page}>
              {tab === 'text' && <Later part="TextTab" {...edited} />}
              {tab === 'layout' && <Later part="LayoutTab" {...edited} resource={resource} />}
              {tab === 'transition' && <Later part="TransitionTab" {...edited} />}
            </div>
          )}
        </PanelTabs>
      </Activity>
      {isSection && (
        <Later
          part="SectionStyle"
          value={value}
          index={sectionIndex}
          sectionStyle={props.sectionStyle}
          onChange={props.onSectionStyleChange}
          onExit={props.onExitSectionMode}
          library={library}
          browsing={browsing}
          onBrowse={setBrowsing}
        />
      )}
      <Later
        part="ResourceImporter"
        open={isImporting}
        onClose={() => setImporting(false)}
        onImported={(background) => {
          // Hands the new background to the tab, closes the importer and opens the metadata dialog
          // straight away. The dialog gets a resource completed by hand with isFavorite and
          // source, so it need not wait for the library. The reload is not awaited for the same
          // reason.
          setImported(background)
          setImporting(false)
          setDescribed({ ...background, isFavorite: false, source: 'user' })
          // It is no favourite yet and would be hidden.
          if (library.filter.favoritesOnly) library.setFilter({})
          else void library.reload()
        }}
      />
      <Later
        part="BackgroundMetadata"
        resource={described}
        library={library}
        value={value}
        onPresetApply={applyPreset}
        onClose={() => setDescribed(null)}
      />
    </>
  )
}
