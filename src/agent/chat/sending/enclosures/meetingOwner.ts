import type { ConversationBinding } from '#agent/chat/ConversationBinding.ts'
import { sendFileToHost } from '#files/computer/hostFiles.ts'
import { tr } from '#i18n/locale.ts'
import type { MeetingOwner } from '#media/audio/meeting/meetingCapture.ts'
import { filledText } from '#shared/records.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import { hostInboxPath } from './uploadDraftFile.ts'

/** A meeting is recorded for a conversation: its sound goes to that computer, where the assistant sums it up. */
export const meetingOwner = (
  binding: ConversationBinding,
  cwd: () => string,
  onComplete: MeetingOwner['onComplete'],
  isInSight: () => boolean,
): MeetingOwner => ({
  resolveDir: () => hostInboxPath(binding, cwd()),
  async upload(file, dir, signal) {
    const shouldAbort = () => signal.aborted
    const path = filledText(
      (await sendFileToHost(binding.ctl, binding.host, file, dir, { shouldAbort })).path,
    )
    if (!path) throw new Error(tr('上传未完成'))
    return { path }
  },
  onComplete,
  // In sight the bar says it.
  onError: (error) => isInSight() || lateWord(tr('会议录音'))(error),
  onBack: binding.computer.onBack,
})
