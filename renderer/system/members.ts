import type { ChurchAPI } from '../../bridge/page-bridge'
import { inPageLanguage } from './in-page-language'

type Operations = {
  readonly [Name in keyof ChurchAPI as ChurchAPI[Name] extends (...args: never[]) => unknown
    ? Name
    : never]: ChurchAPI[Name]
}

/**
 * The bridge's operations under the names of one subject: `{ open: 'openProjector' }`. The bridge is looked up at
 * each call, so modules can load in pages without one. What it says for people comes in the page's language.
 */
export function bridgeMembers<const Names extends Readonly<Record<string, keyof Operations>>>(
  names: Names,
): { readonly [Name in keyof Names]: Operations[Names[Name]] } {
  const members = Object.entries(names).map(([name, operation]) => [
    name,
    inPageLanguage((...args: unknown[]) => (church[operation] as (...args: unknown[]) => unknown)(...args)),
  ])
  return Object.freeze(Object.fromEntries(members))
}
