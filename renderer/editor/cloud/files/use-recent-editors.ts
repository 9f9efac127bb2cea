import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { files } from '../../../../bridge/platform/files'
import type { PlatformProfile } from '../../../../bridge/platform/teams'
import { askPlatform } from '../../../cloud/ask-platform'
import { pickSingleProfile } from './records'

const MAX_EDITORS = 5

export interface RecentEditor {
  readonly id: string
  readonly displayName: string
  readonly avatarUrl: string | null
  /** ISO 8601 */
  readonly updatedAt: string
}

/** What the platform says of a version, newest first. */
interface VersionAuthor {
  readonly created_by?: string
  readonly created_at: string
  readonly profiles?: PlatformProfile | readonly PlatformProfile[] | null
}

/** The last people who saved the file, each once. */
export function listRecentEditors(
  versions: readonly VersionAuthor[],
  unknownUser: string,
): readonly RecentEditor[] {
  const editors = new Map<string, RecentEditor>()
  for (const { created_by: id, created_at: updatedAt, profiles } of versions) {
    if (!id || editors.has(id)) continue
    const profile = pickSingleProfile(profiles)
    const avatarUrl = profile?.avatar_url ?? null
    editors.set(id, { id, displayName: profile?.display_name || unknownUser, avatarUrl, updatedAt })
    if (editors.size === MAX_EDITORS) break
  }
  return [...editors.values()]
}

/** Asked for once per file, when somebody points at its updater. Undefined while they aren't known. */
export function useRecentEditors(spaceId: string) {
  const { t } = useTranslation('common')
  const [editors, setEditors] = useState<Readonly<Record<string, readonly RecentEditor[]>>>({})
  const asked = useRef(new Set<string>())

  const loadRecentEditors = async (fileId: string) => {
    if (asked.current.has(fileId)) return
    asked.current.add(fileId)
    const reply = await askPlatform(files.versions, { spaceId, fileId }).catch(() => ({ versions: [] }))
    if (reply) {
      const found = listRecentEditors(reply.versions, t('unknownUser'))
      setEditors((known) => ({ ...known, [fileId]: found }))
    } else {
      // Nobody was signed in: the next time it may work.
      asked.current.delete(fileId)
    }
  }
  return { editors, loadRecentEditors }
}
