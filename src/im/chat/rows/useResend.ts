/*
 * Gives the action that sends a failed message again in the open chat.
 */
import type { ImMessage } from '#shared/im/messages.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { resend } from '../../data/send/submitComposer.ts'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'

/** Sends a message again; only for one that has failed. */
export function useResend(message: ImMessage): (() => void) | undefined {
  const { messaging } = useIm()
  const conv = useConv()
  const confirm = useConfirm()
  // Any other message gets undefined rather than an idle function, so that a caller can tell
  // whether there is anything to offer.
  return message.local === 'failed' ? () => void resend(messaging, conv, message, confirm) : undefined
}
