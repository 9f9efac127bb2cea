/*
 * Connects the style panel to the program store. While several items are chosen the batch panel
 * takes its place; otherwise the shown style, its context and the section being designed are read
 * from the store and passed down. Changes go back through the routing functions, so the panel
 * itself needs no knowledge of where a style is stored.
 */
import { useShallow } from 'zustand/react/shallow'
import { useFontFaces } from '../../fonts/font-faces'
import { useProgramStore } from '../../program/store'
import { Later } from '../startup/Later'
import styles from './StylePane.module.css'
import { StylePanel } from './StylePanel'
import {
  clearProfileOverride,
  clearProfileSlideOverride,
  clearSlideStyle,
  editingContext,
  resetStyleParts,
  routeSectionStyle,
  routeStyle,
  shownStyle,
  storedStyles,
} from './style-routing'
import { useUndoGestures } from './use-undo-gestures'

/** The style of whatever the operator works on; of several items while several are chosen. */
export function StylePane() {
  const batchSelectMode = useProgramStore((state) => state.batchSelectMode)
  const undoGestures = useUndoGestures()
  return (
    <div className={styles.pane} {...undoGestures}>
      {batchSelectMode ? <Later part="BatchStylePanel" /> : <CurrentStyle />}
    </div>
  )
}

function CurrentStyle() {
  const value = useProgramStore(shownStyle)
  // useShallow keeps the former result while its fields are equal. Without it, a selector that
  // puts together a new object would look changed at every update of the store.
  const context = useProgramStore(useShallow(editingContext))
  const stored = useProgramStore(useShallow(storedStyles))
  // Null means that no section is being designed. The mode is derived by comparing with null,
  // because 0 is the first section and would count as false.
  const sectionIndex = useProgramStore((state) => state.designingSectionIndex)
  const sectionStyle = useProgramStore((state) => state.getSectionStyleForDesign())
  const stopDesigningSection = useProgramStore((state) => state.stopDesigningSection)
  useFontFaces(value.text?.fontFamily)
  return (
    <StylePanel
      value={value}
      onChange={routeStyle}
      editingContext={context}
      {...stored}
      onClearProfileOverride={clearProfileOverride}
      onClearProfileSlideOverride={clearProfileSlideOverride}
      onClearSlideStyle={clearSlideStyle}
      onResetStyleParts={resetStyleParts}
      sectionMode={sectionIndex !== null}
      sectionIndex={sectionIndex}
      sectionStyle={sectionStyle}
      onSectionStyleChange={routeSectionStyle}
      onExitSectionMode={stopDesigningSection}
    />
  )
}
