import type { ViewMode } from '../../bridge/phones/messages'
import {
  findChanges,
  layChanges,
  type PreviewChanges,
  type PreviewNews,
} from '../../bridge/phones/preview-changes'
import { PHONE_PATHS } from '../../bridge/phones/requests'
import type { PreviewState, ProjectionData } from '../../bridge/records'
import { isPicture, type NameFile, nameBackground } from '../../bridge/shown-files'
import { findFile, getNaming, nameDrawing, nameFile, referenceTo } from './media-names'

/** A page as it goes to phones: with names of its own for the files that it shows. */
interface Parcel<Page> {
  readonly data: Page | null
  readonly files: ReadonlyMap<string, string>
  readonly drawings: ReadonlyMap<string, string>
}

/** What phones are shown: a page of the projection, or the preview of its item. Null where nothing is. */
export interface ShownPage<Page = ProjectionData | PreviewState> {
  readonly page: Page | null
  /** made when the first phone needs it */
  pack(): Parcel<Page>
  /**
   * The message that brings a phone here, from the preview that it has got. The same bytes for every phone: what a
   * thousand slow ones haven't taken in yet lies here once.
   */
  write(before?: PreviewState): Buffer
  /** The same for phones that ask for no drawings. */
  writeWhole(): Buffer
  /** whether some phone may have it */
  isWritten(): boolean
}

/** In letters. To ask for a smaller one takes a phone longer than to have it on every page. */
const LARGE_DRAWING = 10_000

/** Only pages of the projection have any. */
const widgetsOf = (page: ProjectionData | PreviewState | null) =>
  page && 'widgets' in page ? { widgets: page.widgets } : undefined

/** The newest page of one kind, and of each output that ever had one. They outlive the service. */
export class ShownPages<Page extends ProjectionData | PreviewState> {
  private readonly empty: ShownPage<Page>
  /** null: the pages that belong to no output */
  private readonly current = new Map<string | null, ShownPage<Page>>()
  /** A phone may only just ask for the picture of a page when the next one comes. */
  private readonly previous = new Map<string | null, ShownPage<Page>>()

  constructor(
    readonly mode: ViewMode,
    private readonly nameMedia: (page: Page, name: (reference: string) => string) => Page,
  ) {
    this.empty = this.wrap(null)
  }

  show(profileId: string | null, page: Page | null): ShownPage<Page> {
    const shown = this.wrap(page)
    const before = page ? this.get(profileId) : this.empty
    // Several may follow each other before the phones hear of it.
    if (!page || before.isWritten()) this.previous.set(profileId, before)
    this.current.set(profileId, shown)
    return shown
  }

  /** What has happened on the pages since they came, for phones that ask for them now. */
  follow(change: (page: Page) => Page): void {
    for (const [profileId, { page }] of this.current) {
      const changed = page && change(page)
      if (changed !== page) this.show(profileId, changed)
    }
  }

  /** What a phone sees that follows this output, or none. */
  get(profileId: string | null): ShownPage<Page> {
    return this.current.get(profileId) ?? this.empty
  }

  /** Whether something was said of this output. */
  has(profileId: string | null): boolean {
    return this.current.has(profileId)
  }

  /** Last week's outputs take their pages with them. */
  keepOnly(profileIds: ReadonlySet<string>): void {
    for (const pages of [this.current, this.previous]) {
      for (const id of pages.keys()) if (id !== null && !profileIds.has(id)) pages.delete(id)
    }
  }

  all(): ShownPage<Page>[] {
    return [...this.current.values(), ...this.previous.values()]
  }

