/*
 * Gathers the model's limit, the loaded messages and the live run's last usage, and turns them
 * into the share that the ring shows. Nothing is drawn for a model without a limit.
 */
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { contextTokensUsed } from '../transcript/contextTokens.ts'
import { ContextUsageRing } from './ContextUsageRing.tsx'
import { contextUsage } from './contextUsage.ts'

/** Keeps what is counted apart from the rest of the header, which changes less often. */
export function ContextUsage({ ctl, chat }: { ctl: MultiNodeController; chat: ConversationCoordinator }) {
  const limit = useController(ctl, () => chat.binding.model?.contextLength)
  const messages = useStore(chat.transcript, ({ messages }) => messages)
  const msgOffset = useStore(chat.transcript, ({ msgOffset }) => msgOffset)
  const usage = useStore(chat.run, ({ live }) => live?.lastUsage)
  // Stands below the hooks so that they run even while the limit is still unknown.
  if (!limit) return null
  // Messages above the loaded window matter only to an estimate: at msgOffset 40 an estimate is
  // partial, while at 0, or with a count that isn't estimated, it isn't.
  const { tokens, isEstimate } = contextTokensUsed(messages, usage)
  const shown = contextUsage(tokens, limit)
  return shown && <ContextUsageRing usage={shown} isPartial={isEstimate && msgOffset > 0} />
}
