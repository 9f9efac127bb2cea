import { accounts } from './accounts'
import type { Domain } from './platform'
import { spaces } from './spaces'
import { teams } from './teams'
import { webService } from './web'

/** In the order in which their tables refer to each other. */
export const domains: readonly Domain[] = [accounts, teams, spaces, webService]
