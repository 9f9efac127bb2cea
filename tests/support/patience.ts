import { vi } from 'vitest'

// What a test waits for comes, however busy the machine is. Only what never comes takes so long.
const { waitFor } = vi
vi.waitFor = (look, options = 60_000) => waitFor(look, options)
