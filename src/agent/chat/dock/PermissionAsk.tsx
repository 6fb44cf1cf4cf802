import type { OpenAsks, PermissionDecision } from '#attention/answer/asks.ts'
import { PermissionSheet } from '#attention/answer/PermissionSheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { waitingInput } from './waitingInput.ts'

interface Props {
  chat: Pick<ConversationCoordinator, 'run' | 'transcript'>
  permission: NonNullable<OpenAsks['permission']>
  onDecide: (decision: PermissionDecision) => void
}

/** The assistant needs the user's leave. Where it doesn't say for what, the call that waits for it does. */
export function PermissionAsk({ chat, permission, onDecide }: Props) {
  const { permissionId, request, error } = permission
  const blocks = useStore(chat.run, ({ live }) => live?.blocks)
  const messages = useStore(chat.transcript, ({ messages }) => messages)
  const { description, command, paths = [], toolName } = request
  const isTold = Boolean(description || command || paths.length > 0)
  const given = isTold ? undefined : waitingInput(toolName, messages, blocks)
  return (
    <PermissionSheet
      // Nobody has read what comes to light only now.
      id={`${permissionId} ${given ?? ''}`}
      request={given ? { ...request, command: given } : request}
      onlyOnce={!isTold && !given}
      error={error}
      onDecide={onDecide}
    />
  )
}
