import { combineMarkdown, normaliseManuscript, splitMarkdown } from '../manuscript/manuscript'
import { sermonAPI } from '../system/sermon'
import { useSermon } from './sermon-document'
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

/** false when nobody chose a place */
export async function exportMarkdown(): Promise<boolean> {
  const { item, meta, body, manuscriptFilePath } = useSermon.getState()
  const path = await sermonAPI.saveMarkdown(combineMarkdown(meta, body), manuscriptFilePath)
  if (path && useSermon.getState().item === item) useSermon.setState({ manuscriptFilePath: path })
  return path !== null
}
