import type { FailureCode } from '../../bridge/platform/failures'
import { Refusal } from '../http'

/** The storage speaks to programs: a short name for the reason, and a message in the words of its protocol. */
export class StorageRefusal extends Refusal {
  constructor(status: number, reason: string, message: string, code?: FailureCode) {
    super(status, reason, { message, statusCode: String(status), ...(code && { code }) })
  }
}
