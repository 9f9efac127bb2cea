/** Where phones find the service of a computer. */
export const PHONE_PORT = 3456

/** What phones ask the service for beside their connection. `:name` stands for a part that differs. */
export const PHONE_PATHS = {
  /** GET: `ResourceBase` */
  resourceBase: '/api/resource-base',
  /** GET with the queries `id`, the first half of a phone's key, and `challenge`, a new one each time: `IdentityProof` */
  proof: '/api/proof',
  /** GET: `UploadConfig` */
  uploadConfig: '/api/upload-config',
  /** POST a programme file with `UploadQuery`: `UploadAnswer` */
  upload: '/api/upload',
  /** GET: a film with the query `path`, as the page names it */
  film: '/video-stream',
  /** GET: style-sheet rules of the fonts on show */
  fonts: '/fonts.css',
  /** GET with a name behind it: a large drawing, in whose place the page has this address */
  drawings: '/drawings/',
} as const

/**
 * Query of the address that phones connect to: they ask for large drawings themselves, once. Pages of earlier versions
 * need them whole on every page.
 */
export const ASKS_FOR_DRAWINGS = 'drawings=apart'

/** Under this header of `ResourceBase` phones learn the computer's name, to find it when its address has changed. */
export const NAME_HEADER = 'X-Selvane-Name'

/**
 * And under this one a key of their own, by which they know it then: an id and, after a blank, a secret that is never
 * sent again. Pages of earlier versions follow anybody who has the name.
 */
export const KEY_HEADER = 'X-Selvane-Key'

export interface ResourceBase {
  readonly base: string
}

export interface IdentityProof {
  /** address and port by which the computer is reached now */
  readonly address: string
  /** HMAC of challenge, blank and address with the phone's secret */
  readonly proof: string
}

export interface UploadConfig {
  readonly passwordRequired: boolean
}

export interface UploadQuery {
  readonly filename: string
  readonly password?: string
}

/** What a programme file is sent as. Pages of other places can't send it without being asked. */
export const UPLOAD_TYPE = 'application/octet-stream'

export type UploadAnswer =
  | { readonly success: true; readonly message: string; readonly slideCount: number }
  | { readonly error: string }

/** The service says these in words, which phones show in their own language. */
export const REFUSALS = {
  wrongPassword: '密码错误',
  tooManyTries: '尝试次数过多，请稍后再试',
} as const
