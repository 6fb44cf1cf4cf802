import type { MeetingView } from '#media/audio/meeting/MeetingRecorder.ts'
import type { Translate } from '#shared/text/translate.ts'
import { type ConfirmOptions, confirmDialog } from '#ui/layers/confirmDialog.tsx'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

export const isRecorded = ({ state }: Pick<MeetingView, 'state'>) =>
  state === 'recording' || state === 'finishing'

type Meeting = ConversationCoordinator['meeting']

/** Asks about a meeting; the question closes by itself as soon as it no longer `matters`. */
export async function askOfMeeting(
  meeting: Pick<Meeting, 'snapshot' | 'subscribe'>,
  matters: (view: MeetingView) => boolean,
  question: Omit<ConfirmOptions, 'until'>,
): Promise<'yes' | 'no' | 'over'> {
  const over = new AbortController()
  const stop = meeting.subscribe(() => matters(meeting.snapshot()) || over.abort())
  const isSure = await confirmDialog({ ...question, until: over.signal })
  stop()
  if (over.signal.aborted) return 'over'
  return isSure ? 'yes' : 'no'
}

/** Whether the conversation may be left: a meeting that is being recorded would end with it. */
export async function mayEndMeeting(
  { meeting }: Pick<ConversationCoordinator, 'meeting'>,
  tr: Translate,
): Promise<boolean> {
  if (!isRecorded(meeting.snapshot())) return true
  const answer = await askOfMeeting(meeting, isRecorded, {
    message: tr('会议录音进行中，退出将停止录音。已上传的分段会保留。确定退出？'),
    confirmText: tr('退出'),
    danger: true,
  })
  if (answer === 'yes') meeting.stopForExit()
  return answer !== 'no'
}
