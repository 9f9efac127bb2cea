import { createRequire } from 'node:module'

const require = createRequire(import.meta.url)

/** Calls the system's own libraries. Loaded when first needed, because the browser's start doesn't wait for it. */
export const koffi = (): typeof import('koffi') => require('koffi')
