import { useSyncExternalStore } from 'react'
import type { ConversationCoordinator } from './ConversationCoordinator.ts'

/** Whether the conversation's computer can be asked now. */
export const useReach = ({ binding }: ConversationCoordinator) =>
  useSyncExternalStore(binding.ctl.changes.subscribe, () => binding.reach)
