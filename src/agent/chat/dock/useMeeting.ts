import { sendFileToHost } from '#files/computer/hostFiles.ts'
import { useTr } from '#i18n/locale.ts'
import { useMeetingRecorder } from '#media/audio/meeting/useMeetingRecorder.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { filledText } from '#shared/records.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { hostInboxPath } from '../sending/enclosures/uploadDraftFile.ts'

/** The recorder for meetings, whose sound goes to the conversation's computer and is summed up there. */
export function useMeeting(ctl: MultiNodeController, chat: ConversationCoordinator) {
  const tr = useTr()
  const { binding, notices } = chat
  const meeting = useMeetingRecorder({
    keepAs: binding.world === 'workspace' ? chat.voice.key : undefined,
    resolveDir: () => hostInboxPath(binding, chat.cwd),
    async upload(file, dir) {
      const path = filledText((await sendFileToHost(ctl, binding.host ?? '', file, dir)).path)
      if (!path) throw new Error(tr('上传未完成'))
      return { path }
    },
    onComplete: (record) => void chat.sendMeetingRecord(record),
  })
  /** Asks first when there is something to lose. */
  const cancel = async () => {
    const { segments } = meeting
    const message = tr('确定取消会议录音并放弃？已上传到电脑的分段会保留。')
    const isSure =
      segments.length === 0 || (await confirmDialog({ message, confirmText: tr('放弃'), danger: true }))
    if (!isSure) return
    meeting.cancel()
    const hasLeft = segments.some(({ status }) => status === 'uploaded' || status === 'uploading')
    if (hasLeft) notices.screen(tr('会议录音已取消；已上传到电脑的分段仍留在 inbox，无需处理。'))
  }
  return { meeting, cancel }
}
