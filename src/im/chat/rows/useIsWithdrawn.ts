/*
 * Follows the rows of the thread and tells whether the message with this seq was withdrawn.
 */
import { useStore } from '#ui/useStore.ts'
import { withdrawnIn } from '../../data/threads/withdrawn.ts'
import { useThread } from '../ChatContext.ts'

export const useIsWithdrawn = (seq = 0) => useStore(useThread(), ({ rows }) => withdrawnIn(rows).has(seq))
