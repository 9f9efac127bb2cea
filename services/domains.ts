import { accounts } from './accounts'
import { spaceBackgrounds } from './backgrounds/of-spaces'
import { publishedBackgrounds } from './backgrounds/published'
import { bibles } from './bibles'
import { files } from './files'
import type { Domain } from './platform'
import { schedule } from './schedule'
import { sharedFiles } from './shared-files'
import { spaces } from './spaces'
import { storage } from './storage'
import { teams } from './teams'
import { serviceRoles } from './teams/service-roles'
import { updates } from './updates'
import { usage } from './usage'
import { users } from './users'
import { invitations } from './users/invitations'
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
  serviceRoles,
  schedule,
  sharedFiles,
  spaceBackgrounds,
  publishedBackgrounds,
  bibles,
  webService,
  songs,
  invitations,
  updates,
  usage,
  website,
]
