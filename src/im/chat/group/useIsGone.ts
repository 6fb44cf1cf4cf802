import { isGroupChat } from '#shared/im/conversationIds.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'

/** Whether the user has lost the open group: it was dissolved, or somebody removed them. */
export function useIsGone() {
  const conv = useConv()
  const isGone = useStore(useIm().messaging.groups.of(conv), (view) => view.isGone)
  return isGroupChat(conv) && isGone
}
