import type { ProjectionProfile, Slide } from './program'
import type { ProgramMark } from './program-mark'
import type { SlideStyle } from './style'
import type { Widget, WidgetStates } from './widgets'

/** How the pages of a programme look, beside what each item brings along. */
export interface Looks {
  readonly defaultStyle: SlideStyle
  readonly globalWidgets: readonly Widget[]
  readonly widgetStates: WidgetStates
}

/**
 * Where the service stands for the people who watch, with all that their pages are made of. Meanwhile the operator looks
 * at other items, corrects them and tries looks: nothing of that moves the hall.
 */
export interface Hall extends Looks {
  /** the programme that the item is from; another one may have come since */
  readonly mark: ProgramMark
  /** with the section, page or screen that it is at; none while people have nothing of the programme to go on from */
  readonly slide: Slide | undefined
  readonly profiles: readonly ProjectionProfile[]
  /** The running order, by ids, as it was when the item last stood in it. What is left out gives way to its neighbour there. */
  readonly order?: readonly string[]
  /** Of files that were replaced before people came to this page, by their old ones. A film that runs stays the same. */
  readonly newAddresses?: Readonly<Record<string, string>>
  readonly phase: HallPhase
}

/**
 * `lit`: the page is on the screens. `black`: they were cleared, and the service still stands there. Nobody goes on from
 * the page where the service `begins anew`, or has `ended` with the last screen: whoever still sees it keeps it until the
 * next press, which shows what is chosen.
 */
export type HallPhase = 'lit' | 'black' | 'begins anew' | 'ended'
