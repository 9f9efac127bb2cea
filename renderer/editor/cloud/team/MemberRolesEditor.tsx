/*
 * Edits which roles a member holds and which of them is the main one, and adds or deletes roles of
 * the team. Ticks and stars change only the selection kept here, which is sent as a whole on
 * confirming and lost on cancelling. Adding and deleting a role go to the platform at once and
 * stay even if the dialog is cancelled. The roles themselves come from the owner, who learns of
 * each success through onSaved and has to pass the new list.
 */
import { DeleteOutlined, StarFilled, StarOutlined } from '@ant-design/icons'
import { Button, Checkbox, Input, Modal, Tag } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { type MemberRoleAssignment, serviceRoles } from '../../../../bridge/platform/teams'
import { askPlatform } from '../../../cloud/ask-platform'
import { usePlatformChange } from '../../../cloud/use-platform-change'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../../ui/escape-chain'
import { IconButton } from '../../../ui/IconButton'
import { Popconfirm } from '../../../ui/popups'
import { useWhileShown } from '../../../ui/use-while-shown'
import type { WorshipRole } from './roles'
import styles from './roles.module.css'

interface MemberRolesEditorProps {
  readonly teamId: string
  readonly userId: string
  readonly displayName: string
  readonly currentAssignments: readonly MemberRoleAssignment[]
  readonly allRoles: readonly WorshipRole[]
  readonly open: boolean
  onClose(): void
  onSaved(): void
}

/** A role more, or one less. The first one chosen is the main one; nobody else decides which follows it. */
export function toggleRole(
  selection: readonly MemberRoleAssignment[],
  roleId: string,
): readonly MemberRoleAssignment[] {
  // From an empty selection, choosing A makes it the main role, and B after it is an ordinary one.
  // Taking A away leaves B without the mark, and a C chosen then doesn't get it either, as the
  // selection isn't empty. Only a click on a star names the next one.
  return selection.some((held) => held.roleId === roleId)
    ? selection.filter((held) => held.roleId !== roleId)
    : [...selection, { roleId, isPrimary: selection.length === 0 }]
}

/**
 * Sets the mark on one role and clears it on all others, so there are never two main ones. The
 * roleId has to be in the selection, or none is left marked.
 */
export const setPrimary = (selection: readonly MemberRoleAssignment[], roleId: string) =>
  selection.map((held) => ({ ...held, isPrimary: held.roleId === roleId }))

