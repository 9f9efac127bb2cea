import { Refusal } from '../http'

/** The storage speaks to programs: a short name for the reason, and a message that they look into. */
export class StorageRefusal extends Refusal {
  constructor(status: number, reason: string, message: string) {
    super(status, reason, { message, statusCode: String(status) })
  }
}
