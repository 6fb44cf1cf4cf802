import { isIos } from '#platform/native.ts'

/** The `inputMode` of a number that may be below zero: the number pad of iPhones has no minus. */
export const signedNumberMode = isIos ? undefined : 'decimal'
