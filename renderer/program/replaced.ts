import type {
  BiblePassage,
  BibleSlide,
  ImagePage,
  LyricsSlide,
  Slide,
  SlidePage,
} from '../../bridge/records/program'
import { isOtherSermon } from '../manuscript/other-sermon'
import { mayBeSameBook } from '../scripture/book-names'
import { hasOtherWords } from './other-words'
import { getSectionContent } from './sections'
import { verseNumbers } from './verse-numbers'

/**
 * Whether another song, reading, sermon or set of pictures was put in the place of an item's own. It begins as if it were new,
 * while a corrected item keeps its place and the looks of its parts. So does one of which too little is there to tell.
 */
export function isReplaced(before: Slide, now: Slide): boolean {
  if (before.type === 'lyrics' && now.type === 'lyrics') {
    return before.sections !== now.sections && hasOtherWords(writeSong(before), writeSong(now))
  }
  if (before.type === 'bible' && now.type === 'bible') {
    return (
      before.passages !== now.passages &&
      haveNothingInCommon(listVerses(before), listVerses(now), isSameVerse)
    )
  }
  if ('pages' in before && 'pages' in now) {
    return before.pages !== now.pages && haveNothingInCommon<Picture>(before.pages, now.pages, isSamePicture)
  }
  if (before.type === 'sermon' && now.type === 'sermon')
    return isOtherSermon(before.manuscript, now.manuscript)
  return before.type !== now.type
}

const haveNothingInCommon = <T>(
  before: readonly T[],
  now: readonly T[],
  isSame: (one: T, other: T) => boolean,
): boolean =>
  before.length > 0 && now.length > 0 && !before.some((one) => now.some((other) => isSame(one, other)))

/** Lines that name a part of a song, as every other song has them. */
const HEADING =
  /^[^\p{L}\n]*(?:第.{1,3}[节節段]|[主副导導]歌|[前间間尾]奏|[桥橋]段?|尾[声聲]|verse|(?:pre-?)?chorus|refrain|bridge|intro|outro|tag|ending)[^\p{L}\n]*$/gimu

const writeSong = ({ sections }: LyricsSlide): string =>
  sections.map(getSectionContent).join('\n').replace(HEADING, '')

interface NamedVerse extends Pick<BiblePassage, 'bookName' | 'chapter'> {
  readonly number: number
}

const listVerses = ({ passages }: BibleSlide): NamedVerse[] =>
  passages.flatMap(({ bookName, chapter, verses }) =>
    verseNumbers(verses).map((number) => ({ bookName, chapter, number })),
  )

/** Other versions have the same verse in other words, and in other numbers of lines. */
const isSameVerse = (one: NamedVerse, other: NamedVerse): boolean =>
  one.number === other.number && one.chapter === other.chapter && mayBeSameBook(one.bookName, other.bookName)

type Picture = SlidePage | ImagePage

/** A picture that was copied into the library is still the same one. */
const isSamePicture = (one: Picture, other: Picture): boolean =>
  namesOf(one).some((name) => namesOf(other).includes(name))

const namesOf = (page: Picture): string[] => {
  const sourcePath = 'sourcePath' in page ? page.sourcePath : undefined
  return [page.imageUrl, sourcePath, page.cloudRef?.checksum].flatMap((name) => name || [])
}
