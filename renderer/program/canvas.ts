import type { ProjectionProfile } from '../../bridge/records/program'

/** In px. */
export interface CanvasSize {
  readonly width: number
  readonly height: number
}

/** The built-in output has no canvas of its own: its page is laid out on whatever display it opens on. */
export const BUILT_IN_CANVAS: CanvasSize = { width: 1920, height: 1080 }

export function getCanvasSize(profile: ProjectionProfile | null): CanvasSize {
  return {
    width: profile?.canvasWidth || BUILT_IN_CANVAS.width,
    height: profile?.canvasHeight || BUILT_IN_CANVAS.height,
  }
}
