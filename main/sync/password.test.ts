/*
 * Tries the judging of passwords from the sender's side, on a faked clock that lets hours of
 * waiting pass in an instant. An answer given at once is a plain verdict, a delayed one a promise,
 * so an `expect` without `await` also proves that nobody had to wait. Promised answers come while
 * a test moves the clock, which is why guesses are started first and awaited afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { changePassword, judgePassword, networkOf } from './password'

beforeEach(() => {
  vi.useFakeTimers()
  // Going through an empty password makes the next call a real change. Setting 2741 over 2741
  // would keep the known addresses of the test before.
  changePassword('')
  changePassword('2741')
})
afterEach(() => vi.useRealTimers())

test.each([
  ['two addresses of one phone', '2001:db8:7:1:aaaa::1', '2001:db8:7:1:bbbb:cccc:dddd:2', true],
  ['a shortened address', '2001:db8::5', '2001:db8:0:0:1::5', true],
  ['an address on one cable', 'fe80::1%eth0', 'fe80::9:2%wlan0', true],
  ['two networks', '2001:db8:7:1::1', '2001:db8:7:2::1', false],
  ['one address in both ways to write it', '::ffff:192.168.1.7', '192.168.1.7', true],
  ['two phones', '192.168.1.7', '::ffff:192.168.1.8', false],
])('%s', (_name, one, other, areOne) => {
  // Four groups count, after `::` is filled up: `2001:db8::5` becomes `2001:db8:0:0`, and so does
  // `2001:db8:0:0:1::5`.
  expect(networkOf(one) === networkOf(other)).toBe(areOne)
})

let guesses = 0
/** Another one each time: who sends the same again learns nothing. */
const nextGuess = () => `guess ${guesses++}`

/** All that somebody can try in an hour who never pauses, taking each answer's time into account. */
async function guessForAnHour(addresses: readonly string[]): Promise<number> {
  const end = Date.now() + 3_600_000
  let judged = 0
  const guess = async (address: string) => {
    while (Date.now() < end) {
      const verdict = await judgePassword(nextGuess(), address)
      // A `later` tells the guesser nothing, so it isn't counted and costs two minutes. A verdict
      // after the hour takes the same way out of the loop.
      if (verdict === 'wrong' && Date.now() < end) judged++
      else await new Promise((goOn) => setTimeout(goOn, 120_000))
    }
  }
  // Everybody must be guessing before the clock moves. Awaiting them here would hang, since their
  // timers stand still.
  const allGuesses = Promise.all(addresses.map(guess))
  // Some still wait for their last answer.
  await vi.advanceTimersByTimeAsync(4 * 3_600_000)
  await allGuesses
  return judged
}

const many = (count: number, toAddress: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => toAddress(index + 1))

test.each([
  ['one phone', ['192.168.1.7']],
  ['one computer with a hundred new addresses', many(100, (index) => `2001:db8:7:1::${index.toString(16)}`)],
  ['somebody who takes every address of the network', many(250, (index) => `192.168.1.${index}`)],
  ['the same in a large network', many(800, (index) => `10.0.${index >> 8}.${index & 255}`)],
])('%s guesses a small part of four digits in an hour', async (_name, addresses) => {
  // A tenth of the 10,000 passwords that four digits allow.
  expect(await guessForAnHour(addresses)).toBeLessThan(1000)
})

test('who knows the password gets in at once, however much others guess', async () => {
  expect(judgePassword('2741', '2001:db8:7:1::7')).toBe('right')
  for (const address of many(200, (index) => `2001:db8:7:1::a:${index}`))
    void judgePassword(nextGuess(), address)
  // The network above used three free tries and has five waiting. These 200 bring the wrong ones
  // to 203, still below the 300 from which a newcomer has no free try.
  for (const address of many(200, (index) => `192.168.1.${index}`)) void judgePassword(nextGuess(), address)
  // One that is new here, and one that had been in and comes back by way of the guesser's own network.
  expect(judgePassword('2741', '192.168.1.230')).toBe('right')
  expect(judgePassword('2741', '2001:db8:7:1::7')).toBe('right')
  // A new neighbour counts as part of the guessers' network, whose five waiting places are taken.
  expect(judgePassword('2741', '2001:db8:7:1::8')).toBe('later')
})

