/*
 * Pins the size and naming of the contract, so that a member added, dropped or renamed by accident
 * fails here. The counts are exact: a deliberate change to `church` has to change its numbers too,
 * and the five kinds must still add up to the members (2 + 129 + 7 + 43 + 1 = 182).
 */
import { expect, test } from 'vitest'
import { church, domains, localNetwork } from '.'
import type { Row } from './rows'

const count = (rows: object, ...kinds: Row['kind'][]) =>
  Object.values<Row>(rows as Record<string, Row>).filter((row) => kinds.includes(row.kind)).length

test('church and sync have every member that pages rely on', () => {
  expect({
    members: Object.keys(church).length,
    values: count(church, 'value'),
    requests: count(church, 'request'),
    messages: count(church, 'message'),
    subscriptions: count(church, 'push', 'lasting-push'),
    removers: count(church, 'remover'),
  }).toEqual({ members: 182, values: 2, requests: 129, messages: 7, subscriptions: 43, removers: 1 })
  expect(Object.keys(localNetwork)).toHaveLength(9)
})

test('every subject of the contract stands in a page object', () => {
  // Subjects taken out by name are those that `church` doesn't spread; a new subject must join
  // either this list or `church`.
  const { updater, secrets, givenFiles, localNetwork, workingCopy, sermonDesk, openOutputs, ...ofChurch } =
    domains
  expect(Object.keys(Object.assign({}, ...Object.values(ofChurch))).sort()).toEqual(
    Object.keys(church).sort(),
  )
})

test('the channels follow the naming rule, and none stands there twice', () => {
  // Keyed by constant, so a message and a push that share one, such as PROJECTOR_NAVIGATE, count
  // once.
  const channels = Object.fromEntries(
    Object.values<Row>({ ...church, ...localNetwork }).flatMap(({ constant, channel }) =>
      constant && channel ? [[constant, channel]] : [],
    ),
  )
  expect(Object.keys(channels)).toHaveLength(184)
  expect(new Set(Object.values(channels)).size).toBe(184)
  expect(channels).toMatchObject({
    PROJECT_SLIDE_TO: 'project-slide-to',
    DOWNLOAD_PORTABLE_QZ: 'download-portable-qz',
    GET_SYSTEM_LANGUAGE: 'get-system-language',
    AUTH_STATE_CHANGED: 'auth:state-changed',
  })
  expect(Object.values(channels).filter((channel) => channel.includes(':'))).toHaveLength(8)
})

test('each request channel belongs to one member only', () => {
  // Requests alone, since a message and its push may share a channel.
  const requests = Object.values<Record<string, Row>>(domains)
    .flatMap((domain) => Object.values(domain))
    .filter((row) => row.kind === 'request')
    .map((row) => row.channel)
  expect(new Set(requests).size).toBe(requests.length)
})
