/** An address as a value of a style, whatever characters it holds. */
export function cssUrl(url: string): string {
  return `url("${url.replace(/["\\\n\r\f]/g, encodeURIComponent)}")`
}
