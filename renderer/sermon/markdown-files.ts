import { combineMarkdown, normaliseManuscript, splitMarkdown } from '../manuscript/manuscript'
import { areNeighbours } from '../manuscript/pictures'
import { sermonAPI } from '../system/sermon'
import { nameWholeAddresses } from './blocks/whole-addresses'
import { describeSermon, useSermon } from './sermon-document'
import { NO_HEADING, replaceText } from './writing'

/** false when nobody chose a file */
export async function openMarkdown(): Promise<boolean> {
  const { item } = useSermon.getState()
  const file = await sermonAPI.openMarkdown()
  // Another sermon may have come in while the dialog was open.
  if (!file || useSermon.getState().item !== item) return false
  const { meta, body } = splitMarkdown(normaliseManuscript(file.content))
  replaceText(body, { ...NO_HEADING, ...meta, manuscriptFilePath: file.filePath })
  return true
}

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
