import type { AuthState, ProgramMark, WorkingCopy } from '../bridge/records'
import { getAuthState, getKnownAuthState } from './cloud/auth'

/** By the mark of the programme. */
const owners = new Map<ProgramMark, string>()

/**
 * Unsaved words in a cloud file belong to whoever was signed in over them. A colleague who goes on with the file has its
 * lock; a stranger who signs in on this computer has nothing of it. What has no file in the cloud belongs to the
 * computer, as files do.
 */
export function noteOwner({ mark, cloudFile }: WorkingCopy): void {
  const user = getKnownAuthState()?.user?.id ?? cloudFile?.lock?.lockedBy.id
  if (!cloudFile) owners.delete(mark)
  else if (user && (!owners.has(mark) || cloudFile.lock?.lockedBy.id === user)) owners.set(mark, user)
}

export const findOwner = (mark: ProgramMark): string | undefined => owners.get(mark)

type Reader = (owner: string | undefined) => boolean

/** Whoever is signed in may read what belongs to them, and to nobody. */
const readerOf =
  (state: AuthState | undefined): Reader =>
  (owner) =>
    owner === undefined || owner === state?.user?.id

export const knowReader = async (): Promise<Reader> => readerOf(await getAuthState())

/** The same at once, for words that can't wait until the system's secret store gives the sign-in out. */
export const findReader = (): Reader => readerOf(getKnownAuthState())
