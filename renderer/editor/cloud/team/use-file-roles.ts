import { useCallback, useEffect, useState } from 'react'
import { askPlatform, pathOf } from '../../../cloud/ask-platform'
import type { FileRoleEntry } from './WorshipRoleTags'

type FileRoles = Readonly<Record<string, readonly FileRoleEntry[]>>

/** Who served with which file of a team's space, by file id. */
export function useFileRoles(spaceId: string, teamId: string | undefined) {
  const [fileRoles, setFileRoles] = useState<FileRoles>({})
  const loadFileRoles = useCallback(async () => {
    if (!teamId) return
    const reply = await askPlatform<{ readonly summary?: FileRoles }>(
      pathOf('spaces', spaceId, 'file-role-summary'),
      // The files are good to use without it.
    ).catch(() => undefined)
    if (reply) setFileRoles(reply.summary ?? {})
  }, [spaceId, teamId])
  useEffect(() => void loadFileRoles(), [loadFileRoles])
  return { fileRoles, loadFileRoles }
}
