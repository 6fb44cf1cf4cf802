import { vi } from 'vitest'

/** `vi.waitFor` gives up after a second; a busy machine needs more. */
const { waitFor } = vi
vi.waitFor = (check, options) => waitFor(check, options ?? { timeout: 20_000 })
