/*
 * Edits who serves in which role with one file. The stored assignments are asked for as a flat
 * list, grouped by role for the table, and flattened again to be sent as a whole on saving. Until
 * they have arrived, people is undefined, which keeps the table hidden and the save button
 * disabled.
 */
import { Modal, Spin } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { type ServingPerson, serviceRoles } from '../../../../bridge/platform/teams'
import { askPlatform } from '../../../cloud/ask-platform'
import { usePlatformChange } from '../../../cloud/use-platform-change'
import { EmptyNotice } from '../../../ui/EmptyNotice'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../../ui/escape-chain'
import { useWhileShown } from '../../../ui/use-while-shown'
import { useMemberOptions, withServing } from './members'
import { RoleTable } from './RoleTable'
import { flattenAssignments, groupByRole, type RolePeople } from './role-people'
import { useWorshipRoles } from './use-worship-roles'

interface FileRoleAssignmentModalProps {
  readonly open: boolean
  readonly spaceId: string
  readonly teamId: string
  readonly fileId: string
  readonly fileName: string
  onClose(): void
  onSaved(): void
}

/** Records who served in which role with one programme. */
export function FileRoleAssignmentModal(props: FileRoleAssignmentModalProps) {
  const { open, spaceId, teamId, fileId, fileName, onClose, onSaved } = props
  const { t } = useTranslation('common')
  const { allRoles, loading } = useWorshipRoles(teamId)
  const members = useMemberOptions(teamId, open)
  // Undefined means that the assignments aren't known yet; an empty map means that nobody serves.
  const [people, setPeople] = useState<RolePeople>()
  // The list as it was loaded. Picks in the table change only people, so those who stood in it at
  // the start still go into the options.
  const [serving, setServing] = useState<readonly ServingPerson[]>([])
  /** why nobody knows who serves: saved from empty pickers, the list would lose everybody who stands in it */
  const [failure, setFailure] = useState<string>()
  const { isBusy, change } = usePlatformChange()
  const finish = useWhileShown(onClose)
  useEscapeToClose(open, onClose, ESCAPE_PRIORITY.MODAL)

  useEffect(() => {
    // A late answer for another file must not get in: its people would be saved under the fileId
    // that is open now.
    let isCurrent = true
    setPeople(undefined)
    askPlatform(serviceRoles.ofFile, { spaceId, fileId }).then(
      (reply) => {
        if (!isCurrent) return
        // A reply without assignments gives an empty table that can be filled.
        const assignments = reply?.assignments ?? []
        setServing(assignments)
        setPeople(groupByRole(assignments))
      },
      (error) => isCurrent && setFailure((error as Partial<Error>).message || t('fileList.loadFailedShort')),
    )
    // React calls this before the effect runs for another file and when the dialog is unmounted.
    return () => {
      isCurrent = false
    }
  }, [spaceId, fileId, t])

  const save = async () => {
    const isSaved = await change({
      request: () =>
        askPlatform(
          serviceRoles.setForFile,
          { spaceId, fileId },
          { assignments: flattenAssignments(people ?? new Map()) },
        ),
      success: t('fileList.rolesSaved'),
      failure: t('fileList.rolesSaveFailed'),
    })
    // After a failure the dialog stays open with all picks, so saving can be tried again.
    if (!isSaved) return
    onSaved()
    finish()
  }
  // The failure is looked at first: after one, people stays undefined, and the spinner would turn
  // for ever.
  return (
    <Modal
      centered
      destroyOnHidden
      width={560}
      open={open}
      title={t('fileList.roleAssignmentTitle', { fileName })}
      okText={t('save')}
      cancelText={t('cancel')}
      okButtonProps={{ disabled: !people, loading: isBusy }}
      onOk={save}
      onCancel={onClose}
    >
      {failure ? (
        <EmptyNotice text={failure} />
      ) : loading || members.isLoading || !people ? (
        <Spin style={{ display: 'block', margin: '40px auto' }} />
      ) : (
        <>
          <p>{t('fileList.roleAssignmentDesc')}</p>
          <RoleTable
            roles={allRoles}
            people={people}
            options={withServing(members.options, serving)}
            headings={{
              role: t('fileList.roleName'),
              people: t('fileList.assignedMembers'),
              placeholder: t('fileList.selectMembers'),
            }}
            onChange={setPeople}
          />
        </>
      )}
    </Modal>
  )
}
