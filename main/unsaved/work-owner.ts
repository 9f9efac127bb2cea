import type { AuthState, ProgramMark, WorkingCopy } from '../../bridge/records'
import { getAuthState, getKnownAuthState } from '../cloud/auth'

/**
 * The id of an account, and its e-mail: a platform that was restored from a backup older than the account gives the same
 * person a new id. Earlier runs have left the id alone, and a lock tells no more either.
 */
export type Owner = string | readonly string[]

/** By the mark of the programme. */
const owners = new Map<ProgramMark, Owner>()

const namesOf = ({ id, email }: NonNullable<AuthState['user']>): readonly string[] =>
  email ? [id, email.toLowerCase()] : [id]

/**
 * Unsaved words in a cloud file belong to whoever was signed in over them. A colleague who goes on with the file has its
 * lock; a stranger who signs in on this computer has nothing of it. What has no file in the cloud belongs to the
 * computer, as files do.
 */
export function noteOwner({ mark, cloudFile }: WorkingCopy): void {
  const user = getKnownAuthState()?.user
  const holder = cloudFile?.lock?.lockedBy.id
  const known = owners.get(mark)
  if (!cloudFile) owners.delete(mark)
  else if (user && (!known || holder === user.id)) owners.set(mark, namesOf(user))
  // After a sign-out the lock is still there, and knows less of the same person.
  else if (!user && holder && ![known].flat().includes(holder)) owners.set(mark, holder)
}

export const findOwner = (mark: ProgramMark): Owner | undefined => owners.get(mark)

/** Versions that named no owner have left the lock at least. */
export const findOwnerOfLeft = (owner: Owner | undefined, { cloudFile }: WorkingCopy): Owner | undefined =>
  owner ?? cloudFile?.lock?.lockedBy.id

type Reader = (owner: Owner | undefined) => boolean

const namesOfReader = (state: AuthState | undefined) => (state?.user ? namesOf(state.user) : [])

/** Whoever is signed in may read what belongs to them, and to nobody. */
function readerOf(state: AuthState | undefined): Reader {
  const names = namesOfReader(state)
  return (owner) => owner === undefined || [owner].flat().some((name) => names.includes(name))
}

export const knowReaderNames = async () => namesOfReader(await getAuthState())

export const knowReader = async (): Promise<Reader> => readerOf(await getAuthState())

/** The same at once, for words that can't wait until the system's secret store gives the sign-in out. */
export const findReader = (): Reader => readerOf(getKnownAuthState())
