/*
 * Tries invitations from end to end against one running server: a code is made, followed as a
 * browser would, and used for signing up. Both tests share the host, the team and the database,
 * and the second counts on the invitation that the first has used up.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Person, type ServicesForTest, startServicesForTest } from '../people.fixture'

let services: ServicesForTest
let host: Person
let teamId: string

beforeAll(async () => {
  services = await startServicesForTest()
  host = await services.signIn('host@example.org')
  teamId = (await host.call('POST', '/api/teams', { name: '敬拜团队' })).body.teamId
})
afterAll(() => services.dispose())

/**
 * The newest comes first, so `[0]` is the invitation just made.
 */
const codes = async () => (await host.call('GET', '/api/user/invitations')).body.codes

/** Follows the link in a browser and signs up there. */
async function followInvitation(code: string, email: string): Promise<void> {
  const home = await fetch(`${services.url}/?code=${code}`)
  expect(await home.text()).toContain(code)
  // `fetch` keeps no cookies, so the name and value are carried over by hand, without the
  // attributes behind the first semicolon.
  const cookie = home.headers.get('set-cookie')!.split(';')[0]
  const device = await fetch(`${services.url}/api/auth/device-authorize`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: '{"deviceName":"Booth"}',
  }).then((reply) => reply.json() as Promise<{ userCode: string; verificationUrl: string }>)
  const address = new URL(device.verificationUrl)
  const form = { code: device.userCode, key: address.searchParams.get('key') ?? '', email, name: 'Ana' }
  const reply = await fetch(new URL('/device', services.url), {
    method: 'POST',
    headers: { Cookie: cookie, Origin: services.url },
    body: new URLSearchParams({ ...form, password: 'bread & fish' }),
    redirect: 'manual',
  })
  // Anything but the redirect makes this function reject, which the second test expects and
  // swallows.
  expect(reply.status).toBe(303)
}

test('a friend follows the link, signs up, and can be taken into a team', async () => {
  await host.call('POST', '/api/user/invite')
  const [{ id, code }] = await codes()
  await followInvitation(code, 'ana@example.org')
  expect((await codes())[0]).toMatchObject({
    id,
    profiles: { email: 'ana@example.org', display_name: 'Ana' },
  })

  const friends = `/api/user/invitations/${id}/team-spaces`
  const { spaces, invitee } = (await host.call('GET', friends)).body
  expect(spaces).toMatchObject([{ teamId, isMember: false, myRole: 'owner' }])
  await host.call('POST', `/api/teams/${teamId}/invite`, { userId: invitee.id, role: 'editor' })
  expect((await host.call('GET', friends)).body.spaces).toMatchObject([
    { isMember: true, inviteeRole: 'editor' },
  ])

  // Has an account, but came without a code of the host: neither may the host take them in, nor
  // may they look at the host's invitation.
  const stranger = await services.signIn('stranger@example.org')
  const invite = { userId: stranger.id, role: 'editor' }
  expect((await host.call('POST', `/api/teams/${teamId}/invite`, invite)).status).toBe(404)
  expect((await stranger.call('GET', friends)).status).toBe(404)
})

test('a code serves one friend, and only somebody new', async () => {
  await host.call('POST', '/api/user/invite')
  const [{ id, code }] = await codes()
  // The host's address has an account already. Whether signing up fails doesn't matter here, only
  // that the code stays unused.
  await followInvitation(code, 'host@example.org').catch(() => {})
  expect((await codes())[0].used_by).toBeNull()
  expect((await host.call('DELETE', `/api/user/invitations/${id}`)).status).toBe(200)
  // What remains is the invitation Ana has used.
  expect(await codes()).toHaveLength(1)
})
