import { failureCodeOf } from '../../../../bridge/platform/ask'
import type { UploadFailure } from '../../../../bridge/records'
import i18n from '../../../texts'
import type { resources } from '../../../texts/resources'

/** What went wrong with an upload or a save. The code is absent when nobody knows more than the text says. */
export interface UploadProblem {
  readonly text?: string
  readonly code?: UploadFailure
}

/** A problem that was found on this computer, or was reported as a value. */
export class UploadError extends Error {
  constructor(
    message: string,
    readonly code?: UploadFailure,
  ) {
    super(message)
    this.name = 'UploadError'
  }
}

export const problemOf = (error: unknown): UploadProblem => ({
  text: (error as Partial<Error> | null)?.message,
  code: error instanceof UploadError ? error.code : failureCodeOf(error),
})

type ActionKey = 'reauth' | 'refresh-list'

type Text = keyof (typeof resources.zh.common)['uploads']

interface Explanation {
  /** absent where the platform's own words say it best */
  readonly message?: Text
  /** absent where they also say what to do */
  readonly advice?: Text
  /** what can be offered right beside the error */
  readonly action?: ActionKey
}

const unknown: Explanation = { advice: 'tryLater' }

const explanations: Readonly<Record<UploadFailure, Explanation>> = {
  'signed-out': { message: 'signInEnded', advice: 'signInAgain', action: 'reauth' },
  'permission-ended': { message: 'signatureRefused', advice: 'checkSignature' },
  'recorded-twice': { message: 'recordedTwice', advice: 'refreshFirst', action: 'refresh-list' },
  'no-room': { message: 'noRoom', advice: 'makeRoom' },
  'disk-full': { message: 'serverDiskFull', advice: 'clearServerDisk' },
  'source-lost': { message: 'sourceLost', advice: 'chooseAgain' },
  'no-answer': { message: 'noAnswer', advice: 'checkNetwork' },
  failed: { message: 'unavailable', advice: 'tryLater' },
  'no-right': { advice: 'askAdmin' },
  'not-found': { message: 'placeGone', advice: 'saveInOwnSpace' },
  locked: { advice: 'saveAsNew' },
  'lock-lost': {},
  outdated: {},
  cancelled: {},
  conflict: unknown,
  malformed: unknown,
  'not-uploaded': unknown,
  'already-stored': unknown,
  'too-large': unknown,
  'too-many': unknown,
}

const textOf = (text: Text) => i18n.t(`common:uploads.${text}`)

/** A later version of the program or the platform may know more codes. */
const explain = (code: UploadFailure | undefined): Explanation => (code && explanations[code]) || unknown

/** What a problem means to its user; one that nobody knows speaks for itself. */
export function getFriendlyUploadErrorMessage({ text, code }: UploadProblem): string | undefined {
  const { message } = explain(code)
  return message ? textOf(message) : text
}

export const getUploadErrorAction = ({ code }: UploadProblem): ActionKey | undefined => explain(code).action

/** `retainedTask`: the upload stays in the queue and can be tried again. */
export function buildUserFacingUploadErrorText(problem: UploadProblem, retainedTask = true): string {
  const raw = problem.text || i18n.t('common:fileList.uploadFailed')
  const message = getFriendlyUploadErrorMessage(problem) ?? raw
  const { advice } = explain(problem.code)
  return [
    message,
    advice && i18n.t('common:uploads.whatToDo', { advice: textOf(advice) }),
    message !== raw && i18n.t('common:fileList.originalError', { error: raw }),
    retainedTask && textOf('kept'),
  ]
    .filter(Boolean)
    .join('\n')
}
