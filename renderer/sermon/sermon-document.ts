import { create } from 'zustand'
import type { SermonMeta } from '../../bridge/records/program'
import type { ManuscriptStats } from '../manuscript/parse-manuscript'
import { combineMarkdown, parseFrontMatter } from '../program/sermon-text/manuscript'
import { isOtherSermon } from '../program/sermon-text/other-sermon'
import type { OutlineEntry } from './blocks/outline'
import { nameWholeAddresses } from './blocks/whole-addresses'
import { isUnwritten } from './preaching/sermon-templates'
import type { SermonItem } from './save-queue'
import type { Pages } from './sermon-pages'

/** What was decided about the pages of one sermon. */
export interface KeptSermon {
  readonly projectionSlides: Pages
  /** what was decided about pages whose text has gone, for the moment when it comes back */
  readonly gonePages: Pages
  /** the text as it was when somebody decided about its pages last, or when it came here */
  readonly decidedFor: string
  /** what stood above it when it came here */
  readonly heading: Partial<SermonMeta>
}

export interface SermonState extends KeptSermon {
  /** null until the editor has handed a sermon over */
  readonly item: SermonItem | null
  /** grows with every text that comes in from there: each is written in a surface of its own */
  readonly loadCount: number
  /** whether the running order has an item for it */
  readonly isInProgram: boolean
  readonly meta: SermonMeta
  /** Markdown without the header */
  readonly body: string
  /** the body as it stood at the last pause, for those who needn't follow every key */
  readonly settledBody: string
  /** empty when the manuscript has no file of its own */
  readonly manuscriptFilePath: string
  /** the file beside which its pictures lie, when it has been exported to another folder since */
  readonly picturesBeside?: string
  /** those whose place this one has taken, for the moment when their text comes back */
  readonly otherSermons: readonly KeptSermon[]
  readonly outline: readonly OutlineEntry[]
  readonly stats: ManuscriptStats
  /** Set for an empty manuscript. The chooser shows while the body is blank. */
  readonly wantsTemplate: boolean
  /** grows with every change */
  readonly revision: number
  /** the newest revision that the editor holds */
  readonly savedRevision: number
}

export const NO_STATS: ManuscriptStats = {
  charCount: 0,
  wordCount: 0,
  estimatedMinutes: 0,
  projectionCount: 0,
}

/** The sermon being written. */
export const useSermon = create<SermonState>(() => ({
  item: null,
  loadCount: 0,
  isInProgram: false,
  meta: { title: '' },
  body: '',
  settledBody: '',
  manuscriptFilePath: '',
  projectionSlides: [],
  gonePages: [],
  decidedFor: '',
  heading: {},
  otherSermons: [],
  outline: [],
  stats: NO_STATS,
  wantsTemplate: false,
  revision: 0,
  savedRevision: 0,
}))

/**
 * The text for which somebody has just decided about a page. A sermon that was begun here has taken no other one's place:
 * however often its first words are written anew, it stays the same.
 */
export const decideFor = ({ decidedFor, body, otherSermons }: SermonState): string =>
  otherSermons.length === 0 && !isOtherSermon(decidedFor, '') ? decidedFor : body

/** Whether a field above the text still says what it said of the sermon that stood here before. */
export const isLeftBehind = ({ meta, otherSermons }: SermonState, field: keyof SermonMeta): boolean =>
  otherSermons.some(({ heading }) => heading[field] === meta[field])

export const hasContent = ({ body }: SermonState) => /\S/.test(body)
export const isChanged = ({ revision, savedRevision }: SermonState) => revision !== savedRevision

/** The sermon as its item holds it, without the pages. */
export function describeSermon({ meta, body, manuscriptFilePath, picturesBeside }: SermonState) {
  const manuscript = combineMarkdown(meta, picturesBeside ? nameWholeAddresses(body, picturesBeside) : body)
  return {
    title: meta.title || '讲章',
    manuscript,
    manuscriptMeta: parseFrontMatter(manuscript).meta,
    manuscriptFilePath,
    notesAreNamed: true,
    ...(!meta.title && isUnwritten(body, meta.preachingType) && { placeholder: true as const }),
  }
}
