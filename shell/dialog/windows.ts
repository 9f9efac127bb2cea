/*
 * Shows file dialogs on Windows with a PowerShell script that uses Windows Forms. `chooseFiles`
 * encodes the script for the command line and passes the request as JSON in an environment
 * variable. The script shows a folder, save or open dialog above a topmost owner and prints the
 * chosen paths, one to a line.
 */
import type { FileRequest, SystemDialogs } from './requests'
import { lines, run } from './run'

// The request comes in the environment and is read as data, never as part of the script.
const fileScript = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = [Text.Encoding]::UTF8
Add-Type -AssemblyName System.Windows.Forms
$request = $env:SHELL_DIALOG_REQUEST | ConvertFrom-Json
$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
if ($request.wantsFolder) {
  $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
  $dialog.Description = $request.title
  $dialog.SelectedPath = $request.folder
} else {
  if ($request.kind -eq 'save') { $dialog = New-Object System.Windows.Forms.SaveFileDialog }
  else { $dialog = New-Object System.Windows.Forms.OpenFileDialog; $dialog.Multiselect = $request.allowsSeveral }
  $dialog.Title = $request.title
  $dialog.InitialDirectory = $request.folder
  $dialog.FileName = $request.name
  $dialog.Filter = $request.filter
}
if ($dialog.ShowDialog($owner) -eq [System.Windows.Forms.DialogResult]::OK) {
  if ($request.wantsFolder) { $dialog.SelectedPath } else { $dialog.FileNames }
}
`

function filterText({ filters }: FileRequest): string {
  return filters
    .map(({ name, extensions }) => {
      // Images with `png` and `jpg` become `Images|*.png;*.jpg`, the pairs of name and patterns
      // that Windows Forms expects.
      const patterns = extensions.map((extension) => (extension === '*' ? '*.*' : `*.${extension}`)).join(';')
      // A bar would end the name.
      return `${name.replaceAll('|', ' ')}|${patterns}`
    })
    .join('|')
}

export const windowsDialogs: SystemDialogs = {
  async chooseFiles(request) {
    // `-EncodedCommand` takes Base64 of UTF-16LE text, which spares the script's quotes and line
    // breaks any escaping.
    const script = Buffer.from(fileScript, 'utf16le').toString('base64')
    const data = JSON.stringify({ ...request, filter: filterText(request) })
    // Windows Forms dialogs need the single-threaded apartment of `-STA`. A user's profile could
    // print lines that would pass for paths.
    const args = ['-NoProfile', '-STA', '-EncodedCommand', script]
    const ended = await run('powershell.exe', args, { SHELL_DIALOG_REQUEST: data })
    // A cancelled dialog prints nothing and still ends with 0, which gives an empty list.
    return ended?.code === 0 ? lines(ended.output) : undefined
  },

  // The system's message box has fixed button texts.
  showMessage: async () => undefined,
}
