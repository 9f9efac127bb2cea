/*
 * Follows films through plain values: each function takes the films and a time and gives back new
 * films, and no real clock or player is involved. `play` builds up films from a list of steps,
 * functions such as `followHall` and `stopFilms` change them, and `look` reads where one stands at
 * a later second. Times in the tests are seconds in `play` and `look`, but milliseconds wherever a
 * function is called directly.
 */
import { expect, test } from 'vitest'
import type { VideoPlaybackState, VideoSlide } from '../../bridge/records/program'
import {
  findFilm,
  followHall,
  packFilms,
  readFilm,
  rewindFilms,
  steerFilm,
  stopFilms,
  takeSettings,
  unpackFilms,
  withFilm,
} from './film'
import { notice, video } from './samples.fixture'

const MARK = 'sunday'
const film: VideoSlide = { ...video('f'), duration: 60 }
const other = video('o')
const inHall = { mark: MARK, slide: film }
const song = { mark: MARK, slide: notice('n') }

/** What was done to a film, each at its second by the clock. */
type Steps = readonly (readonly [at: number, wish: Partial<VideoPlaybackState>])[]

/**
 * Starts without any films; the first step creates the entry, and each later one builds on where
 * the film is by then.
 */
const play = (steps: Steps) =>
  steps.reduce((films, [at, wish]) => steerFilm(films, MARK, film, wish, at * 1000), {})
/**
 * A film without an entry is read as one at its beginning, which is how the case `never touched`
 * gets its result.
 */
const look = (films: ReturnType<typeof play>, at: number, slide = film) =>
  readFilm(findFilm(films, MARK, slide), at * 1000)

// Faster from second 10 on: 10 seconds played before, then 5 at double speed make 20. Started at
// second 99, when it has long stood at 60, it begins anew and is at 2 by second 101. A wish for 70
// is cut to the duration.
test.each<[string, Steps, { at: number; currentTime: number; isPlaying: boolean }]>([
  ['never touched', [], { at: 9, currentTime: 0, isPlaying: false }],
  ['running', [[1, { isPlaying: true }]], { at: 11, currentTime: 10, isPlaying: true }],
  [
    'running faster from then on',
    [
      [0, { isPlaying: true }],
      [10, { playbackRate: 2 }],
    ],
    { at: 15, currentTime: 20, isPlaying: true },
  ],
  ['at its end', [[0, { isPlaying: true }]], { at: 99, currentTime: 60, isPlaying: false }],
  [
    'started again at its end',
    [
      [0, { isPlaying: true }],
      [99, { isPlaying: true }],
    ],
    { at: 101, currentTime: 2, isPlaying: true },
  ],
  ['sought past its end', [[0, { currentTime: 70 }]], { at: 1, currentTime: 60, isPlaying: false }],
])('a film %s', (_name, steps, { at, ...expected }) => {
  expect(look(play(steps), at)).toMatchObject(expected)
})

test('left by the hall it stands, and goes on when it is shown again, but not when it is looked at', () => {
  const running = followHall(play([[0, { isPlaying: true }]]), null, inHall, 0)
  // The film has played 10 seconds when the song comes. It is stopped there and marked as
  // interrupted, and this mark makes it go on later.
  const left = followHall(running, inHall, song, 10_000)
  expect(look(left, 30)).toMatchObject({ currentTime: 10, isPlaying: false })
  // `withFilm` shows the hall a running film without changing `left`, so the next line can start
  // from the same interrupted film.
  const shown = withFilm(inHall, left, 30_000).slide as VideoSlide
  expect(shown.playbackState).toMatchObject({ currentTime: 10, isPlaying: true })
  expect(look(followHall(left, song, inHall, 30_000), 35)).toMatchObject({ currentTime: 15, isPlaying: true })
  // What the operator does with it meanwhile holds.
  const sought = steerFilm(left, MARK, film, { currentTime: 20 }, 20_000)
  // Seeking takes the mark of the interruption away, so being shown again doesn't start the film.
  expect(look(followHall(sought, song, inHall, 30_000), 35)).toMatchObject({
    currentTime: 20,
    isPlaying: false,
  })
})

