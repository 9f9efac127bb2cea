import express, { type ErrorRequestHandler, type Request, Router } from 'express'
import { createLanes } from '../../bridge/lanes'
import { Refusal } from '../http'
import { sendPage } from '../page'
import type { Platform } from '../platform'
import { inLanguageOf, inReadersLanguage } from '../readers-language'
import { networkOf } from '../server/networks'
import { takeTurn } from '../turns'
import { followedInvitation, isOpenInvitation, redeemInvitation } from '../users/invitations'
import { isApprovalKey, readApprovalAddress } from './approval-key'
import { type DevicePageTexts, devicePageTexts } from './device-page-texts'
import { approvalForm, approvedMessage, type FormState, refusalMessage } from './device-page-view'
import { approveCode, type CodeState, codeState, findUserId, normaliseUserCode, signUp } from './devices'
import { checkPassword, type Guesser, protectPassword, SHORTEST_PASSWORD, setPassword } from './passwords'
import { newSecret, readClaims, signClaims } from './tokens'

/** Where a person types the code of their device. */
export const DEVICE_PAGE = '/device'

const ACCOUNT_COOKIE = 'selvane_account'
const YEAR_MS = 365 * 24 * 60 * 60 * 1000
const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/
const LONGEST_EMAIL = 254
/** The form takes 60 letters. Whoever sends more than this has another one. */
const LONGEST_NAME = 200

/** Bytes. */
const LARGEST_FORM = 10 * 1024

/** Whoever sends many forms at once waits for them, and nobody else does. */
const inLine = createLanes()

/**
 * The page on which a person approves a waiting device. It works without scripts. Whom the program has sent here is this
 * computer's own user and needs no password; everybody else has one.
 */
export function devicePageRoutes(platform: Platform): Router {
  const router = Router()
  router.use(DEVICE_PAGE, takeTurn(LARGEST_FORM))

  router.get(DEVICE_PAGE, async (request, response) => {
    const texts = await textsFor(request)
    const code = normaliseUserCode(text(request.query.code))
    const key = text(request.query.key)
    const state = code ? codeState(platform, code) : 'pending'
    if (state === 'approved') return sendPage(response, approvedMessage(texts))
    sendPage(
      response,
      approvalForm(texts, {
        code,
        key,
        needsPassword: !isApprovalKey(platform, code, key),
        ...(platform.needsInvitation && { invitation: followedInvitation(request) }),
        ...rememberedAccount(request),
        errors: {
          ...(key && !isApprovalKey(platform, code, key) && { code: texts.errors.mistypedAddress }),
          ...codeErrors(texts, state),
        },
      }),
    )
  })

  router.get('/device/:codeAndKey', (request, response) => {
    response.redirect(`/device?${new URLSearchParams(readApprovalAddress(request.params.codeAndKey))}`)
  })

  router.post(
    DEVICE_PAGE,
    express.urlencoded({ extended: false, limit: LARGEST_FORM }),
    async (request, response) => {
      const texts = await textsFor(request)
      const code = normaliseUserCode(text(request.body?.code))
      const key = text(request.body?.key)
      const email = text(request.body?.email).trim()
      const name = text(request.body?.name).trim()
      const needsPassword = !isApprovalKey(platform, code, key)
      const invitation = text(request.body?.invitation) || followedInvitation(request)

      const knownId = findUserId(platform, email)
      const isKnown = knownId !== undefined
      let errors: FormState['errors'] = {
        ...codeErrors(texts, codeState(platform, code)),
        ...((!EMAIL.test(email) || email.length > LONGEST_EMAIL) && { email: texts.errors.email }),
        ...(((!name && !(needsPassword && isKnown)) || name.length > LONGEST_NAME) && {
          name: texts.errors.name,
        }),
      }
      // Guesses count only where everything else is right.
      if (needsPassword && Object.keys(errors).length === 0) {
        const guesser = guesserOf(platform, request, knownId)
        const password = text(request.body?.password)
        errors = await inLine(guesser.name, () =>
          passwordErrors(platform, texts, { email, name, password, invitation, guesser }),
        )
      }
      if (Object.keys(errors).length > 0) {
        response.status(400)
        // A mistyped code makes nobody a stranger whom the program has sent.
        const asksPassword = needsPassword && !(key && errors.code)
        return sendPage(
          response,
          approvalForm(texts, {
            code,
            key,
            needsPassword: asksPassword,
            ...(platform.needsInvitation && { invitation }),
            email,
            name,
            errors,
          }),
        )
      }

      approveCode(platform, code, email, needsPassword ? '' : name)
      if (!isKnown) redeemInvitation(platform, invitation, findUserId(platform, email)!)
      const proof = proofOf(platform, findUserId(platform, email)!)
      response.cookie(ACCOUNT_COOKIE, JSON.stringify({ email, name, proof }), {
        httpOnly: true,
        sameSite: 'strict',
        maxAge: YEAR_MS,
        path: '/device',
      })
      // Reloading the page that follows must not send the form again.
      response.redirect(303, `/device?${new URLSearchParams({ code, key })}`)
    },
  )

  return router
}

