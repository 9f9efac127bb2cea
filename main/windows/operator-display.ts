import { screen } from '../../shell'
import { getEditorWindow } from './current-editor'

/** The display on which the operator works: its number can change at any time, as windows are moved. */
export function getOperatorDisplayId(): number {
  const editor = getEditorWindow()
  return (editor ? screen.getDisplayMatching(editor.getBounds()) : screen.getPrimaryDisplay()).id
}
