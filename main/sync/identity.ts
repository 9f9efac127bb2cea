import { createHmac, randomBytes } from 'node:crypto'
import { isIPv4 } from 'node:net'
import { hostname } from 'node:os'
import { join } from 'node:path'
import type { RequestHandler } from 'express'
import { type IdentityProof, KEY_HEADER, NAME_HEADER } from '../../bridge/phones/requests'
import { readStoredJson, writeStoredJson } from '../files/stored-json'
import { getUserDataPath } from '../own-folders'
import { getLocalIPAddress } from './lan-address'

/** The page may come from the address that the computer had before. */
export const forEveryPage = { 'Access-Control-Allow-Origin': '*' }

/** Tells a phone how to find this computer again, and gives it a key that no other phone can find out. */
export const introduce: RequestHandler = (request, response, next) => {
  const [name] = hostname().split('.')
  response.set(forEveryPage).set('Access-Control-Expose-Headers', `${NAME_HEADER}, ${KEY_HEADER}`)
  // Computers call out their names themselves on a local network, but only plain ones.
  if (/^[a-z\d-]+$/i.test(name)) {
    const id = randomBytes(16).toString('hex')
    response
      .set(NAME_HEADER, `${name}.local:${request.socket.localPort}`)
      .set(KEY_HEADER, `${id} ${secretOf(id)}`)
  }
  next()
}

/**
 * Proves to a phone that this is the computer that it knows. The proof holds for the address in it alone: who passes the
 * question on to us and the answer back only sends the phone here.
 */
export const prove: RequestHandler = (request, response) => {
  const { id, challenge } = request.query
  // Whoever may put words of their own into the proof could have it hold for their address, too.
  if (typeof challenge !== 'string' || !/^[\da-f]{32}$/.test(challenge)) {
    response.sendStatus(400)
    return
  }
  const { localAddress = '', localPort } = request.socket
  const reached = localAddress.replace(/^::ffff:/i, '')
  const address = `${isIPv4(reached) ? reached : getLocalIPAddress()}:${localPort}`
  const proof = createHmac('sha256', secretOf(String(id)))
    .update(`${challenge} ${address}`)
    .digest('hex')
  response
    .set(forEveryPage)
    .set('Cache-Control', 'no-store')
    .json({ address, proof } satisfies IdentityProof)
}

const secretOf = (id: string) => createHmac('sha256', getOwnKey()).update(id).digest('hex')

let ownKey: string | undefined

/** Outlives the program: a computer that was started anew often has another address. */
function getOwnKey(): string {
  ownKey ??= readOwnKey() ?? makeOwnKey()
  return ownKey
}

const keyPath = () => join(getUserDataPath(), 'known-to-phones.json')

function readOwnKey(): string | undefined {
  const stored = readStoredJson(keyPath()) as { key?: unknown } | undefined
  return typeof stored?.key === 'string' && stored.key.length === 64 ? stored.key : undefined
}

function makeOwnKey(): string {
  const key = randomBytes(32).toString('hex')
  try {
    writeStoredJson(keyPath(), { key })
  } catch (error) {
    console.error('[Sync] phones will only know this computer until the program ends:', error)
  }
  return key
}
