/*
 * Shows the voice side of the composer: a bar that records while it is held, and players for
 * recordings that are still waiting. Both work on the same ChatVoice. The bar hands a finished
 * recording over under the id it was made with; ChatVoice sends it or puts it among the waiting
 * ones, and the second component draws those from its snapshot.
 */
import { useEffect } from 'react'
import { ComposerSendButton } from '#composer/ComposerCard.tsx'
import { HoldToTalkBar } from '#composer/talk/HoldToTalkBar.tsx'
import { useHeldRecording } from '#composer/talk/useHeldRecording.ts'
import { useTr } from '#i18n/locale.ts'
import { AudioMessagePlayer } from '#media/audio/player/VoiceMessageBubble.tsx'
import { chatVoiceBitsPerSecond } from '#media/audio/recorder/recorderFormats.ts'
import type { UnfinishedRecording } from '#media/audio/recorder/unfinishedRecordings.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import type { ChatVoice } from './ChatVoice.ts'

/** Speaks to the chat while it is held. */
export function ChatTalkField({ voice }: { voice: ChatVoice }) {
  const tr = useTr()
  const { notice } = useIm().messaging
  // The id is fixed before recording begins, since keepAs needs it to name the place where the
  // recording is kept while it is being made.
  const id = useStore(voice, ({ nextId }) => nextId)
  // Bound to the id of this render, so ChatVoice can file a recording that ends late under the
  // right one. sends tells whether it goes out at once or waits.
  const take = (recording: UnfinishedRecording, sends: boolean) => void voice.take(id, recording, sends)
  // The effect does nothing on mount: renewId is itself the cleanup. When the bar goes away the id
  // is renewed, so a recording that still arrives under the old id doesn't share it with the next
  // one.
  useEffect(() => voice.renewId, [voice])
  const held = useHeldRecording({
    keepAs: voice.keyOf(id),
    bitsPerSecond: chatVoiceBitsPerSecond,
    onRecorded: take,
    onLeft: take,
    onError: ({ message }) => notice.showImNotice(tr(message)),
  })
  return <HoldToTalkBar {...held} />
}

/** Recordings that wait: they can be heard, sent and deleted. */
export function WaitingRecordings({ voice }: { voice: ChatVoice }) {
  const tr = useTr()
  // While one is being sent its buttons and player are disabled. A failed sending clears
  // isSending, and the recording can be tried again.
  const { waiting } = useStore(voice)
  return waiting.map(({ id, isSending, url: source, mediaType, durationMs, waveform }) => (
    <AudioMessagePlayer
      key={id}
      audio={{ type: 'audio', source, mediaType, durationMs, waveform }}
      resolveSource={async (source) => source}
      disabled={isSending}
      draftActions={
        <>
          <IconButton
            icon="trash"
            label={tr('删除录音')}
            disabled={isSending}
            data-once
            onClick={() => void voice.discard(id)}
          />
          <ComposerSendButton
            label={tr(isSending ? '发送中' : '发送录音')}
            disabled={isSending}
            onPress={() => void voice.send(id)}
          />
        </>
      }
    />
  ))
}
