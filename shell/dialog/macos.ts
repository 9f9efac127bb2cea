/*
 * Shows dialogs on macOS through `osascript`, which runs one of two scripts in JavaScript for
 * Automation. `runScript` hands over the request as JSON; the script parses it, shows the dialog
 * and returns text, either one path to a line or the index of a button. Cancelling makes the
 * script fail, so a code other than 0 is taken as a cancellation.
 */
import type { FileRequest, SystemDialogs } from './requests'
import { lines, run } from './run'

// The request comes as an argument and is read as data, never as part of the script.
const fileScript = `function run([text]) {
  const request = JSON.parse(text)
  const app = Application.currentApplication()
  app.includeStandardAdditions = true
  app.activate()
  const options = { withPrompt: request.title, defaultLocation: Path(request.folder) }
  if (request.kind === 'save') return app.chooseFileName({ ...options, defaultName: request.name }).toString()
  options.multipleSelectionsAllowed = request.allowsSeveral
  if (request.types.length) options.ofType = request.types
  const chosen = request.wantsFolder ? app.chooseFolder(options) : app.chooseFile(options)
  return [].concat(chosen).map(String).join('\\n')
}`

/**
 * Alerts count their buttons from 1, hence the added 1: a `defaultId` of 0 becomes 1. They answer
 * with the text of the button, which is looked up to get back an index from 0.
 */
const messageScript = `function run([text]) {
  const request = JSON.parse(text)
  const app = Application.currentApplication()
  app.includeStandardAdditions = true
  app.activate()
  const answer = app.displayAlert(request.message, {
    message: request.detail,
    as: request.type === 'error' ? 'critical' : request.type === 'warning' ? 'warning' : 'informational',
    buttons: request.buttons,
    defaultButton: request.defaultId + 1,
  })
  return String(request.buttons.indexOf(answer.buttonReturned))
}`

const runScript = (script: string, request: object) =>
  run('osascript', ['-l', 'JavaScript', '-e', script, JSON.stringify(request)])

export const macDialogs: SystemDialogs = {
  async chooseFiles(request: FileRequest) {
    const types = request.filters.flatMap(({ extensions }) => extensions)
    // The extensions of all filters apply together. A single `*` among them empties the list, and
    // the script then sets no restriction.
    const ended = await runScript(fileScript, { ...request, types: types.includes('*') ? [] : types })
    if (!ended) return undefined
    return ended.code === 0 ? lines(ended.output) : []
  },

  async showMessage(request) {
    if (request.buttons.length > 3) return undefined
    const ended = await runScript(messageScript, request)
    if (!ended) return undefined
    return ended.code === 0 ? Number(ended.output) : request.cancelId
  },
}
