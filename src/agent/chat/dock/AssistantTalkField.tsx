import { useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { HoldToTalkBar } from '#composer/talk/HoldToTalkBar.tsx'
import { useTr } from '#i18n/locale.ts'
import { useVoiceRecorder } from '#media/audio/recorder/useVoiceRecorder.ts'
import { maxVoiceRecordingMs, type VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

interface Props {
  chat: ConversationCoordinator
  disabled?: boolean
  /** Tells whether something is being recorded, or sent without having been shown first. */
  onBusy: (what: 'recording' | 'sending' | undefined) => void
}

/** In the place of the field: speaks to the assistant while it is held. */
export function AssistantTalkField({ chat, disabled, onBusy }: Props) {
  const tr = useTr()
  const isLetGo = useRef(false)
  const [isSending, setIsSending] = useState(false)
  const take = async (draft: VoiceDraft) => {
    const sends = isLetGo.current || draft.durationMs >= maxVoiceRecordingMs
    isLetGo.current = false
    // Told before the recording is there, for which the composer would show its player.
    flushSync(() => {
      setIsSending(sends)
      onBusy(sends ? 'sending' : undefined)
    })
    await chat.voice.take(draft)
    if (sends) await chat.sendVoiceDraft()
    setIsSending(false)
  }
  const recorder = useVoiceRecorder({
    keepAs: chat.voice.key,
    onDraft(draft) {
      void take(draft)
      recorder.reset()
    },
    onError: ({ message }) => chat.notices.screen(tr(message)),
  })
  const { state, level, start, stop, cancel } = recorder
  const busy = state === 'recording' ? 'recording' : isSending ? 'sending' : undefined
  useEffect(() => {
    onBusy(busy)
    return () => onBusy(undefined)
  }, [busy])
  return (
    <HoldToTalkBar
      recording={state === 'recording'}
      failed={state === 'error'}
      busy={state === 'stopping' || disabled === true}
      maxMs={maxVoiceRecordingMs}
      level={level}
      disabledLabel={isSending ? tr('发送中…') : undefined}
      overlayScope="chat"
      onStart={() => {
        isLetGo.current = false
        void start()
      }}
      onSend={() => {
        isLetGo.current = true
        stop()
      }}
      onCancel={cancel}
      onInterrupt={stop}
    />
  )
}
