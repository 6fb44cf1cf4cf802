import type { MeetingView } from '#media/audio/meeting/MeetingRecorder.ts'
import type { Translate } from '#shared/text/translate.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

export const isRecorded = ({ state }: Pick<MeetingView, 'state'>) =>
  state === 'recording' || state === 'finishing'

/** Whether the conversation may be left: a meeting that is being recorded would end with it. */
export async function mayEndMeeting(
  { meeting }: Pick<ConversationCoordinator, 'meeting'>,
  tr: Translate,
): Promise<boolean> {
  if (!isRecorded(meeting.snapshot())) return true
  const over = new AbortController()
  const stop = meeting.subscribe(() => isRecorded(meeting.snapshot()) || over.abort())
  const isSure = await confirmDialog({
    message: tr('会议录音进行中，退出将停止录音。已上传的分段会保留。确定退出？'),
    confirmText: tr('退出'),
    danger: true,
    until: over.signal,
  })
  stop()
  if (isSure) meeting.stopForExit()
  return isSure || over.signal.aborted
}
