/*
 * Renders a picker for the assistant's role with a hint on the chosen one, and a row of tags on
 * the sermon and the model. The picker keeps no state: roleId comes from the caller, who hears of
 * a choice through onChoose and has to pass the new id back before the selection moves. Icon, name
 * and hint are all looked up by that same id. The tags remember one thing, the passage whose
 * references were unfolded.
 */
import { BulbOutlined, CompassOutlined, EditOutlined, HeartOutlined } from '@ant-design/icons'
import { Segmented, Tooltip } from 'antd'
import { type ReactNode, useState } from 'react'
import type { SermonMeta } from '../../../bridge/records'
import { getPreachingTypeInfo } from '../preaching/preaching-types'
import { splitScriptureReferences } from './reply'
import { AI_ROLES, type AIRoleId, getAIRole, ROLE_TOP_HINTS } from './roles'
import styles from './Surroundings.module.css'

/** How the roles are told apart at a glance. */
const ROLE_VISUALS: Readonly<Record<AIRoleId, ReactNode>> = {
  companion: <CompassOutlined aria-hidden className={`${styles.accent} role-companion`} />,
  advisor: <BulbOutlined aria-hidden className={`${styles.accent} role-advisor`} />,
  devotional: <HeartOutlined aria-hidden className={`${styles.accent} role-devotional`} />,
  assistant: <EditOutlined aria-hidden className={`${styles.accent} role-assistant`} />,
}

interface RoleChoiceProps {
  readonly roleId: AIRoleId
  onChoose(roleId: AIRoleId): void
}

export function RoleChoice({ roleId, onChoose }: RoleChoiceProps) {
  const { summary, bestFor } = ROLE_TOP_HINTS[roleId]
  return (
    <>
      <Segmented<AIRoleId>
        block
        className={styles.roles}
        aria-label="助手角色"
        value={roleId}
        options={AI_ROLES.map(({ id, name, description }) => ({
          value: id,
          label: (
            <Tooltip title={description}>
              <span className={styles.role}>
                {ROLE_VISUALS[id]}
                {name}
              </span>
            </Tooltip>
          ),
        }))}
        onChange={onChoose}
      />
      <div className={styles.guide}>
        <p className={styles.bestFor} title={bestFor}>
          {ROLE_VISUALS[roleId]} <b>{getAIRole(roleId).name}</b> 适合：{bestFor}
        </p>
        <p>{summary}</p>
      </div>
    </>
  )
}

/**
 * With five references three are shown, and the button reads "+2 更多".
 */
const MAX_VISIBLE_SCRIPTURE_TAGS = 3

interface ContextTagsProps {
  readonly meta: SermonMeta
  readonly provider: string
  /**
   * Null or an empty string leaves its tag out.
   */
  readonly reasoning: string | null
}

/** What the assistant knows of the sermon, and who it is. */
export function ContextTags({ meta, provider, reasoning }: ContextTagsProps) {
  // A missing passage gives an empty list, so neither reference tags nor the button appear.
  const references = splitScriptureReferences(meta.scripture)
  // All are shown for this passage only: another one begins folded again.
  const [unfolded, setUnfolded] = useState<string>()
  // Comparing with the present passage folds the tags in the very render in which it changes,
  // without an effect to reset the state. The check for undefined is needed because a sermon
  // without a passage would otherwise equal the initial state and count as unfolded.
  const showsAll = unfolded !== undefined && unfolded === meta.scripture
  // Counted against the limit even when all are shown, so the button stays there to fold them
  // again. Up to three references give zero or less, and no button.
  const hidden = references.length - MAX_VISIBLE_SCRIPTURE_TAGS
  return (
    <div className={styles.tags}>
      {references.slice(0, showsAll ? undefined : MAX_VISIBLE_SCRIPTURE_TAGS).map((reference, index) => (
        <Tooltip key={index} title={reference}>
          <span data-tone="blue">{reference}</span>
        </Tooltip>
      ))}
      {hidden > 0 && (
        <button type="button" onClick={() => setUnfolded(showsAll ? undefined : meta.scripture)}>
          {showsAll ? '收起' : `+${hidden} 更多`}
        </button>
      )}
      {meta.preachingType && (
        <span data-tone="green">{getPreachingTypeInfo(meta.preachingType)?.name ?? meta.preachingType}</span>
      )}
      <span title={provider}>{provider}</span>
      {reasoning && <span data-tone="purple">{reasoning}</span>}
    </div>
  )
}
