import { readFileSync } from 'node:fs'

/** A few seconds of a corridor whose lamp flickers. */
export const corridor = readFileSync(new URL('corridor.mp4', import.meta.url))
