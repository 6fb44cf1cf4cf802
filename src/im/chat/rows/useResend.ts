import type { ImMessage } from '#shared/im/messages.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useIm } from '../../Im.ts'

/** Sends a message again; only for one that has failed. */
export function useResend(message: ImMessage): (() => void) | undefined {
  const { sending } = useIm().messaging
  const confirm = useConfirm()
  return message.local === 'failed' ? () => void sending.retryFailedMessage(message, confirm) : undefined
}