/** What is refused before the form is looked at stands in a person's browser, too. */
export const tellOnDevicePage: ErrorRequestHandler = async (error, request, response, next) => {
  if (!(error instanceof Refusal) || !error.said) return next(error)
  const texts = await textsFor(request)
  response.status(error.status)
  sendPage(response, refusalMessage(texts, await inLanguageOf(texts, error.said)))
}

interface Credentials {
  readonly email: string
  readonly name: string
  readonly password: string
  readonly invitation: string
  readonly guesser: Guesser
}

/** Checks the password, or with the first sign-in of an address makes it the password of a new account. */
async function passwordErrors(
  platform: Platform,
  texts: DevicePageTexts,
  credentials: Credentials,
): Promise<FormState['errors']> {
  const { errors } = texts
  const { email, name, password, invitation, guesser } = credentials
  const userId = findUserId(platform, email)
  if (!userId) {
    if (platform.needsInvitation && !invitation) return { invitation: errors.invitation }
    if (platform.needsInvitation && !isOpenInvitation(platform, invitation))
      return { invitation: errors.invitationOver }
    if (password.length < SHORTEST_PASSWORD) return { password: errors.shortPassword }
    const protectedPassword = await protectPassword(password)
    const found = platform.database.transaction(() => {
      // Somebody has pressed the button twice: the account is there by now, and this is its password or it isn't.
      if (findUserId(platform, email)) return undefined
      if (platform.needsInvitation && !isOpenInvitation(platform, invitation)) {
        return { invitation: errors.invitationOver }
      }
      const newId = signUp(platform, email, name)
      setPassword(platform.database, newId, protectedPassword)
      redeemInvitation(platform, invitation, newId)
      return {}
    })()
    return found ?? passwordErrors(platform, texts, credentials)
  }
  switch (await checkPassword(platform, userId, password, guesser)) {
    case 'right':
      return {}
    case 'wrong':
      return { password: errors.wrongPassword }
    case 'too many':
      return { password: errors.tooManyGuesses }
    case 'none':
      // Whoever comes first could otherwise make somebody's account their own.
      return { email: errors.onlyFromProgram }
  }
}

const text = (value: unknown) => (typeof value === 'string' ? value : '')

const textsFor = inReadersLanguage(devicePageTexts)

function codeErrors({ errors }: DevicePageTexts, state: CodeState): FormState['errors'] {
  if (state === 'unknown') return { code: errors.unknownCode }
  if (state === 'expired') return { code: errors.expiredCode }
  return {}
}

/** Shows that somebody has signed in to this account in this browser before. */
const proofOf = (platform: Platform, userId: string) =>
  signClaims(platform, { use: 'browser', userId, browser: newSecret() }, YEAR_MS / 1000)

function guesserOf(platform: Platform, request: Request, userId: string | undefined): Guesser {
  const { claims, hasExpired } = readClaims(platform, rememberedAccount(request).proof) ?? {}
  const isKnown = claims?.use === 'browser' && claims.userId === userId && !hasExpired
  return isKnown
    ? { name: String(claims.browser), isStranger: false }
    : { name: networkOf(request.ip ?? ''), isStranger: true }
}

/**
 * The account this browser signed in with last. A mistyped address would quietly open a new, empty account, so nobody
 * should have to type it twice.
 */
function rememberedAccount(request: Request): { email: string; name: string; proof: string } {
  const cookie = request.headers.cookie?.split('; ').find((entry) => entry.startsWith(`${ACCOUNT_COOKIE}=`))
  try {
    const account = JSON.parse(decodeURIComponent(cookie?.slice(ACCOUNT_COOKIE.length + 1) ?? ''))
    return { email: text(account.email), name: text(account.name), proof: text(account.proof) }
  } catch {
    return { email: '', name: '', proof: '' }
  }
}
