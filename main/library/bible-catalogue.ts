import { ensureCloudResourcesTable, getCloudResources } from '../resources/cloud-rows'
import type { BibleVersionInfo } from './bible-files'

/** A version as the web service offers it. */
export interface OfferedBible extends BibleVersionInfo {
  readonly code: string
  /** of the download, in bytes */
  readonly size?: number
}

/** The catalogue's entry for a version, and the download that fetches it. */
export const getBibleCatalogueId = (version: string) => `bible-${version}`

/** Each version once, in the catalogue's order. A catalogue that can't be read offers nothing. */
export function listOfferedBibles(): ReadonlyMap<string, OfferedBible> {
  const offered = new Map<string, OfferedBible>()
  try {
    ensureCloudResourcesTable()
    for (const { filename, size, metadataJson } of getCloudResources('bible')) {
      const metadata: Partial<OfferedBible> = JSON.parse(metadataJson ?? '{}')
      const code = metadata.code || filename.replace('.db', '')
      offered.set(code, { ...metadata, code, ...(size && { size }) })
    }
  } catch (error) {
    console.warn('[Bible Service] The catalogue is not readable:', error)
  }
  return offered
}
