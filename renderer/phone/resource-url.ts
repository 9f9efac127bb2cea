import { PHONE_PATHS } from '../../bridge/phones/requests'

/**
 * Pages name their media as the service knows them. Computers with an older version say where a file lies instead, and
 * know it by a part of that path.
 */
const SERVED_PATHS = [
  /(?:image|video)\/[^/]+$/,
  /(?:ppt|pdf)-cache\/[^/]+\/[^/]+$/,
  /qz-packages\/.+$/,
  /cloud-cache\/[^/]+$/,
]

/** The address under which the service hands out a file that a page names. `resourceBase`: the service's "/resources". */
export function convertResourceUrl(reference: string, resourceBase: string): string {
  // Some manuscripts have their pictures inside.
  if (!reference || /^(https?:\/\/|data:)/.test(reference)) return reference
  if (reference.startsWith('user:')) {
    const origin = resourceBase.replace(/\/resources\/?$/, '')
    return `${origin}/user-resources/${encodeSigns(reference.slice('user:'.length))}`
  }
  return `${resourceBase}/${findServedPath(cleanPath(reference))}`
}

function findServedPath(path: string): string {
  for (const pattern of SERVED_PATHS) {
    const served = pattern.exec(path)
    if (served) return served[0]
  }
  return /resources\/(.+)$/.exec(path)?.[1] ?? (path.slice(path.lastIndexOf('/') + 1) || path)
}

/** Addresses are encoded already; in a plain path some signs would end it. */
function cleanPath(reference: string): string {
  const path = reference.replace(/^file:\/\/\/?/, '')
  return (path === reference ? encodeSigns(path) : path).replaceAll('\\', '/')
}

const encodeSigns = (path: string) => path.replace(/[%#?]/g, encodeURIComponent)

/** A film is streamed from wherever it lies. */
export function getFilmUrl(path: string, resourceBase: string): string {
  return (
    path && `${resourceBase.replace('/resources', '')}${PHONE_PATHS.film}?path=${encodeURIComponent(path)}`
  )
}
