import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { getUserDataPath } from '../resources/resource-paths'

/** The folder of copies that exist only to be uploaded. */
export async function getUploadCacheDir(): Promise<string> {
  const folder = join(getUserDataPath(), 'cloud-upload', 'cache')
  await mkdir(folder, { recursive: true })
  return folder
}
