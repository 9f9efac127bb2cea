import { App } from 'antd'
import { useTranslation } from 'react-i18next'
import { teams } from '../../../bridge/platform/teams'
import type { SpaceInfo } from '../../../bridge/records'
import { askPlatform } from '../../cloud/ask-platform'
import { useAuthStore } from '../../cloud/auth'

/** Founding, renaming, leaving and deleting teams. Each answers whether the platform has done it. */
export function useTeamActions() {
  const { t } = useTranslation('common')
  const { message } = App.useApp()

  /** `finish` follows the success; what fails there is told too, but takes nothing back. */
  async function act<Reply>(
    request: () => Promise<Reply | undefined>,
    success: string,
    failure: string,
    finish: (reply: Reply) => Promise<void> = () => useAuthStore.getState().loadSpaces(),
  ): Promise<boolean> {
    const tell = (error: Partial<Error>) => void message.error(error.message || failure)
    try {
      const reply = await request()
      if (reply === undefined) return false
      message.success(success)
      finish(reply).catch(tell)
      return true
    } catch (error) {
      tell(error as Error)
      return false
    }
  }

  return {
    createTeam: (name: string) =>
      act(
        () => askPlatform(teams.create, {}, { name }),
        t('team.created'),
        t('team.createFailed'),
        async ({ spaceId }) => {
          const { loadSpaces, setCurrentSpace } = useAuthStore.getState()
          await loadSpaces()
          if (spaceId) setCurrentSpace(spaceId)
        },
      ),
    renameTeam: async ({ teamId }: SpaceInfo, name: string) =>
      teamId !== undefined &&
      act(
        () => askPlatform(teams.rename, { teamId }, { name }),
        t('team.renamed'),
        t('team.renameFailed'),
        // The new name has been taken over there already; this window learns it with the next look.
        () =>
          useAuthStore
            .getState()
            .loadSpaces()
            .catch(() => {}),
      ),
    deleteTeam: async ({ teamId }: SpaceInfo) =>
      teamId !== undefined &&
      act(() => askPlatform(teams.delete, { teamId }), t('team.deleted'), t('deleteFailed')),
    leaveTeam: async ({ teamId }: SpaceInfo) => {
      const userId = useAuthStore.getState().user?.id
      if (teamId === undefined || !userId) return false
      return act(
        () => askPlatform(teams.removeMember, { teamId, userId }),
        t('team.left'),
        t('team.leaveFailed'),
      )
    },
  }
}
