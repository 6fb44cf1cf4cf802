import { useTr } from '#i18n/locale.ts'
import type { MeetingView } from '#media/audio/meeting/MeetingRecorder.ts'
import { useMeetingRecorder } from '#media/audio/meeting/useMeetingRecorder.ts'
import { moveToBackground } from '#platform/appLifecycle.ts'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { useLeaveQuestion } from '#ui/layers/leaving.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { askOfMeeting, isRecorded, mayEndMeeting } from './mayEndMeeting.ts'

const isThere = ({ state }: MeetingView) => state !== 'idle'

/** The meeting that is recorded here. Whoever drops it or leaves is asked first when there is something to lose. */
export function useMeeting(chat: ConversationCoordinator) {
  const tr = useTr()
  const meeting = useMeetingRecorder(chat.meeting)
  const { state, segments } = meeting
  const isOn = isRecorded(meeting)

  const leaveApp = async () => {
    if (await mayEndMeeting(chat, tr)) await moveToBackground()
  }
  useLeaveQuestion(isOn, () => mayEndMeeting(chat, tr))
  // From the main conversation Back leads out of the app, and nothing else asks there.
  useBackHandlerWhen(state === 'requesting' || (isOn && chat.binding.isMain), () => {
    if (isOn) void leaveApp()
    else meeting.cancel()
    return isOn
  })

  const cancel = async () => {
    const message = tr('确定取消会议录音并放弃？已上传到电脑的分段会保留。')
    const question = { message, confirmText: tr('放弃'), danger: true }
    const isDropped = segments.length === 0 || (await askOfMeeting(chat.meeting, isThere, question)) === 'yes'
    if (!isDropped) return
    const hasLeft = chat.meeting
      .snapshot()
      .segments.some(({ status }) => status === 'uploaded' || status === 'uploading')
    meeting.cancel()
    if (hasLeft) chat.notices.screen(tr('会议录音已取消；已上传到电脑的分段仍留在 inbox，无需处理。'))
  }
  return { meeting, cancel }
}
