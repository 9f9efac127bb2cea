import type { WorkingCopy } from '../../bridge/records'

let open: WorkingCopy | undefined

/** The editor tells of every change within a moment. */
export function noteOpenProgram(copy: WorkingCopy): void {
  open = copy
}

export const getOpenProgram = (): WorkingCopy | undefined => open

/** Whether an item, a style or an unfinished item shows this file, by the name under which programmes know it. */
export const isShownInProgram = (path: string): boolean =>
  open !== undefined && JSON.stringify(open).includes(JSON.stringify(path).slice(1, -1))