/** What a member does in services, and the roles that only this team has. */
export function MemberRolesEditor(props: MemberRolesEditorProps) {
  const { teamId, userId, displayName, currentAssignments, allRoles, open, onClose, onSaved } = props
  const { t } = useTranslation('common')
  // Taken over only when the editor is mounted. A list reloaded after onSaved therefore doesn't
  // undo ticks that aren't saved yet, but another member needs a fresh mount.
  const [selection, setSelection] = useState(currentAssignments)
  const [name, setName] = useState('')
  // Saving, adding and deleting each have their own state, so the button of one doesn't show the
  // progress of another.
  const saving = usePlatformChange()
  const finish = useWhileShown(onClose)
  const adding = usePlatformChange()
  const deleting = usePlatformChange()
  useEscapeToClose(open, onClose, ESCAPE_PRIORITY.MODAL)

  const save = async () => {
    const isSaved = await saving.change({
      // The copy turns the readonly list into an ordinary array for the request.
      request: () => askPlatform(serviceRoles.setForMember, { teamId, userId }, { roles: [...selection] }),
      success: t('team.wr_rolesUpdated'),
      failure: t('team.wr_rolesUpdateFailed'),
    })
    // If saving fails, the dialog stays open and keeps the ticks.
    if (!isSaved) return
    onSaved()
    finish()
  }
  const addRole = async () => {
    // Enter in the field doesn't pass through the button, so its disabled and loading states have
    // to be checked here again.
    if (!name.trim() || adding.isBusy) return
    const isAdded = await adding.change({
      request: () => askPlatform(serviceRoles.create, { teamId }, { name: name.trim() }),
      success: t('team.wr_customRoleAdded'),
      failure: t('team.wr_addCustomRoleFailed'),
    })
    if (!isAdded) return
    // Emptied only after a success; a name that was refused stays in the field to be corrected.
    // The new role isn't ticked by this.
    setName('')
    onSaved()
  }
  const deleteRole = async (roleId: string) => {
    const isDeleted = await deleting.change({
      request: () => askPlatform(serviceRoles.delete, { teamId, roleId }),
      success: t('team.wr_customRoleDeleted'),
      failure: t('team.wr_deleteCustomRoleFailed'),
    })
    if (!isDeleted) return
    // The role has to leave the selection too, or confirming would send the id of one that is
    // gone. The update works on the state of that moment, so ticks made during the request are
    // kept.
    setSelection((held) => held.filter((role) => role.roleId !== roleId))
    onSaved()
  }

  // Draws either the preset roles or the team's own. Both can be ticked and starred, but only the
  // team's own get a delete button.
  const rows = (isPreset: boolean) =>
    allRoles
      .filter((role) => role.isPreset === isPreset)
      .map((role) => {
        // Undefined for a role that isn't ticked; such a row has no star, so only a held role can
        // become the main one.
        const held = selection.find(({ roleId }) => roleId === role.id)
        return (
          <div key={role.id} className={styles.role}>
            <Checkbox
              checked={held !== undefined}
              onChange={() => setSelection(toggleRole(selection, role.id))}
            >
              <Tag color={role.color} variant="filled">
                {role.name}
              </Tag>
            </Checkbox>
            {held && (
              <IconButton
                label={t(held.isPrimary ? 'team.wr_isPrimary' : 'team.wr_setPrimary')}
                icon={
                  held.isPrimary ? (
                    <StarFilled aria-hidden style={{ color: '#faad14' }} />
                  ) : (
                    <StarOutlined aria-hidden />
                  )
                }
                onClick={() => setSelection(setPrimary(selection, role.id))}
              />
            )}
            {!isPreset && (
              <Popconfirm
                title={t('team.wr_confirmDeleteCustomRole')}
                okText={t('confirm')}
                cancelText={t('cancel')}
                onConfirm={() => deleteRole(role.id)}
              >
                <Button
                  danger
                  type="text"
                  size="small"
                  aria-label={`${t('delete')} ${role.name}`}
                  icon={<DeleteOutlined aria-hidden />}
                />
              </Popconfirm>
            )}
          </div>
        )
      })
  // Worked out before the dialog is drawn, so that the heading can be left out where a team has no
  // roles of its own.
  const customRoles = rows(false)

  return (
    <Modal
      centered
      open={open}
      title={t('team.wr_editTitle', { name: displayName })}
      okText={t('confirm')}
      cancelText={t('cancel')}
      okButtonProps={{ loading: saving.isBusy }}
      onOk={save}
      onCancel={onClose}
    >
      <h3 className={styles.heading}>{t('team.wr_presetRoles')}</h3>
      {rows(true)}
      {customRoles.length > 0 && <h3 className={styles.heading}>{t('team.wr_customRoles')}</h3>}
      {customRoles}
      <div className={styles.add}>
        <Input
          maxLength={30}
          placeholder={t('team.wr_customRolePlaceholder')}
          value={name}
          onChange={(event) => setName(event.target.value)}
          onPressEnter={(event) => {
            // While an input method is composing, as when typing Chinese, Enter only accepts the
            // suggested characters and must not add a half-written name.
            if (!event.nativeEvent.isComposing) void addRole()
          }}
        />
        <Button disabled={!name.trim()} loading={adding.isBusy} onClick={addRole}>
          {t('team.wr_addRole')}
        </Button>
      </div>
    </Modal>
  )
}
