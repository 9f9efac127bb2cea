/*
 * Puts together the operator's window: hooks and effects for keys, focus, zoom and syncing run
 * from the first drawing, while the title bar and the panes stand inside `LoginGate`. The state
 * that several panes share, such as the view mode, the selected type and the anchors, is held in
 * `App` and handed down as props. The view mode decides whether the cloud's spaces or the editor
 * layout fill the window.
 */
import { ConfigProvider, App as KitApp } from 'antd'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useProgramStore } from '../program/store'
import { useInterfaceLanguage } from '../settings/use-interface-language'
import { useTheme } from '../settings/use-theme'
import { startDoubleClickRule } from '../ui/input/double-click'
import { startFieldUndo } from '../ui/input/field-undo'
import { startFocusRules } from '../ui/input/focus-rules'
import { PasteRules } from '../ui/input/PasteRules'
import { startDialogRule } from '../ui/input/typed-dialogs'
import { LockKeeping } from './cloud/lock-keeping'
import { FileNotices } from './files/use-file-operations'
import { ItemEditorPane, useEditorTab } from './items/ItemEditorPane'
import { TypeTab } from './items/TypeTab'
import { useArrowKeys } from './keyboard/use-arrow-keys'
import { useEscapeLayers } from './keyboard/use-escape-layers'
import { usePreviewKeys } from './keyboard/use-preview-keys'
import { useUndoKeys } from './keyboard/use-undo-keys'
import { LanguageNotice } from './language-notice/LanguageNotice'
import { EditorLayout } from './layout/EditorLayout'
import { LoginGate } from './login/LoginGate'
import { FirstSteps } from './onboarding/FirstSteps'
import { restartGuidance } from './onboarding/guidance'
import { HelpButton } from './onboarding/HelpButton'
import { ProfileManager } from './outputs/ProfileManager'
import { useSyncControl } from './phones/use-sync-control'
import { PreviewCard } from './preview/PreviewCard'
import { BibleFrames } from './preview/use-bible-frames'
import { ProgramList } from './running-order/ProgramList'
import { ProgramToolbar } from './running-order/ProgramToolbar'
import { useSermonSaves } from './sermons/sermon-saves'
import { Later } from './startup/Later'
import { OpenedPrograms } from './startup/opened-programs'
import { useProjectorNavigation, useWindowWiring, useZoomLevel } from './startup/window-wiring'
import { WorkingCopies } from './startup/working-copy'
import { StylePane } from './style/StylePane'
import { useDesignEnd } from './style/use-design-end'
import { TitleBar, type ViewMode } from './title-bar/TitleBar'

/** Where notices come up: the name of the file stays in sight. */
const BELOW_TITLE_BAR = { top: 46 }

/** Whoever opens a programme wants to see it, also from among the cloud's spaces. */
function useViewMode() {
  // Serves purely as a signal: its value is never read, but a new one runs the effect below and
  // brings the editor back.
  const mark = useProgramStore((state) => state.mark)
  const [viewMode, setViewMode] = useState<ViewMode>('editor')
  // biome-ignore lint/correctness/useExhaustiveDependencies: for each programme that comes
  useEffect(() => setViewMode('editor'), [mark])
  // Without `as const` the type would be an array of either member, and callers couldn't take the
  // pair apart with the right types.
  return [viewMode, setViewMode] as const
}

/** The operator's window. It wires itself to the system at once; its screens wait for the sign-in. */
export function App() {
  // Hooks called in this function run outside the `KitApp` that it draws, so `App.useApp()`
  // wouldn't find that provider's notices here. What needs them has to be a component below it.
  const { t } = useTranslation('common')
  const { effective, detected } = useInterfaceLanguage()
  // Spread into `ConfigProvider` below, so the look of the kit follows the language in effect.
  const kit = useTheme(effective)
  // After everything below has been drawn.
  useEffect(() => globalThis.updater?.confirmStart(), [])
  // The empty list runs each of these starters when the window mounts, not at every drawing.
  // Whatever a starter returns is what React calls to clean up, so a changed starter must return a
  // function or nothing.
  useEffect(startFocusRules, [])
  useEffect(startDoubleClickRule, [])
  useEffect(startFieldUndo, [])
  useEffect(startDialogRule, [])
  useEscapeLayers()
  const [viewMode, setViewMode] = useViewMode()
  // One selection for two places: `TypeTab` changes it and `ItemEditorPane` shows it. The tabs are
  // disabled while `isEditing` holds, so the type can't be switched from there in the middle of an
  // edit.
  const { selectedType, selectType, isEditing } = useEditorTab()
  useWindowWiring()
  useUndoKeys()
  useDesignEnd()
  const zoomLevel = useZoomLevel()
  useProjectorNavigation()
  useSyncControl()
  useSermonSaves()
  useArrowKeys()
  usePreviewKeys()
  // The same refs go to `EditorLayout` and to `FirstSteps`. In the space view the layout isn't
  // mounted, which is why `FirstSteps` is also told whether the editor is shown.
  const anchors = {
    programList: useRef<HTMLDivElement>(null),
    editorPanel: useRef<HTMLDivElement>(null),
    sidePanel: useRef<HTMLDivElement>(null),
    previewCard: useRef<HTMLDivElement>(null),
  }

  // The components before `LoginGate` are its siblings, so they are mounted whatever the gate
  // shows; moved inside, they would depend on it. `component={false}` keeps `KitApp` from adding
  // an element of its own around the window.
  return (
    <ConfigProvider {...kit}>
      <KitApp component={false} message={BELOW_TITLE_BAR} notification={BELOW_TITLE_BAR}>
        <PasteRules refusal={t('pastedTooMuch')} />
        <FileNotices />
        <OpenedPrograms />
        <WorkingCopies />
        <LockKeeping />
        <BibleFrames />
        <LoginGate>
          <TitleBar viewMode={viewMode} onViewModeChange={setViewMode} />
          <LanguageNotice effective={effective} detected={detected} />
          <FirstSteps anchors={anchors} isEditorShown={viewMode === 'editor'} />
          {viewMode === 'space' ? (
            <Later part="SpaceBrowser" onBack={() => setViewMode('editor')} />
          ) : (
            <EditorLayout
              zoomLevel={zoomLevel}
              anchors={anchors}
              typeTabs={
                <TypeTab selectedType={selectedType} onTypeChange={selectType} disabled={isEditing} />
              }
              itemEditor={<ItemEditorPane selectedType={selectedType} />}
              preview={<PreviewCard />}
              profiles={<ProfileManager />}
              stylePanel={<StylePane />}
              programTools={<ProgramToolbar help={<HelpButton onRestartTourNow={restartGuidance} />} />}
              programList={<ProgramList />}
            />
          )}
        </LoginGate>
      </KitApp>
    </ConfigProvider>
  )
}
