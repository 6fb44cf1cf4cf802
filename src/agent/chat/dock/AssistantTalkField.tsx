import { useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { HoldToTalkBar } from '#composer/talk/HoldToTalkBar.tsx'
import { useHeldRecording } from '#composer/talk/useHeldRecording.ts'
import { useTr } from '#i18n/locale.ts'
import type { UnfinishedRecording } from '#media/audio/recorder/unfinishedRecordings.ts'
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
  const [isSending, setIsSending] = useState(false)
  const keep = async (recording: UnfinishedRecording, sends: boolean) => {
    const kept = chat.voice.take(recording)
    // It is a message before anybody can leave the conversation.
    if (sends) await chat.sendVoiceDraft()
    await kept
  }
  const take = async (recording: UnfinishedRecording, sends: boolean) => {
    // Told before the recording is there, for which the composer would show its player.
    flushSync(() => {
      setIsSending(sends)
      onBusy(sends ? 'sending' : undefined)
    })
    await keep(recording, sends)
    setIsSending(false)
  }
  const held = useHeldRecording({
    keepAs: chat.voice.key,
    onRecorded: (recording, sends) => void take(recording, sends),
    // A conversation that was left finds it at the next visit.
    onLeft: (recording, sends) => void (chat.isOpen && keep(recording, sends)),
    onError: ({ message }) => chat.notices.screen(tr(message)),
  })
  const busy = held.recording ? 'recording' : isSending ? 'sending' : undefined
  useEffect(() => {
    onBusy(busy)
    return () => onBusy(undefined)
  }, [busy])
  return (
    <HoldToTalkBar
      {...held}
      busy={held.busy || disabled === true}
      disabledLabel={isSending ? tr('发送中…') : undefined}
    />
  )
}
