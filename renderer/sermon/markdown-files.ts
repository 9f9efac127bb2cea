import { readManuscriptFile } from '../manuscript/file'
import { areNeighbours } from '../manuscript/pictures'
import { combineMarkdown, splitMarkdown } from '../program/sermon-text/manuscript'
import { withoutNotesEnd } from '../program/sermon-text/preparation'
import { sermonAPI } from '../system/sermon'
import { nameWholeAddresses } from './blocks/whole-addresses'
import { describeSermon, useSermon } from './sermon-document'
import { NO_HEADING, replaceText } from './writing'

/** null when nobody chose a file. `lacksOpening`: see `readManuscriptFile`. */
export async function openMarkdown(): Promise<{ readonly lacksOpening: boolean } | null> {
  const { item } = useSermon.getState()
  const file = await sermonAPI.openMarkdown()
  // Another sermon may have come in while the dialog was open.
  if (!file || useSermon.getState().item !== item) return null
  const { manuscript, lacksOpening } = readManuscriptFile(file.content)
  const { meta, body } = splitMarkdown(manuscript)
  replaceText(body, { ...NO_HEADING, ...meta, manuscriptFilePath: file.filePath })
  return { lacksOpening }
}

/** Somebody says that what stands above "讲章正文" is no note. */
export const showOpening = () => replaceText(withoutNotesEnd(useSermon.getState().body), {})

/** false when nobody chose a place. The pictures stay where they are, and the file names them so that it finds them. */
export async function exportMarkdown(): Promise<boolean> {
  const sermon = useSermon.getState()
  const { item, meta, body, manuscriptFilePath, picturesBeside = manuscriptFilePath } = sermon
  const elsewhere = combineMarkdown(meta, nameWholeAddresses(body, picturesBeside))
  const path = await sermonAPI.saveMarkdown(describeSermon(sermon).manuscript, manuscriptFilePath, elsewhere)
  if (path && useSermon.getState().item === item) {
    const hasMoved = picturesBeside !== '' && !areNeighbours(path, picturesBeside)
    useSermon.setState({
      manuscriptFilePath: path,
      picturesBeside: hasMoved ? picturesBeside : undefined,
    })
  }
  return path !== null
}
