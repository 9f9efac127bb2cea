/** What phones ask the service for beside their connection. `:name` stands for a part that differs. */
export const PHONE_PATHS = {
  /** GET: `ResourceBase` */
  resourceBase: '/api/resource-base',
  /** GET: `UploadConfig` */
  uploadConfig: '/api/upload-config',
  /** POST a programme file with `UploadQuery`: `UploadAnswer` */
  upload: '/api/upload',
  /** GET: a film with the query `path`, as the page names it */
  film: '/video-stream',
  /** GET: style-sheet rules of the fonts on show */
  fonts: '/fonts.css',
} as const

/** Under this header of `ResourceBase` phones learn the computer's name, to find it when its address has changed. */
export const NAME_HEADER = 'X-Selvane-Name'

export interface ResourceBase {
  readonly base: string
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
