import { request } from './rows'

/** Short texts kept unreadable on disk by the operating system's secret store; pages reach it as `secrets`. */
export const secrets = {
  available: request<() => boolean>('SECRETS_AVAILABLE'),
  /** fails, like `reveal`, where `available` says no */
  protect: request<(text: string) => string>('SECRETS_PROTECT'),
  reveal: request<(protectedText: string) => string>('SECRETS_REVEAL'),
}
