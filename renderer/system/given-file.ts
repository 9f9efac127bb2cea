/**
 * Where a file lies that was dropped on the page or chosen in it; null for one that comes from no disk, such as a
 * picture out of a web page. Browsers keep this from pages, so the shell is asked.
 */
export async function getPathForFile(file: File): Promise<string | null> {
  const name = `given-file-${crypto.randomUUID()}`
  const page = globalThis as unknown as Record<string, File | undefined>
  page[name] = file
  try {
    return await files.getPathOf(name)
  } catch {
    return null
  } finally {
    delete page[name]
  }
}
