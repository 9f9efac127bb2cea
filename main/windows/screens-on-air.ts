import type { ProjectionData } from '../../bridge/records'
import { createProjectorOnDisplay, getOpenOutputs, showOnOutput } from './output-windows'
import {
  createProjectorWindow,
  getProjectorPlace,
  isProjectorOpen,
  projectorPage,
  showOnProjector,
} from './projector-window'

/** What the hall sees, for a start after the program has died in the middle of a service. */
export interface ScreensOnAir {
  /** the single projector window; `displayId` is absent for one in a frame */
  readonly projector?: { readonly displayId?: number; readonly page?: ProjectionData }
  readonly outputs: readonly {
    readonly profileId: string
    readonly displayId: number
    readonly page?: ProjectionData
  }[]
}

/** Nothing while every screen is closed. */
export function readScreensOnAir(): ScreensOnAir | undefined {
  const outputs = getOpenOutputs()
  if (isProjectorOpen())
    return { projector: { displayId: getProjectorPlace(), page: projectorPage.read() }, outputs }
  return outputs.length > 0 ? { outputs } : undefined
}

/** Opens them where they were, each on its page. */
export function reopenScreens({ projector, outputs }: ScreensOnAir): void {
  for (const { profileId, displayId, page } of outputs) {
    if (page) showOnOutput(profileId, stopFilm(page))
    createProjectorOnDisplay(profileId, displayId)
  }
  if (!projector) return
  if (projector.page) showOnProjector(stopFilm(projector.page))
  // The operator may have been quicker.
  if (!isProjectorOpen())
    createProjectorWindow({ displayId: projector.displayId, windowed: projector.displayId === undefined })
}

/** The editor doesn't know any more that it ran. */
const stopFilm = (page: ProjectionData): ProjectionData =>
  page.videoState ? { ...page, videoState: { ...page.videoState, isPlaying: false } } : page
