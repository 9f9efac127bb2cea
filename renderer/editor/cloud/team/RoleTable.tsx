/*
 * Draws one multiple-choice list for each role and keeps no state of its own. The chosen people
 * come in as a map from role id to user ids. A change in one list goes through withPeople, which
 * copies the map with that entry replaced, or dropped when the list is empty, and the copy goes to
 * onChange. The lists show only what the props say, so the owner has to pass the new map back for
 * a choice to appear.
 */
import { WarningFilled } from '@ant-design/icons'
import { Tag } from 'antd'
import { Select } from '../../../ui/popups'
import { type RolePeople, withPeople } from './role-people'
import type { WorshipRole } from './roles'
import styles from './roles.module.css'

interface RoleTableProps {
  readonly roles: readonly WorshipRole[]
  /**
   * A role without an entry here gets an empty list.
   */
  readonly people: RolePeople
  /**
   * Each value has to be a user id, as the same string is looked up in people and in unavailable.
   */
  readonly options: readonly { readonly value: string; readonly label: string }[]
  readonly headings: { readonly role: string; readonly people: string; readonly placeholder: string }
  readonly isLoading?: boolean
  /** people who have said that they can't, by user id */
  readonly unavailable?: ReadonlySet<string>
  /**
   * Receives the whole map, with the other roles as they were, so the owner can store it without
   * merging.
   */
  onChange(people: RolePeople): void
}

/** A row for each role, with the people who serve in it. */
export function RoleTable({
  roles,
  people,
  options,
  headings,
  isLoading,
  unavailable,
  onChange,
}: RoleTableProps) {
  return (
    <div className={styles.table}>
      <span>{headings.role}</span>
      <span>{headings.people}</span>
      {roles.map(({ id, name, color }) => (
        <div key={id}>
          <Tag color={color} variant="filled">
            {name}
          </Tag>
          <Select
            allowClear
            mode="multiple"
            aria-label={name}
            placeholder={headings.placeholder}
            loading={isLoading}
            optionFilterProp="label"
            options={[...options]}
            value={[...(people.get(id) ?? [])]}
            onChange={(userIds) => onChange(withPeople(people, id, userIds))}
            tagRender={({ value, label, onClose }) => (
              <Tag
                closable
                variant="filled"
                color={unavailable?.has(value) ? 'red' : 'default'}
                icon={unavailable?.has(value) && <WarningFilled aria-hidden />}
                onClose={onClose}
                // The list would open under the pointer that takes somebody out.
                onMouseDown={(event) => event.stopPropagation()}
              >
                {label}
              </Tag>
            )}
          />
        </div>
      ))}
    </div>
  )
}
