import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'

interface Speech {
  /** An older relay speaks a whole text at once only. */
  canStream: boolean
  /** After so many bytes a stream breaks off. */
  breaksAfter: number | undefined
  /** What is understood of every recording. */
  heard: string
}

export const speechOf = stateOf(
  (_: World): Speech => ({
    canStream: true,
    breaksAfter: undefined,
    heard: '周六七点东门见，我带炉子和咖啡，你带点水果就行。',
  }),
)