test('who mistypes while a whole network guesses gets in with the next try', async () => {
  for (const address of many(240, (index) => `192.168.1.${index}`)) {
    for (let index = 0; index < 4; index++) void judgePassword(nextGuess(), address)
  }
  await vi.advanceTimersByTimeAsync(20_000)
  expect(judgePassword('2714', '192.168.1.250')).toBe('wrong')
  const verdicts: string[] = []
  // After one failure this waits a second and then joins the line, where it passes all who failed
  // more often, and as the latest also its equals.
  void Promise.resolve(judgePassword('2741', '192.168.1.250')).then((verdict) => verdicts.push(verdict))
  // So long a phone waits for its answer.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(verdicts).toEqual(['right'])
  // Nobody is left in line for the next test.
  await vi.advanceTimersByTimeAsync(4 * 3_600_000)
})

test('after an attack from everywhere a whole hall gets in at once, and who mistypes soon after', async () => {
  // Most guessers have left without waiting for their answers.
  for (const address of many(400, (index) => `10.0.${index >> 8}.${index & 255}`))
    void judgePassword(nextGuess(), address, () => false)
  await vi.advanceTimersByTimeAsync(10_000)
  const verdicts: string[] = []
  const enter = (password: string, address: string) =>
    void Promise.resolve(judgePassword(password, address)).then((verdict) => verdicts.push(verdict))
  // 300 guesses were judged and the other 100 left the line as `later`, which holds nobody up. No
  // first try is free any more, but right ones follow each other without a pause.
  for (const address of many(100, (index) => `10.0.9.${index}`)) enter('2741', address)
  await vi.advanceTimersByTimeAsync(10)
  expect(verdicts.splice(0)).toEqual(Array(100).fill('right'))

  enter('2714', '10.0.9.101')
  enter('2741', '10.0.9.101')
  // The wrong one stops the line for the longest wait, ten seconds, and the right one goes next.
  await vi.advanceTimersByTimeAsync(12_000)
  expect(verdicts).toEqual(['wrong', 'right'])
})

test('who takes the addresses of those who have been in guesses no faster', async () => {
  const addresses = many(100, (index) => `192.168.1.${index}`)
  for (const address of addresses) expect(judgePassword('2741', address)).toBe('right')
  // Being known ends with the fourth failure, so these addresses gain about 400 quick guesses
  // before they share the line.
  expect(await guessForAnHour(addresses)).toBeLessThan(1000)
})

test('who asks again while waiting in line waits only once', async () => {
  for (const address of many(400, (index) => `10.0.${index >> 8}.${index & 255}`))
    void judgePassword(nextGuess(), address)
  const answeredAt: number[] = []
  for (let index = 0; index < 2; index++) {
    void Promise.resolve(judgePassword('2741', '192.168.1.250')).then(() => answeredAt.push(Date.now()))
  }
  await vi.advanceTimersByTimeAsync(4 * 3_600_000)
  // The first answer makes the address known, so the second request skips the line.
  expect(answeredAt[1] - answeredAt[0]).toBeLessThan(2000)
})

test('a hall behind one address that still has last week’s password gets in with the new one at once', async () => {
  const phones = Array.from({ length: 40 }, () => '192.168.1.1')
  for (const password of ['2740', 'lamp', '2740']) {
    // The first phone's try is judged and the other 39 are answered from the list of wrong ones.
    // Three rounds thus cost two failures, which leaves the shared address a free try.
    expect(phones.map((address) => judgePassword(password, address))).toEqual(phones.map(() => 'wrong'))
  }
  expect(phones.map((address) => judgePassword('2741', address))).toEqual(phones.map(() => 'right'))

  // What was wrong then may be right now.
  changePassword('2740')
  expect(judgePassword('2740', '192.168.1.1')).toBe('right')
})

test('last week’s password gives nobody free tries at the new one', async () => {
  const addresses = many(500, (index) => `2001:db8:7:1::${index.toString(16)}`)
  for (const address of addresses) expect(judgePassword('2741', address)).toBe('right')
  changePassword('8305')
  // The change made all 500 addresses unknown again, so they share the three free tries of one
  // network. The others get a promise or `later`.
  expect(addresses.filter((address) => judgePassword(nextGuess(), address) === 'wrong').length).toBeLessThan(
    5,
  )
  await vi.advanceTimersByTimeAsync(3_600_000)
})
