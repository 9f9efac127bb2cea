import { useCallback, useEffect, useState } from 'react'
import { serviceRoles } from '../../../../bridge/platform/teams'
import { askPlatform } from '../../../cloud/ask-platform'
import type { FileRoleEntry } from './WorshipRoleTags'

export type FileRoles = Readonly<Record<string, readonly FileRoleEntry[]>>

/** Who served with which file of a team's space, by file id. */
export function useFileRoles(spaceId: string, teamId: string | undefined) {
  const [fileRoles, setFileRoles] = useState<FileRoles>({})
  const loadFileRoles = useCallback(async () => {
    if (!teamId) return
    // The files are good to use without it.
    const reply = await askPlatform(serviceRoles.ofFiles, { spaceId }).catch(() => undefined)
    if (reply) setFileRoles(reply.summary)
  }, [spaceId, teamId])
  useEffect(() => void loadFileRoles(), [loadFileRoles])
  return { fileRoles, loadFileRoles }
}
