import type { CloudFile } from '../../../../bridge/platform/files'
import type { LocalUploadRecord } from '../uploads/local-upload'

export type FileRow = CloudFile | LocalUploadRecord

/** Files of the type "other" show only under "all". */
export type FileFilter = 'all' | 'qz' | 'image' | 'video'

/** What is still being sent stands first, also in the place of the file that it becomes. */
export const mergeRows = (
  files: readonly CloudFile[],
  uploads: ReadonlyMap<string, LocalUploadRecord>,
): readonly FileRow[] => [...uploads.values(), ...files.filter(({ id }) => !uploads.has(id))]

export function filterRows(rows: readonly FileRow[], search: string, filter: FileFilter): FileRow[] {
  const wanted = search.toLowerCase()
  return rows.filter(
    ({ name, type }) => name.toLowerCase().includes(wanted) && (filter === 'all' || type === filter),
  )
}
