import type { ViewMode } from '../../bridge/phones/messages'
import { isMediaBackground } from '../../bridge/program-media'
import type { PreviewState, ProjectionData, SlideStyle, SlideType } from '../../bridge/records'
import { findFile, getNaming, nameFile, referenceTo } from './media-names'

/** A page as it goes to phones: written once for all of them, and with the files that it shows. */
interface Parcel {
  /** The same bytes for every phone: what a thousand slow ones haven't taken in yet lies here once. */
  readonly message: Buffer
  readonly files: ReadonlyMap<string, string>
}

/** What phones are shown: a page of the projection, or the operator's preview. Null where nothing is. */
export interface ShownPage<Page = ProjectionData | PreviewState> {
  readonly page: Page | null
  /** made when the first phone needs it */
  pack(): Parcel
}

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
    this.previous.set(profileId, page ? this.get(profileId) : this.empty)
    this.current.set(profileId, shown)
    return shown
  }

  /** What a phone sees that follows this output, or none. */
  get(profileId: string | null): ShownPage<Page> {
    // An output whose preview is empty is not one that has none yet.
    const general = this.mode === 'preview' ? this.current.get(null) : undefined
    return this.current.get(profileId) ?? general ?? this.empty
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
    let parcel: Parcel | undefined
    let naming: object | undefined
    const pack = () => {
      if (!parcel || naming !== getNaming()) parcel = this.pack(page)
      naming = getNaming()
      return parcel
    }
    return { page, pack }
  }

  private pack(page: Page | null): Parcel {
    const files = new Map<string, string>()
    const name = (reference: string) => {
      const path = findFile(reference)
      if (!path) return reference
      const file = nameFile(path)
      files.set(file.secret, path)
      return referenceTo(file)
    }
    const data = page && this.nameMedia(page, name)
    return { message: Buffer.from(JSON.stringify({ type: `${this.mode}_update`, data })), files }
  }
}

type Name = (reference: string) => string

const isPicture = (type: SlideType) => type === 'ppt' || type === 'pdf' || type === 'image'

export function nameMediaOfPage(page: ProjectionData, name: Name): ProjectionData {
  const { type, style, content, imageUrl, videoUrl, sermonImagePath } = page
  return {
    ...page,
    ...nameBackground(style, name),
    ...(content && (isPicture(type) || type === 'video') && { content: name(content) }),
    ...(imageUrl && { imageUrl: name(imageUrl) }),
    ...(videoUrl && { videoUrl: name(videoUrl) }),
    ...(sermonImagePath && { sermonImagePath: name(sermonImagePath) }),
  }
}

export function nameMediaOfPreview(preview: PreviewState, name: Name): PreviewState {
  const { slideType, style, content, items } = preview
  return {
    ...preview,
    ...nameBackground(style, name),
    ...((isPicture(slideType) || slideType === 'video') && {
      // Of a film phones show the file's name. Where it lies is nobody's business.
      content: content && (slideType === 'video' ? /[^\\/]*$/.exec(content)![0] : name(content)),
      items: items?.map((item) => ({ ...item, content: name(item.content) })),
    }),
  }
}

function nameBackground(style: SlideStyle | undefined, name: Name): { style?: SlideStyle } {
  const background = style?.background
  if (!style || !isMediaBackground(background)) return {}
  return { style: { ...style, background: { ...background, path: name(background.path) } } }
}
