import { createHmac } from 'node:crypto'
import type { Request } from 'express'
import type { Platform } from '../platform'
import { normaliseUserCode } from './devices'
import { isSameSecret } from './tokens'

export const APP_HEADER = 'x-selvane-program'

/** Nothing that is easily misread: where no browser opens by itself, people type the address that has the key. */
const KEY_LETTERS = 'BCDFGHJKMNPQRTVWXZ2345679'
/** Too many to be guessed in the few minutes that a code lives. */
const KEY_LENGTH = 12

/**
 * Others at this computer reach the services, too. If everyone could approve a code, they could sign in as anybody,
 * so the approval page asks for a key, and only the app gets an address that has it.
 */
const keyFor = ({ appSecret }: Platform, userCode: string) =>
  [...createHmac('sha256', appSecret).update(userCode).digest().subarray(0, KEY_LENGTH)]
    .map((byte) => KEY_LETTERS[byte % KEY_LETTERS.length])
    .join('')

/** Where the person who sent this request can approve the code. */
export function approvalAddress(platform: Platform, userCode: string, request: Request): string {
  const isApp = isSameSecret(request.get(APP_HEADER) ?? '', platform.appSecret)
  if (!isApp) return `${platform.url}/device?${new URLSearchParams({ code: userCode })}`
  const key = keyFor(platform, userCode).replace(/....(?=.)/g, '$&-')
  return `${platform.url}/device/${userCode}-${key}`
}

/** The code and its key out of such an address, however it was typed. */
export function readApprovalAddress(typed: string): { code: string; key: string } {
  const letters = typed.toUpperCase().replace(/[^A-Z0-9]/g, '')
  return { code: normaliseUserCode(letters.slice(0, -KEY_LENGTH)), key: letters.slice(-KEY_LENGTH) }
}

export const isApprovalKey = (platform: Platform, userCode: string, key: string) =>
  isSameSecret(key, keyFor(platform, userCode))
