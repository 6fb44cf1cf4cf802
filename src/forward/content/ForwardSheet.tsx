/*
 * Sends one payload to the picked targets and tells how that went. The picker hands the targets
 * and the note to send, which opens the run with begin, lets sendContent go through the targets in
 * order, and then closes it with finish on success and with end in both cases. The list of reached
 * keys is shared between the callback and the error handling: it says whom to name, whom to
 * remember as recent, and what goes back to the picker.
 */
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { errorMessage } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isAiConsentDeclined } from '#shared/account/AiConsentStore.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { outcomeText } from '../chat/forwardToTargets.ts'
import { RecipientPickerSheet } from '../picker/RecipientPickerSheet.tsx'
import { noteForwardedTo } from '../picker/recents.ts'
import type { RecipientTarget } from '../picker/recipients.ts'
import { useForwardRun } from '../picker/useForwardRun.ts'
import { useRecipients } from '../picker/useRecipients.ts'
import type { ForwardPayload } from './payload.ts'
import { sendContent, UploadError } from './sendContent.ts'
import { useContentFiles } from './useContentFiles.ts'

interface Props {
  ctl: MultiNodeController
  /** The computer on which the files of the content lie. */
  host?: string
  payload: ForwardPayload
  onClose: Close
}

/** Sends a text, pictures or a video from outside the chats to anybody. Closing doesn't stop it, cancelling does. */
export function ForwardSheet({ ctl, host, onClose, payload }: Props) {
  const tr = useTr()
  const recipients = useRecipients(ctl)
  const sending = useForwardRun(ctl, recipients)
  const { busy, forwarding, isListed, setBusy } = sending
  const files = useContentFiles(ctl, host, payload)

  const send = async (targets: readonly RecipientTarget[], note: string) => {
    sending.begin(targets)
    // Filled in the order of the targets, as sendContent serves one after the other. Its length is
    // therefore also the index of the target at which a failed run stopped.
    const reached: string[] = []
    const onReached = ({ key }: RecipientTarget) => void reached.push(key)
    const run = { files, forwarding, host, isListed, onBusy: setBusy, onReached, payload }
    let hasFailed = false
    try {
      const named = await sendContent(run, targets, note)
      forwarding.finish()
      const missing = fillPlaceholders(tr('({n} 个附件发不成文件,只写了文件名)'), { n: named })
      sending.tellSuccess(`${tr('已转发')}(${targets.length})${named > 0 ? missing : ''}`)
      onClose()
    } catch (error) {
      hasFailed = true
      const text = tr(errorMessage(error))
      // Whoever wants no AI is told so by those who asked.
      if (!isAiConsentDeclined(error)) {
        // An UploadError comes before the first target, so its words stand alone; a later failure
        // gets the prefix, as in 转发失败：已取消.
        const trouble = error instanceof UploadError ? text : `${tr('转发失败')}：${text}`
        // An open sheet shows who is left.
        const done = sending.isOpen() ? [] : reached
        const got = done.length > 0 ? [outcomeText({ done, failed: 0, reasons: [] })] : []
        // With one of three reached, targets[1] is the one that failed and may have got some
        // parts. After an UploadError it is targets[0].
        const missed = forwarding.missed(targets[reached.length]!.name)
        sending.tellTrouble([trouble, ...got, ...missed].join('；'))
      }
    }
    forwarding.end()
    setBusy('')
    // Runs after a failure too, so those who got everything before it still count as recent.
    noteForwardedTo(recipients.me, reached)
    void messagingFor(ctl).chats.refreshConversations()
    return hasFailed ? reached : []
  }

  return (
    <RecipientPickerSheet
      ctl={ctl}
      title={tr('转发给')}
      searchHint={tr('搜索会话、联系人、AI 同事…')}
      recipients={recipients}
      recents={sending.recents}
      busy={busy}
      trouble={sending.trouble}
      close={onClose}
      onCancel={forwarding.cancel}
      onSend={send}
    />
  )
}
