/**
 * The `file:` address under which a page can show a resource. The two folders come from the bridge and may still be
 * empty: the address then loads nothing, and the page draws again once it knows them. A file that is only in the
 * cloud has no address.
 */
export function pathToUrl(filePath: string, resourcePath = '', userResourcePath = ''): string {
  if (filePath.startsWith('cloud:')) return ''
  const pieces = absolutePath(filePath, resourcePath, userResourcePath).replaceAll('\\', '/').split('/')
  return `file:///${pieces.map(encodePiece).join('/')}`
}

function absolutePath(filePath: string, resourcePath: string, userResourcePath: string): string {
  if (filePath.startsWith('user:')) return `${userResourcePath}/${filePath.slice('user:'.length)}`
  return /^([a-z]:|\/)/i.test(filePath) ? filePath : `${resourcePath}/${filePath}`
}

function encodePiece(piece: string): string {
  return /^[a-z]:$/i.test(piece) ? piece : encodeURIComponent(piece)
}
