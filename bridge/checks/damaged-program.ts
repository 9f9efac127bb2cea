import { KnownFailure } from '../say'

/** Why a programme can't be opened, in the operator's words. */
export class DamagedProgram extends KnownFailure {}
