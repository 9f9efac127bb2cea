/*
 * Makes LONGEST_WAIT_MS the timeout of vi.waitFor calls without options.
 */
import { vi } from 'vitest'
import { LONGEST_WAIT_MS } from './longest-wait'

/**
 * Kept from before the replacement, which would otherwise call itself.
 */
const { waitFor } = vi
vi.waitFor = (look, options = LONGEST_WAIT_MS) => waitFor(look, options)
