import { App } from 'antd'
import { teams } from '../../../bridge/platform/teams'
import type { SpaceInfo } from '../../../bridge/records'
import { askPlatform } from '../../cloud/ask-platform'
import { useAuthStore } from '../../cloud/auth'

/** Founding, renaming, leaving and deleting teams. Each answers whether the platform has done it. */
export function useTeamActions() {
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
        '团队已创建',
        '创建团队失败',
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
        '团队已重命名',
        '重命名失败',
        // The new name has been taken over there already; this window learns it with the next look.
        () =>
          useAuthStore
            .getState()
            .loadSpaces()
            .catch(() => {}),
      ),
    deleteTeam: async ({ teamId }: SpaceInfo) =>
      teamId !== undefined && act(() => askPlatform(teams.delete, { teamId }), '团队已删除', '删除失败'),
    leaveTeam: async ({ teamId }: SpaceInfo) => {
      const userId = useAuthStore.getState().user?.id
      if (teamId === undefined || !userId) return false
      return act(() => askPlatform(teams.removeMember, { teamId, userId }), '已退出团队', '退出失败')
    },
  }
}
