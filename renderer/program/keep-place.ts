import type { Slide } from '../../bridge/records/program'
import type { RunningOrder } from './items'
import { getBibleLogicalCursor, showBibleFrame } from './navigation'
import { clampIndex } from './plain-data'

/**
 * Puts a programme from the past where the service stands now: the same item, at the same section, page or second.
 * Whoever takes back an edit during the service must not throw the congregation back to an earlier page.
 */
export function keepPlace(past: RunningOrder, now: RunningOrder): RunningOrder {
  const known = new Map(now.program.map((slide) => [slide.id, slide]))
  const program = past.program.map((slide) => {
    const current = known.get(slide.id)
    return current && current !== slide ? withCursorOf(slide, current) : slide
  })
  const currentId = now.program[now.currentIndex]?.id
  const index = program.findIndex(({ id }) => id === currentId)
  return { program, currentIndex: index < 0 ? now.currentIndex : index }
}

function withCursorOf(slide: Slide, current: Slide): Slide {
  switch (slide.type) {
    case 'lyrics':
      if (current.type !== slide.type) return slide
      return { ...slide, currentSection: clampIndex(current.currentSection ?? 0, slide.sections.length) }
    case 'ppt':
    case 'pdf':
    case 'image':
      if (current.type !== slide.type) return slide
      return { ...slide, currentPage: clampIndex(current.currentPage ?? 0, slide.pages.length) }
    case 'bible':
      return current.type === slide.type ? showBibleFrame(slide, getBibleLogicalCursor(current)) : slide
    case 'video':
      // Another film begins anew.
      if (current.type !== slide.type || current.filePath !== slide.filePath) return slide
      return { ...slide, playbackState: current.playbackState }
    case 'sermon':
      if (current.type !== slide.type) return slide
      return {
        ...slide,
        currentProjectionIndex: clampIndex(
          current.currentProjectionIndex ?? 0,
          slide.projectionSlides.length,
        ),
        _revealedCount: current._revealedCount,
        _revealedCountByProjection: current._revealedCountByProjection,
      }
    default:
      return slide
  }
}
