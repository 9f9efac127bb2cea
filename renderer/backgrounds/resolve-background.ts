import type { BackgroundConfig, BackgroundResource } from '../../bridge/records'
import { fileNameOf } from '../system/file-name'
import { isSameBackground } from './background-path'

/**
 * The library's record of a background that may have been chosen long ago, on another computer or under another path:
 * by its id, else by its path, else by its file name alone.
 */
export function resolveBackgroundResource(
  background: BackgroundConfig | null | undefined,
  resources: readonly BackgroundResource[],
): BackgroundResource | undefined {
  if (!background || background.type === 'color') return undefined
  const { type, path, resourceId } = background
  const known = resourceId && resources.find(({ id }) => id === resourceId)
  if (known) return known
  if (!path) return undefined

  const sameType = resources.filter((resource) => resource.type === type)
  const samePath = sameType.filter(({ localPath }) => isEquivalentBackgroundPath(localPath, path))
  if (samePath.length > 0) return pickPreferredBackgroundResource(samePath)
  const name = fileNameOf(path)
  return pickPreferredBackgroundResource(sameType.filter(({ filename }) => filename === name))
}

/** One may be the end of the other: a shipped picture has a short path here and a full one there. */
export function isEquivalentBackgroundPath(one?: string | null, other?: string | null): boolean {
  return Boolean(one && other) && isSameBackground(one, other)
}

/** The one changed last; of equals the one made last, then the one with more presets. */
export function pickPreferredBackgroundResource(
  resources: readonly BackgroundResource[],
): BackgroundResource | undefined {
  const presets = ({ stylePresets }: BackgroundResource) => stylePresets?.length ?? 0
  return resources.toSorted(
    (one, other) =>
      other.updatedAt - one.updatedAt || other.createdAt - one.createdAt || presets(other) - presets(one),
  )[0]
}
