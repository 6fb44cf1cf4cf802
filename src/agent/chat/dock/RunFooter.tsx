import { useEnterSends } from '#composer/sendMode.ts'
import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { useReach } from '../useReach.ts'
import { DockFooter } from './DockFooter.tsx'

interface Props {
  chat: ConversationCoordinator
  /** The composer is there for talking. */
  isTalking: boolean
  isRecording: boolean
}

/** What goes on, or else what the composer is good for. */
export function RunFooter({ chat, isTalking, isRecording }: Props) {
  const tr = useTr()
  const isRunning = useStore(chat.run, ({ running, live }) => running && live !== undefined)
  // A computer that is away may have slept since.
  const isWorking = useReach(chat) !== 'away' && isRunning
  const hasText = useStore(chat.draft, ({ text }) => text.trim() !== '')
  const enterSends = useEnterSends()
  const writing = enterSends ? tr('回车发送') : tr('随时提问')
  const idle = !isTalking ? writing : hasText ? tr('文字草稿已保留') : tr('语音输入')
  const state = isRecording ? tr('正在录音') : isWorking ? tr('正在工作') : idle
  return <DockFooter isWorking={isWorking}>{state}</DockFooter>
}
