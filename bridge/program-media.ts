import type {
  BackgroundConfig,
  DocumentSlide,
  ImagePage,
  PartialSlideStyle,
  ProgramDocument,
  ProjectionProfile,
  Slide,
  SlidePage,
  StyleOverrides,
} from './records'
import { isBuiltinBackgroundPath, isCloudRefPath } from './resource-paths'

/** How a rewriting of a programme's media treats each place that names a file. */
interface MediaRewrite {
  background(background: BackgroundConfig): BackgroundConfig
  documentPage(page: SlidePage): SlidePage
  original(item: DocumentSlide): Pick<DocumentSlide, 'filePath' | 'fileCloudRef'>
  imagePage(page: ImagePage): ImagePage
}

/**
 * The programme with every media path that travels in a package rewritten. Sections, sermon pages and videos keep
 * theirs. Items and the default style get a null background where they have none; for outputs null would take the
 * inherited background away, so an absent one stays absent there.
 */
export function rewriteMedia(programme: ProgramDocument, rewrite: MediaRewrite): ProgramDocument {
  return {
    ...programme,
    program: programme.program.map((item) => rewriteItem(item, rewrite)),
    ...(programme.defaultStyle && { defaultStyle: rewriteStyle(programme.defaultStyle, rewrite) }),
    ...(programme.profiles && {
      profiles: programme.profiles.map((profile) => rewriteProfile(profile, rewrite)),
    }),
  }
}

function rewriteItem(item: Slide, rewrite: MediaRewrite): Slide {
  const styled = item.style ? { ...item, style: rewriteStyle(item.style, rewrite) } : item
  switch (styled.type) {
    case 'ppt':
    case 'pdf': {
      const { filePath: _path, fileCloudRef: _ref, ...others } = styled
      return { ...others, ...rewrite.original(styled), pages: (styled.pages ?? []).map(rewrite.documentPage) }
    }
    case 'image':
      return { ...styled, pages: (styled.pages ?? []).map(rewrite.imagePage) }
    default:
      return styled
  }
}

function rewriteStyle<Style extends PartialSlideStyle>(style: Style, rewrite: MediaRewrite): Style {
  return { ...style, background: style.background ? rewrite.background(style.background) : null }
}

function rewriteProfile(profile: ProjectionProfile, rewrite: MediaRewrite): ProjectionProfile {
  if (!profile.styleOverrides) return profile
  const { slideOverrides } = profile.styleOverrides
  const styleOverrides: StyleOverrides = {
    ...rewriteOwnBackground(profile.styleOverrides, rewrite),
    ...(slideOverrides && {
      slideOverrides: Object.fromEntries(
        Object.entries(slideOverrides).map(([id, override]) => [id, rewriteOwnBackground(override, rewrite)]),
      ),
    }),
  }
  return { ...profile, styleOverrides }
}

function rewriteOwnBackground<Style extends PartialSlideStyle>(style: Style, rewrite: MediaRewrite): Style {
  return style.background ? { ...style, background: rewrite.background(style.background) } : style
}

/** A background that shows a picture or a video. */
export type MediaBackground = BackgroundConfig & { readonly type: 'image' | 'video'; readonly path: string }

export function isMediaBackground(
  background: BackgroundConfig | null | undefined,
): background is MediaBackground {
  return Boolean(background?.path) && (background?.type === 'image' || background?.type === 'video')
}

interface SharedBackground {
  readonly scope: 'default-style' | 'profile' | 'profile-slide-override'
  readonly profile?: ProjectionProfile
  readonly slideId?: string
  readonly background: MediaBackground
}

/** The picture and video backgrounds beside those of the items: the default style's, then output by output. */
export function* sharedBackgrounds({ defaultStyle, profiles }: ProgramDocument): Generator<SharedBackground> {
  if (isMediaBackground(defaultStyle?.background)) {
    yield { scope: 'default-style', background: defaultStyle.background }
  }
  for (const profile of profiles ?? []) {
    const overrides = profile.styleOverrides
    if (isMediaBackground(overrides?.background)) {
      yield { scope: 'profile', profile, background: overrides.background }
    }
    for (const [slideId, { background }] of Object.entries(overrides?.slideOverrides ?? {})) {
      if (isMediaBackground(background))
        yield { scope: 'profile-slide-override', profile, slideId, background }
    }
  }
}

/**
 * The files that a saved programme only names, by their paths: films, the pictures of a sermon, and the backgrounds that
 * single sections and pages have. On another computer they are missing.
 */
export function listMediaLeftBehind({ program, profiles }: ProgramDocument): Set<string> {
  const overrides = (profiles ?? []).flatMap(({ styleOverrides }) =>
    Object.values(styleOverrides?.slideOverrides ?? {}),
  )
  const styles = [
    ...program.flatMap(stylesInside),
    ...overrides.flatMap(({ sectionOverrides }) => Object.values(sectionOverrides ?? {})),
  ]
  const backgrounds = styles.flatMap((style) =>
    isMediaBackground(style?.background) ? [style.background.path] : [],
  )
  const paths = [...program.flatMap(filesShownIn), ...backgrounds]
  return new Set(paths.filter((path) => path && !isBuiltinBackgroundPath(path) && !isFromAfar(path)))
}

function stylesInside(item: Slide): readonly (PartialSlideStyle | undefined)[] {
  if (item.type === 'sermon') return item.projectionSlides.map(({ style }) => style)
  if (item.type !== 'lyrics') return []
  return item.sections.map((section) => (typeof section === 'string' ? undefined : section.style))
}

function filesShownIn(item: Slide): readonly string[] {
  if (item.type === 'video') return [item.filePath]
  return item.type === 'sermon' ? item.projectionSlides.map(({ imagePath = '' }) => imagePath) : []
}

/** Whether it is no path of this computer. */
export const isFromAfar = (path: string) => isCloudRefPath(path) || /^(https?|data|blob):/i.test(path)
