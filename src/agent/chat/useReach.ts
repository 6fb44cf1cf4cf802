import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from './ConversationCoordinator.ts'

/** Whether the conversation's computer can be asked now. */
export const useReach = ({ binding }: ConversationCoordinator) =>
  useStore(binding.ctl.changes, () => binding.reach)
