import type {
  AuthAPI,
  ChurchAPI,
  Environment,
  FilesAPI,
  OpenOutputsAPI,
  SecretsAPI,
  SermonDeskAPI,
  SyncAPI,
  UpdaterAPI,
  WorkingCopyAPI,
} from '../../bridge/page-bridge'

// The bridge puts these into every window of the program; a phone's browser has none of them.
declare global {
  var church: ChurchAPI
  var sync: SyncAPI
  var authAPI: AuthAPI
  /** Missing in a build without updates. */
  var updater: UpdaterAPI | undefined
  var secrets: SecretsAPI
  var files: FilesAPI
  var environment: Environment
  var workingCopy: WorkingCopyAPI
  var openOutputs: OpenOutputsAPI
  var sermonDesk: SermonDeskAPI
}
