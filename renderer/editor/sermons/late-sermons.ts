import type { SermonSavePayload, WorkingCopy } from '../../../bridge/records'
import { DEFAULT_STYLE } from '../../program/style'
import { useFileState } from '../files/file-state'
import { changeSetAside, keepAside } from '../files/set-aside'
import { putSermon, type SharedSermon } from './put-sermon'

const EMPTY: Omit<WorkingCopy, 'mark'> = {
  document: {
    program: [],
    defaultStyle: DEFAULT_STYLE,
    profiles: [],
    displayAssignments: {},
    globalWidgets: [],
  },
  currentIndex: 0,
  activeProfileId: null,
  widgetStates: {},
  filePath: null,
  cloudFile: null,
  isDirty: true,
}

/** Words of a programme that isn't in the editor belong to that one, wherever it is kept. */
export async function keepLateSermon(
  id: string,
  { mark, slideId: _slideId, draftId: _draftId, ...words }: SermonSavePayload,
  shared: SharedSermon | undefined,
): Promise<void> {
  const take = <Copy extends WorkingCopy>(copy: Copy): Copy => {
    const put = putSermon(id, words, shared, copy.document.program)
    return { ...copy, document: { ...copy.document, ...put(copy.document) } }
  }
  // The operator is just being asked about it.
  const { unsavedWork } = useFileState.getState()
  const asked = unsavedWork.find(({ copy, isSetAside }) => copy.mark === mark && !isSetAside)
  if (asked) {
    const withWords = { ...asked, copy: take(asked.copy) }
    useFileState.setState({ unsavedWork: unsavedWork.with(unsavedWork.indexOf(asked), withWords) })
    return
  }
  // It had nothing in it when it left, or has gone for good: then the sermon comes back alone.
  if (!(await changeSetAside(mark, take))) keepAside(take({ ...EMPTY, mark }), true)
}
