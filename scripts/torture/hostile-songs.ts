import type { Desk } from './desk'
import type { Dice } from './dice'
import { spoil } from './hostile-programs'
import { inTime } from './witness'

const PAGE = {
  data: [
    {
      id: 1,
      title: '脚前的灯',
      lyrics: '你的话是我脚前的灯',
      artist_name: '佚名',
      language: 'zh',
      version: 1,
    },
  ],
  pagination: { has_more: false, next_version: 1, next_id: 1 },
}
/** Bytes that the interface takes which makes the services misbehave. */
const LARGEST_ANSWER = 90_000

/** The song service answers with something else than songs. Whatever comes of it, songs can be searched after it. */
export async function takesHostileSongs(desk: Desk, dice: Dice): Promise<void> {
  const spoilt = spoil(PAGE, dice)
  const body = Buffer.byteLength(JSON.stringify(spoilt)) < LARGEST_ANSWER ? spoilt : '<html>'
  const services = await desk.program.services()
  await services.fail({ path: '/sync/songs', status: 200, body })
  const search = desk.editor.page.evaluate(async () => {
    // A failure is an answer too.
    await church.startSongSync().catch(() => {})
    return church.searchSongs('灯')
  })
  const found = await inTime('the search for songs', search)
  await services.reset()
  if (!Array.isArray(found)) throw new Error('songs can no longer be searched')
}
