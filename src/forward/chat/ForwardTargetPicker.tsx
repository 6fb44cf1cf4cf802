/*
 * Connects the recipient picker with the sending of chat content: at each try it asks for the
 * source, runs forwardToTargets and tells the outcome. A try in which somebody failed leaves the
 * sheet open and the run unfinished, so that the next one can go on from it.
 */
import { messagingFor } from '#im/data/Messaging.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { useContentFiles } from '../content/useContentFiles.ts'
import { RecipientPickerSheet } from '../picker/RecipientPickerSheet.tsx'
import { noteForwardedTo } from '../picker/recents.ts'
import type { RecipientTarget } from '../picker/recipients.ts'
import { useForwardRun } from '../picker/useForwardRun.ts'
import type { Recipients } from '../picker/useRecipients.ts'
import { type ForwardSource, forwardToTargets, outcomeText } from './forwardToTargets.ts'

interface Props {
  ctl: MultiNodeController
  title: string
  searchHint: string
  recipients: Recipients
  /** Asked for at each try; nothing when there is nothing to send, which the user has been told. */
  sourceNow: () => ForwardSource | undefined
  /** Stays open until everything is sent. */
  isHeld?: boolean
  onClose: Close
  onForwarded?: () => void
}

/** Chooses who gets something of the chats, and sends it. Only whoever didn't get it stays chosen for another try. */
export function ForwardTargetPicker(props: Props) {
  const { ctl, isHeld, onClose, onForwarded, recipients, searchHint, sourceNow, title } = props
  const sending = useForwardRun(ctl, recipients)
  const { busy, forwarding, isListed, isOpen, setBusy } = sending
  const files = useContentFiles(ctl)

  // Resolves to the targets that are done when others failed: with lin reached and zhou not, to
  // lin alone. Otherwise it resolves to an empty list.
  const send = async (targets: readonly RecipientTarget[], note: string) => {
    const source = sourceNow()
    // Leaves before anything has begun, so there is no busy state or ledger entry to undo.
    if (!source) return []
    sending.begin(targets)
    const run = { ctl, files, forwarding, source, isListed, onBusy: setBusy }
    const outcome = await forwardToTargets(run, targets, note)
    forwarding.end()
    setBusy('')
    // Noted after a partial failure, too, but only for those who got everything.
    noteForwardedTo(recipients.me, outcome.done)
    if (outcome.done.length > 0) void messagingFor(ctl).chats.refreshConversations()
    if (outcome.failed > 0) {
      sending.tellTrouble(outcomeText(outcome))
      return outcome.done
    }
    sending.tellSuccess(outcomeText(outcome))
    // Only when nobody failed; a partial failure returns above and keeps the run for the next try.
    forwarding.finish()
    // The sheet may have been closed during the send. Then the success is still told, but neither
    // callback is called.
    if (isOpen()) {
      onForwarded?.()
      onClose()
    }
    return []
  }

  return (
    <RecipientPickerSheet
      ctl={ctl}
      title={title}
      searchHint={searchHint}
      recipients={recipients}
      recents={sending.recents}
      busy={busy}
      trouble={sending.trouble}
      isHeld={isHeld}
      close={onClose}
      onCancel={forwarding.cancel}
      onSend={send}
    />
  )
}
