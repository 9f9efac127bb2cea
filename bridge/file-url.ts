/** The address under which a page can show a file of this computer. Network shares carry their server's name. */
export function toFileUrl(absolutePath: string): string {
  const isOnShare = absolutePath.startsWith('\\\\')
  const pieces = absolutePath.replaceAll('\\', '/').split('/')
  return `file:${isOnShare ? '' : '///'}${pieces.map(encodePiece).join('/')}`
}

function encodePiece(piece: string): string {
  return /^[a-z]:$/i.test(piece) ? piece : encodeURIComponent(piece)
}
