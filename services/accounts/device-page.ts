import express, { type Request, Router } from 'express'
import { prefersChinese, sendPage } from '../page'
import type { Platform } from '../platform'
import { isApprovalKey } from './approval-key'
import { devicePageTexts } from './device-page-texts'
import { approvalForm, approvedMessage, type FormState, strangerMessage } from './device-page-view'
import { approveCode, type CodeState, codeState, normaliseUserCode } from './devices'

const ACCOUNT_COOKIE = 'selvane_account'
const YEAR_MS = 365 * 24 * 60 * 60 * 1000
const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

/** The page on which a person approves a waiting device. It works without scripts. */
export function devicePageRoutes(platform: Platform): Router {
  const router = Router()

  router.get('/device', (request, response) => {
    const code = normaliseUserCode(text(request.query.code))
    const key = text(request.query.key)
    if (!isApprovalKey(platform, code, key)) {
      response.status(403)
      return sendPage(response, strangerMessage(textsFor(request)))
    }
    const state = codeState(platform, code)
    if (state === 'approved') return sendPage(response, approvedMessage(textsFor(request)))
    sendPage(
      response,
      approvalForm(textsFor(request), {
        code,
        key,
        ...rememberedAccount(request),
        errors: codeErrors(request, state),
      }),
    )
  })

  router.post('/device', express.urlencoded({ extended: false, limit: '10kb' }), (request, response) => {
    const texts = textsFor(request)
    const code = normaliseUserCode(text(request.body?.code))
    const key = text(request.body?.key)
    const email = text(request.body?.email).trim()
    const name = text(request.body?.name).trim()

    const errors = {
      ...codeErrors(request, isApprovalKey(platform, code, key) ? codeState(platform, code) : 'unknown'),
      ...(!EMAIL.test(email) && { email: texts.errors.email }),
      ...(!name && { name: texts.errors.name }),
    }
    if (Object.keys(errors).length > 0) {
      response.status(400)
      return sendPage(response, approvalForm(texts, { code, key, email, name, errors }))
    }

    approveCode(platform, code, email, name)
    response.cookie(ACCOUNT_COOKIE, JSON.stringify({ email, name }), {
      httpOnly: true,
      sameSite: 'strict',
      maxAge: YEAR_MS,
      path: '/device',
    })
    // Reloading the page that follows must not send the form again.
    response.redirect(303, `/device?${new URLSearchParams({ code, key })}`)
  })

  return router
}

const text = (value: unknown) => (typeof value === 'string' ? value : '')

const textsFor = (request: Request) =>
  prefersChinese(request) ? devicePageTexts.chinese : devicePageTexts.english

function codeErrors(request: Request, state: CodeState): FormState['errors'] {
  const { errors } = textsFor(request)
  if (state === 'unknown') return { code: errors.unknownCode }
  if (state === 'expired') return { code: errors.expiredCode }
  return {}
}

/**
 * The account this browser signed in with last. Without a password, a mistyped address would quietly open a new,
 * empty account, so nobody should have to type it twice.
 */
function rememberedAccount(request: Request): { email: string; name: string } {
  const cookie = request.headers.cookie?.split('; ').find((entry) => entry.startsWith(`${ACCOUNT_COOKIE}=`))
  try {
    const account = JSON.parse(decodeURIComponent(cookie?.slice(ACCOUNT_COOKIE.length + 1) ?? ''))
    return { email: text(account.email), name: text(account.name) }
  } catch {
    return { email: '', name: '' }
  }
}
