import { createHmac } from 'node:crypto'
import type { Request } from 'express'
import type { Platform } from '../platform'
import { isSameSecret } from './tokens'

export const PROGRAM_HEADER = 'x-selvane-program'

/**
 * Others at this computer reach the services, too. If everyone could approve a code, they could sign in as anybody,
 * so the approval page asks for a key, and only the program gets an address that has it.
 */
const keyFor = ({ programSecret }: Platform, userCode: string) =>
  createHmac('sha256', programSecret).update(userCode).digest('base64url')

/** Where the person who sent this request can approve the code. */
export function approvalAddress(platform: Platform, userCode: string, request: Request): string {
  const isProgram = isSameSecret(request.get(PROGRAM_HEADER) ?? '', platform.programSecret)
  const query = new URLSearchParams({ code: userCode, ...(isProgram && { key: keyFor(platform, userCode) }) })
  return `${platform.url}/device?${query}`
}

export const isApprovalKey = (platform: Platform, userCode: string, key: string) =>
  isSameSecret(key, keyFor(platform, userCode))
