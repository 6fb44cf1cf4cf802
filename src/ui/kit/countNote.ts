import type { limitCounter } from '#shared/text/codePoints.ts'

/** Below a field: how much of its limit is used, in the manner of an error once it is too much. Nothing is cut off. */
export const countNote = ({ max, over, used }: ReturnType<typeof limitCounter>) => ({
  [over ? 'error' : 'hint']: `${used}/${max}`,
})
