/** Where the time of a slide-deck import goes, on the console. */
export const ENABLE_PPT_PROFILE = process.env.PPT_IMPORT_PROFILE === '1'

export function profileLog(message: string, values?: Readonly<Record<string, unknown>>): void {
  if (!ENABLE_PPT_PROFILE) return
  const line = `[ppt-profile] ${message}`
  if (values) console.log(line, values)
  else console.log(line)
}
