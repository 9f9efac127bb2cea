import { app } from '../shell'
import { resourcesFolder } from './page-locations'

interface DataFolders {
  /** where this user's files are kept */
  readonly userData: string
  /** what ships with the program */
  readonly resources: string
}

let ownFolders: Partial<DataFolders> = {}

/** Tests and measurements work in folders of their own; without this the program's real ones are used. */
export function setDataFolders(folders: Partial<DataFolders>): void {
  ownFolders = folders
}

export const getUserDataPath = () => ownFolders.userData ?? app.getPath('userData')

export const getResourcePath = () => ownFolders.resources ?? resourcesFolder
