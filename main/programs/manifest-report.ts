/*
 * Builds a report on the backgrounds a programme refers to and the overrides left behind by
 * deleted items. Leftovers are sought in the programme as it came in, backgrounds in the pruned
 * manifest that the report also carries. Each background, whether of an item or shared, passes
 * through one lookup that adds where it resolves to and whether something is there.
 */
import { stat } from 'node:fs/promises'
import { isMediaBackground, type MediaBackground, sharedBackgrounds } from '../../bridge/program-media'
import type { BackgroundType, ProgramDocument, ProjectionProfile } from '../../bridge/records'
import { isCloudRefPath } from '../../bridge/resource-paths'
import { toAbsolutePath } from '../resources/resource-paths'
import { pruneOrphanProfileSlideOverrides } from './package-format'

/** What an output lays over an item that the programme no longer has. */
export interface OrphanProfileSlideOverride {
  readonly profileId: string
  readonly profileName: string
  readonly slideId: string
  readonly backgroundPath?: string
}

export interface BackgroundReference {
  readonly scope: 'slide' | 'default-style' | 'profile' | 'profile-slide-override'
  readonly profileId?: string
  /**
   * Both profile fields are set only where a profile owns the background.
   */
  readonly profileName?: string
  readonly slideId?: string
  readonly slideTitle?: string
  readonly path: string
  readonly backgroundType: BackgroundType
  /**
   * For a cloud reference this is the reference itself, unchanged.
   */
  readonly resolvedPath: string
  /**
   * For a local path, that something lies there, which may also be a folder. Cloud references
   * count as existing without being looked up.
   */
  readonly exists: boolean
}

/** For finding out why a background is missing. */
export interface CleanManifestDebugReport {
  readonly exportedAt: string
  readonly slideCount: number
  readonly orphanProfileSlideOverrides: readonly OrphanProfileSlideOverride[]
  readonly referencedBackgrounds: readonly BackgroundReference[]
  readonly manifest: ProgramDocument
}

export async function buildCleanManifestDebugReport(
  programme: ProgramDocument,
): Promise<CleanManifestDebugReport> {
  // The orphans below must come from `programme`, not from this: they are what pruning is there to
  // drop.
  const manifest = pruneOrphanProfileSlideOverrides(programme)
  return {
    exportedAt: new Date().toISOString(),
    slideCount: programme.program.length,
    orphanProfileSlideOverrides: findOrphans(programme),
    referencedBackgrounds: await Promise.all([...listBackgrounds(manifest)]),
    manifest,
  }
}

/**
 * An override is an orphan when its key is no id in the programme. With items a and b, an override
 * for c is listed, once for each profile that has it.
 */
function findOrphans({ program, profiles }: ProgramDocument): OrphanProfileSlideOverride[] {
  const itemIds = new Set(program.map(({ id }) => id))
  return (profiles ?? []).flatMap(({ id, name, styleOverrides }) =>
    Object.entries(styleOverrides?.slideOverrides ?? {})
      .filter(([slideId]) => !itemIds.has(slideId))
      .map(([slideId, { background }]) => ({
        profileId: id,
        profileName: name,
        slideId,
        ...(background?.path && { backgroundPath: background.path }),
      })),
  )
}

/**
 * Yields lookups that are already running, so spreading them starts them all at once, while
 * Promise.all keeps this order: the items' own backgrounds first, then the shared ones.
 */
function* listBackgrounds(manifest: ProgramDocument): Generator<Promise<BackgroundReference>> {
  const titles = new Map(manifest.program.map(({ id, title }) => [id, title]))
  for (const { id, title, style } of manifest.program) {
    if (!isMediaBackground(style?.background)) continue
    yield describe({ scope: 'slide', slideId: id, slideTitle: title }, style.background)
  }
  for (const { scope, profile, slideId, background } of sharedBackgrounds(manifest)) {
    const place = {
      scope,
      ...(profile && nameProfile(profile)),
      ...(slideId !== undefined && { slideId, slideTitle: titles.get(slideId) }),
    }
    yield describe(place, background)
  }
}

const nameProfile = ({ id, name }: ProjectionProfile) => ({ profileId: id, profileName: name })

async function describe(
  place: Pick<BackgroundReference, 'scope' | 'profileId' | 'profileName' | 'slideId' | 'slideTitle'>,
  { path, type }: MediaBackground,
): Promise<BackgroundReference> {
  return { ...place, path, backgroundType: type, ...(await resolveBackgroundDebugPath(path)) }
}

async function resolveBackgroundDebugPath(path: string) {
  if (isCloudRefPath(path)) return { resolvedPath: path, exists: true }
  const resolvedPath = toAbsolutePath(path)
  // Any failure of stat counts as absent, a denied permission as well, so one bad path can't fail
  // the whole report.
  const exists = await stat(resolvedPath).then(
    () => true,
    () => false,
  )
  return { resolvedPath, exists }
}
