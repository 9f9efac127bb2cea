import type { PackageMeta, ProgramDocument, ProjectionProfile } from '../../bridge/records'

/** The fixed names of a programme file: a zip archive of stored entries, the two documents first. */
export const QZ_PACKAGE = {
  EXTENSION: '.qz',
  MANIFEST_FILE: 'manifest.json',
  META_FILE: 'meta.json',
  SLIDES_DIR: 'assets/slides',
  IMAGE_SLIDES_DIR: 'assets/image-slides',
  BACKGROUNDS_IMAGES_DIR: 'assets/backgrounds/images',
  BACKGROUNDS_VIDEOS_DIR: 'assets/backgrounds/videos',
  ORIGINALS_PPT_DIR: 'assets/originals/ppt',
  ORIGINALS_PDF_DIR: 'assets/originals/pdf',
  FORMAT_VERSION: '1.1' satisfies PackageMeta['version'],
} as const

/**
 * Drops what outputs lay over items that are no longer in the programme. Answers the very same record when there
 * is nothing to drop.
 */
export function pruneOrphanProfileSlideOverrides(programme: ProgramDocument): ProgramDocument {
  if (!programme.profiles?.length) return programme
  const itemIds = new Set(programme.program.map(({ id }) => id))
  const profiles = programme.profiles.map((profile) => pruneProfileStyleOverrides(profile, itemIds))
  const isUnchanged = profiles.every((profile, index) => profile === programme.profiles[index])
  return isUnchanged ? programme : { ...programme, profiles }
}

function pruneProfileStyleOverrides(
  profile: ProjectionProfile,
  itemIds: ReadonlySet<string>,
): ProjectionProfile {
  if (!profile.styleOverrides?.slideOverrides) return profile
  const { slideOverrides, ...others } = profile.styleOverrides
  const all = Object.entries(slideOverrides)
  const kept = all.filter(([itemId]) => itemIds.has(itemId))
  if (kept.length === all.length) return profile
  return {
    ...profile,
    styleOverrides: kept.length > 0 ? { ...others, slideOverrides: Object.fromEntries(kept) } : others,
  }
}
