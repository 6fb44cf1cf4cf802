import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import type { ConversationBinding } from './ConversationBinding.ts'

/** The computer of a conversation as people know it, and whether it can be reached. */
export function useConversationHost(ctl: MultiNodeController, binding: ConversationBinding) {
  const tr = useTr()
  const row = useController(ctl, (ctl) => ctl.hosts.find(({ device }) => device === binding.host))
  const reach = useController(ctl, () => binding.reach)
  const isCloud = binding.cloudIdentity !== undefined
  return {
    name: isCloud ? tr('我的云 Nimbra') : row?.name || tr('未命名电脑'),
    isCloud,
    online: reach === 'there',
    /** The phone itself looks for its connection, so nobody can tell how the computer is. */
    isConnecting: reach === 'no link',
  }
}