  private wrap(page: Page | null): ShownPage<Page> {
    let parcel: Parcel<Page> | undefined
    let naming: object | undefined
    let messages = new Map<PreviewState | 'whole' | undefined, Buffer>()
    const pack = () => {
      if (!parcel || naming !== getNaming()) {
        parcel = this.pack(page)
        messages = new Map()
      }
      naming = getNaming()
      return parcel
    }
    const write = (before?: PreviewState) => {
      const { data } = pack()
      const message =
        messages.get(before) ?? this.write(data, before && findChanges(before, page as PreviewState))
      messages.set(before, message)
      return message
    }
    const writeWhole = () => {
      const { data, drawings } = pack()
      if (drawings.size === 0) return write()
      const message = messages.get('whole') ?? this.write(data && { ...data, ...widgetsOf(page) }, undefined)
      messages.set('whole', message)
      return message
    }
    return { page, pack, write, writeWhole, isWritten: () => messages.size > 0 }
  }

  private pack(page: Page | null): Parcel<Page> {
    const files = new Map<string, string>()
    const name = (reference: string) => {
      const path = findFile(reference)
      if (!path) return reference
      const file = nameFile(path)
      files.set(file.secret, path)
      return referenceTo(file)
    }
    const drawings = new Map<string, string>()
    const widgets = widgetsOf(page)?.widgets?.map((widget) => {
      if (widget.type !== 'svg-animation' || widget.svgContent.length < LARGE_DRAWING) return widget
      const secret = nameDrawing(widget.svgContent)
      drawings.set(secret, widget.svgContent)
      return { ...widget, svgContent: `${PHONE_PATHS.drawings}${secret}` }
    })
    return { data: page && { ...this.nameMedia(page, name), ...(widgets && { widgets }) }, files, drawings }
  }

  private write(data: Page | null, changes: PreviewChanges | undefined): Buffer {
    if (!changes) return Buffer.from(JSON.stringify({ type: `${this.mode}_update`, data }))
    // With the names that phones know the media by.
    const named = Object.keys(changes).map((field) => [field, data?.[field as keyof Page] ?? null])
    return Buffer.from(JSON.stringify({ type: 'preview_change', data: Object.fromEntries(named) }))
  }
}

/** The preview for all, and those of the outputs, which mostly differ from it in their looks only. */
export class ShownPreviews extends ShownPages<PreviewState> {
  private readonly differences = new Map<string, PreviewChanges>()

  constructor() {
    super('preview', nameMediaOfPreview)
  }

  /** An output whose preview is empty is not one that has none yet. */
  override get(profileId: string | null): ShownPage<PreviewState> {
    return this.has(profileId) ? super.get(profileId) : super.get(null)
  }

  override keepOnly(profileIds: ReadonlySet<string>): void {
    super.keepOnly(profileIds)
    for (const id of this.differences.keys()) if (!profileIds.has(id)) this.differences.delete(id)
  }

  take(news: PreviewNews): void {
    if (news && 'changes' in news) {
      const { page } = this.get(null)
      if (page) this.showEverywhere(layChanges(page, news.changes))
      return
    }
    // Another item: what outputs had otherwise belonged to the one before.
    for (const id of this.differences.keys()) this.differences.set(id, {})
    this.showEverywhere(news)
  }

  takeForOutput(profileId: string, news: PreviewNews): void {
    if (news && 'changes' in news) {
      // From now on it goes along with the preview for all.
      this.differences.set(profileId, news.changes)
      this.showDifferent(profileId, news.changes)
    } else {
      this.differences.delete(profileId)
      this.show(profileId, news)
    }
  }

  private showEverywhere(preview: PreviewState | null): void {
    this.show(null, preview)
    for (const [id, differences] of this.differences) this.showDifferent(id, differences)
  }

  private showDifferent(profileId: string, differences: PreviewChanges): void {
    const { page } = this.get(null)
    this.show(profileId, page && layChanges(page, differences))
  }
}

function nameMediaOfPreview(preview: PreviewState, name: NameFile): PreviewState {
  const { slideType, style, content, items } = preview
  return {
    ...preview,
    ...nameBackground(style, name),
    ...((isPicture(slideType) || slideType === 'video') && {
      // Of a film phones show the file's name. Where it lies is nobody's business.
      content: content && (slideType === 'video' ? content.split(/[\\/]/).at(-1)! : name(content)),
      items: items?.map((item) => ({ ...item, content: name(item.content) })),
    }),
  }
}
