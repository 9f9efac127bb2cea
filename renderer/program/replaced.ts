import type { LyricsSlide, Slide } from '../../bridge/records/program'
import { haveSameVerse, nameVerses } from './named-verses'
import { hasOtherWords, haveLittleInCommon } from './other-words'
import { numberPictures } from './same-pictures'
import { getSectionContent } from './sections'
import { isOtherSermon } from './sermon-text/other-sermon'

/**
 * Whether another song, reading, sermon or set of pictures was put in the place of an item's own. It begins as if it were
 * new, while a corrected item keeps its place and the looks of its parts. So does one of which too little is there to tell.
 */
export function isReplaced(before: Slide, now: Slide): boolean {
  if (before.type === 'lyrics' && now.type === 'lyrics') {
    if (before.sections === now.sections) return false
    return !isTranslated(before, now) && hasOtherWords(writeSong(before), writeSong(now))
  }
  if (before.type === 'bible' && now.type === 'bible') {
    if (before.passages === now.passages) return false
    const [old, current] = [before, now].map(({ passages }) => passages.map((passage) => nameVerses(passage)))
    const isLeft = old.some((one) => current.some((other) => haveSameVerse(one, other)))
    return old.length > 0 && current.length > 0 && !isLeft
  }
  if ('pages' in before && 'pages' in now) {
    if (before.pages === now.pages) return false
    const [old, current] = numberPictures(before.pages, now.pages)
    return haveLittleInCommon(new Set(old), new Set(current))
  }
  if (before.type === 'sermon' && now.type === 'sermon')
    return isOtherSermon(before.manuscript, now.manuscript)
  return before.type !== now.type
}

/** Lines that name a part of a song, as every other song has them. */
const HEADING =
  /^[^\p{L}\n]*(?:第.{1,3}[节節段]|[主副导導]歌|[前间間尾]奏|[桥橋]段?|尾[声聲]|verse|(?:pre-?)?chorus|refrain|bridge|intro|outro|tag|ending)[^\p{L}\n]*$/gimu

/** Words in another script tell nothing: under the same title and in as many parts, they are sung to the same tune. */
function isTranslated(before: LyricsSlide, now: LyricsSlide): boolean {
  const [isHan, isNowHan] = [before, now].map((song) => /\p{Script=Han}/u.test(writeSong(song)))
  return isHan !== isNowHan && before.title === now.title && before.sections.length === now.sections.length
}

const writeSong = ({ sections }: LyricsSlide): string =>
  sections.map(getSectionContent).join('\n').replace(HEADING, '')
