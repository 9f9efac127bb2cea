/**
 * The forms in which a programme names its media. The first test that holds decides:
 * cloud reference, built-in background, package, user library, absolute; anything else lies in the resources folder.
 */

const CLOUD_PREFIX = 'cloud:'
const USER_PREFIX = 'user:'

/** "cloud:bucket/storage path": a file of a cloud space, found through the reference record beside the path. */
export const isCloudRefPath = (path: string) => path.startsWith(CLOUD_PREFIX)

/** "image/name" or "video/name": a background that ships with the program. */
export const isBuiltinBackgroundPath = (path: string) => /^(image|video)\/[^/]+$/.test(path)

/** "assets/…": a file inside a programme package; only the package's own manifest holds such paths. */
export const isPackagePath = (path: string) => path.startsWith('assets/')

/** "user:image/name" or "user:video/name": a file of the user's own library. */
export const isUserResourcePath = (path: string) => path.startsWith(USER_PREFIX)

/** From a drive letter, the root, or a network share. */
export const isAbsoluteFilePath = (path: string) => /^([A-Za-z]:|\/|\\\\)/.test(path)

/** A user-library path relative to the library's folder. */
export const stripUserPrefix = (path: string) => path.slice(USER_PREFIX.length)

/** The path that stands beside a reference record. */
export const formatCloudRefPath = (ref: { bucket: string; checksum: string; ext: string }) =>
  `${CLOUD_PREFIX}${ref.bucket}/${ref.checksum}${ref.ext}`

/** Where the library keeps a video's thumbnail: beside it, under the video's name. */
export const getVideoThumbnailPath = (videoPath: string) => videoPath.replace(/\.(mp4|webm|mov)$/i, '.png')
