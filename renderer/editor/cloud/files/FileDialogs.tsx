/*
 * Turns the one task the file list has at the moment into the dialog that belongs to it. The list
 * owns the task and clears it through onClose; the dialogs report what they changed through
 * separate callbacks, so the list can reload just the files or just the roles. Since there is one
 * task at a time, two of these dialogs are never open together.
 */
import type { CloudFile } from '../../../../bridge/platform/files'
import type { OpenInEditor } from '../open/use-open-in-editor'
import { FileRoleAssignmentModal } from '../team/FileRoleAssignmentModal'
import { MoveToSpaceModal } from './MoveToSpaceModal'
import { RenameDialog } from './RenameDialog'
import { VersionHistory } from './VersionHistory'

/** What somebody is doing with files of the list, in a dialog of its own. */
export type FileTask =
  | { readonly kind: 'roles' | 'versions' | 'rename'; readonly file: CloudFile }
  | { readonly kind: 'transfer'; readonly files: readonly CloudFile[] }

interface FileDialogsProps {
  /**
   * Null while nothing is being done, which ends in the default case below.
   */
  readonly task: FileTask | null
  readonly spaceId: string
  /** of a team's space */
  readonly teamId?: string
  readonly onOpenInEditor: OpenInEditor
  readonly onClose: () => void
  /**
   * Shared by renaming and the version history, since both change what the list shows of a file.
   */
  readonly onChanged: () => void
  readonly onRolesChanged: () => void
  readonly onTransferred: () => void
}

export function FileDialogs({ task, spaceId, teamId, onClose, ...handlers }: FileDialogsProps) {
  const { onOpenInEditor, onChanged, onRolesChanged, onTransferred } = handlers
  switch (task?.kind) {
    case 'roles':
      // Roles belong to a team. Without a team id this gives false, which React draws as nothing.
      return (
        teamId !== undefined && (
          <FileRoleAssignmentModal
            open
            spaceId={spaceId}
            teamId={teamId}
            fileId={task.file.id}
            fileName={task.file.name}
            onClose={onClose}
            onSaved={onRolesChanged}
          />
        )
      )
    case 'versions':
      // The key ties the dialog's state to the file: a task for another file mounts a new history
      // instead of showing the former file's state.
      return (
        <VersionHistory
          key={task.file.id}
          spaceId={spaceId}
          file={task.file}
          onOpenInEditor={onOpenInEditor}
          onClose={onClose}
          onRefresh={onChanged}
        />
      )
    case 'rename':
      return <RenameDialog spaceId={spaceId} file={task.file} onRenamed={onChanged} onClose={onClose} />
    case 'transfer':
      // The ticked ones may have been deleted by somebody else.
      return (
        task.files.length > 0 && (
          <MoveToSpaceModal
            spaceId={spaceId}
            files={task.files}
            onClose={onClose}
            onSuccess={onTransferred}
          />
        )
      )
    default:
      return null
  }
}
