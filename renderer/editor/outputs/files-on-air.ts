import { isFromAfar } from '../../../bridge/program-media'
import type { Hall } from '../../../bridge/records/hall'
import type { ProjectionData } from '../../../bridge/records/payload'
import { nameMediaOfPage } from '../../../bridge/shown-files'
import { useNewAddresses } from '../../system/new-addresses'
import { findFileUrl } from '../../system/resource-folders'

/** What comes to the hall now, with what its files hold by now. */
export const withNewestFiles = (hall: Hall): Hall => ({ ...hall, newAddresses: useNewAddresses.getState() })

/** A page for the outputs: under the address of a replaced file they would go on showing what it held before. */
export const addressFiles = (page: ProjectionData, { newAddresses = {} }: Hall): ProjectionData =>
  nameMediaOfPage(page, (path) => newAddresses[firstAddressOf(path)] ?? path)

/** The addresses under which the files of a page were first shown. */
export function listFiles(page: ProjectionData | null): string[] {
  const addresses = new Set<string>()
  if (page)
    nameMediaOfPage(page, (path) => {
      addresses.add(firstAddressOf(path))
      return path
    })
  addresses.delete('')
  return [...addresses]
}

const firstAddressOf = (path: string) => (isFromAfar(path) ? '' : findFileUrl(path))
