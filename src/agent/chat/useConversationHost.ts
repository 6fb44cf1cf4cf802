import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import type { ConversationBinding } from './ConversationBinding.ts'

/** The computer of a conversation as people know it. One that isn't listed counts as online. */
export function useConversationHost(ctl: MultiNodeController, { host, cloudIdentity }: ConversationBinding) {
  const tr = useTr()
  const row = useController(ctl, (ctl) => ctl.hosts.find(({ device }) => device === host))
  const isCloud = cloudIdentity !== undefined
  return {
    name: isCloud ? tr('我的云 Nimbra') : row?.name || tr('未命名电脑'),
    isCloud,
    online: row?.online !== false,
  }
}
