import { church, openOutputs, sermonDesk, updater, workingCopy } from './contract'
import type { LastingPush, Push } from './contract/rows'
import type { Sender } from './handlers'

const rows = { ...church, ...updater, ...workingCopy, ...sermonDesk, ...openOutputs }
type Rows = typeof rows

/** The subscriptions of pages: whatever a page can hear is pushed under the name it subscribes with. */
export type PushName = {
  [Name in keyof Rows]: Rows[Name]['kind'] extends 'push' | 'lasting-push' ? Name : never
}[keyof Rows]

export type PushPayload<Name extends PushName> =
  Rows[Name] extends Push<infer Payload>
    ? Payload
    : Rows[Name] extends LastingPush<infer Payload>
      ? Payload
      : never

const channelOf = (name: PushName): string => rows[name].channel

/** Tells one page; false when there is none any more. */
export function push<Name extends PushName>(
  page: Sender | null | undefined,
  name: Name,
  ...payload: PushPayload<Name>
): boolean {
  if (!page || page.isDestroyed()) return false
  page.send(channelOf(name), ...payload)
  return true
}