test('one that has run out is at its beginning when it is shown again', () => {
  // At second 70 the film of 60 has run out, so leaving it puts it at its beginning without a mark
  // to go on.
  const left = followHall(play([[0, { isPlaying: true }]]), inHall, song, 70_000)
  expect(look(followHall(left, song, inHall, 80_000), 85)).toMatchObject({ currentTime: 0, isPlaying: false })
})

test('when the screens close, the film on the wall stands there, and all that were tried wait at their beginning', () => {
  const running = play([[0, { isPlaying: true }]])
  expect(look(stopFilms(running, inHall, 10_000), 30)).toMatchObject({ currentTime: 10, isPlaying: false })
  const interrupted = followHall(running, inHall, song, 10_000)
  // The hall has a song before it by now, so the film counts as one of the others. Rewinding also
  // clears its interruption; otherwise it would start by itself when it is shown at 30 seconds.
  const closed = stopFilms(interrupted, song, 20_000)
  expect(look(followHall(closed, song, inHall, 30_000), 35)).toMatchObject({
    currentTime: 0,
    isPlaying: false,
  })
})

test('another file begins anew, and so does the same item of another programme', () => {
  const films = play([[0, { isPlaying: true }]])
  // The key is the same here, but the stored film has another path and is passed over. Below, the
  // mark alone makes another key.
  expect(look(films, 5, { ...film, filePath: 'other.mp4' }).currentTime).toBe(0)
  expect(readFilm(findFilm(films, 'next sunday', film), 5000).currentTime).toBe(0)
})

test('from the start again it waits, also when it was interrupted', () => {
  const left = followHall(play([[0, { isPlaying: true }]]), inHall, song, 10_000)
  // Rewinding the time alone wouldn't do: the wish not to play is what removes the interruption.
  const again = rewindFilms(left, MARK, [film], 11_000)
  expect(look(followHall(again, song, inHall, 20_000), 25)).toMatchObject({
    currentTime: 0,
    isPlaying: false,
  })
})

test('what is set in its form holds at once; a corrected title leaves it as it is', () => {
  const films = play([[0, { isPlaying: true }]])
  const set = (playbackState: Partial<VideoPlaybackState>) => ({
    ...film,
    title: 'New',
    playbackState: { ...film.playbackState, ...playbackState },
  })
  // The very same object comes back, since only volume, sound and speed are compared, not the
  // title or the time. A new one would mean that the film was steered.
  expect(takeSettings(films, MARK, film, set({ currentTime: 3 }), 5000)).toBe(films)
  const quick = takeSettings(films, MARK, film, set({ playbackRate: 2 }), 5000)
  // Five seconds at normal speed and one at double speed: 5 + 2 = 7.
  expect(look(quick, 6)).toMatchObject({ currentTime: 7, playbackRate: 2, isPlaying: true })
})

test('a new page of the editor finds the hall’s film where it is by then, and all others at rest', () => {
  const tried = steerFilm(play([[0, { isPlaying: true }]]), MARK, other, { isPlaying: true }, 0)
  // Both films have run for 10 seconds, but just the one in the hall is packed as running.
  const packed = packFilms(tried, inHall, 10_000)
  const onAir = { ...look(tried, 10), currentTime: 17 }
  // Its clock begins anew.
  const found = unpackFilms({ films: JSON.parse(JSON.stringify(packed)), onAir }, 500)
  // The hall's own report of 17 wins over the packed 10. It was taken over at 500 ms of the new
  // clock, so 2 seconds later the film is at 19.
  expect(look(found, 2.5)).toMatchObject({ currentTime: 19, isPlaying: true })
  expect(look(found, 2.5, other)).toMatchObject({ currentTime: 10, isPlaying: false })
})
