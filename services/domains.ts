import { accounts } from './accounts'
import { files } from './files'
import type { Domain } from './platform'
import { spaces } from './spaces'
import { storage } from './storage'
import { teams } from './teams'
import { users } from './users'
import { webService } from './web'
import { songs } from './web/songs'
import { website } from './website'

/** In the order in which their tables refer to each other. */
export const domains: readonly Domain[] = [
  accounts,
  users,
  teams,
  spaces,
  storage,
  files,
  webService,
  songs,
  website,
]
