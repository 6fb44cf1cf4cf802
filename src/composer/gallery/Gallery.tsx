/*
 * Shows the audio players, voice bubbles, meeting bars and a talk composer on one page, filled
 * with made-up data. Two generated sounds become object URLs when the module loads, and the
 * samples build on them: message parts name a URL as their source, while chat voices are looked up
 * by file id. The transcript and the URLs for those ids are stored at import, so they are in place
 * before the first render. The meeting bars get plain handles whose actions do nothing. The
 * composer at the bottom is different: it runs on the recorder hook and keeps its own state.
 */
import { rememberVoiceUrl } from '#files/relay/chatMedia.ts'
import { MeetingRecorderBar } from '#media/audio/meeting/MeetingRecorderBar.tsx'
import type { MeetingSegment } from '#media/audio/meeting/meetingCapture.ts'
import type { MeetingHandle } from '#media/audio/meeting/useMeetingRecorder.ts'
import { voiceTranscripts } from '#media/audio/messages/heardVoices.ts'
import { VoiceBubble } from '#media/audio/messages/VoiceBubble.tsx'
import { AudioPlayer } from '#media/audio/player/AudioPlayer.tsx'
import { AudioMessagePlayer } from '#media/audio/player/VoiceMessageBubble.tsx'
import { useVoiceRecorder } from '#media/audio/recorder/useVoiceRecorder.ts'
import { maxVoiceRecordingMs } from '#media/audio/recorder/VoiceRecorder.ts'
import type { AudioPart } from '#shared/transcript/sessionMessages.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { ComposerCard, ComposerRow, ComposerSendButton } from '../ComposerCard.tsx'
import { HoldToTalkBar } from '../talk/HoldToTalkBar.tsx'
import { VoiceModeToggle } from '../talk/VoiceModeToggle.tsx'
import { useComposerVoiceMode } from '../talk/voiceMode.ts'
import styles from './gallery.module.css'
import { babble, waveform } from './sounds.ts'

const nothing = () => {}
/**
 * Made once at import and not while rendering, so the URLs stay the same across renders. They also
 * serve as React keys and as stored voice URLs.
 */
const shortUrl = URL.createObjectURL(babble(12))
const longUrl = URL.createObjectURL(babble(42))
/**
 * Without a transcription the key is left out altogether, not set to undefined.
 */
const part = (source: string, durationMs: number, transcription?: AudioPart['transcription']): AudioPart => ({
  type: 'audio',
  mediaType: 'audio/wav',
  source,
  durationMs,
  waveform,
  ...(transcription && { transcription }),
})

/**
 * The source doubles as the React key, so samples that share a sound need different ones. A
 * fragment such as "#2" does that without changing which blob the URL opens. The last source is no
 * URL at all: resolve rejects it, which brings up the player's failure.
 */
const messages: AudioPart[] = [
  part(shortUrl, 12_000),
  part(`${shortUrl}#2`, 12_000, {
    status: 'completed',
    text: '明早九点前把三家店的排班发给我，城西店周六多安排两个人。',
  }),
  part(`${shortUrl}#3`, 4_000, { status: 'running' }),
  part(`${longUrl}#4`, 42_000, { status: 'failed', error: '语音转写未完成' }),
  part('missing', 7_000),
]

const nobody = { username: 'demo', account: 'demo', httpAuth: () => null }
/**
 * The file ids are the keys under which the transcript and the URLs below are stored, so an id has
 * to change in both places. The second voice gives its length as 0, although its sound lasts 42
 * seconds.
 */
const chatVoices = [
  { fileId: 'short', durationMs: 12_000 },
  { fileId: 'long', durationMs: 0 },
  { fileId: 'mine', durationMs: 12_000, mine: true },
]
voiceTranscripts.set('mine', { text: '周六七点东门见，我带炉子和咖啡，你带点水果就行。', open: true })
rememberVoiceUrl('short', Promise.resolve(shortUrl))
rememberVoiceUrl('long', Promise.resolve(longUrl))
rememberVoiceUrl('mine', Promise.resolve(`${shortUrl}#mine`))

/**
 * A complete handle for the samples to be spread over. Its 4,504,000 ms are 4,504 seconds, that is
 * 1:15:04, which shows a time with hours in it.
 */
const resting: MeetingHandle = {
  state: 'recording',
  durationMs: 4_504_000,
  segments: [],
  error: undefined,
  isMuted: false,
  // Has to return a promise, so the shared no-op doesn't fit here.
  start: async () => {},
  finish: nothing,
  cancel: nothing,
  stopForExit: nothing,
  retryFailed: nothing,
}
const hour = (index: number, status: MeetingSegment['status']): MeetingSegment => ({
  index,
  name: '',
  status,
})
/**
 * Whatever an entry leaves out keeps its value from resting: the third is finishing with one
 * segment failed, and still stands at 1:15:04.
 */
const meetings: Partial<MeetingHandle>[] = [
  { state: 'recording', segments: [hour(1, 'uploaded'), hour(2, 'recording')] },
  { state: 'recording', segments: [hour(1, 'recording')], isMuted: true },
  { state: 'finishing', segments: [hour(1, 'uploaded'), hour(2, 'failed')] },
  {
    state: 'error',
    segments: [hour(1, 'uploading')],
    error: '麦克风连接中断，录音已停止（已录内容保留，可结束并整理）',
  },
]

/**
 * Being async, it turns the throw into a rejected promise, which is how a player learns that a
 * sound can't be had. Other sources are playable URLs already and come back unchanged.
 */
async function resolve(source: string) {
  if (source === 'missing') throw new Error('书房台式机没有回应')
  return source
}

/** Everything that records and plays: open it under `npx vite`, with ?theme=dark, ?lang=en and ?scale=2.4. */
export const Gallery = () => (
  <main className={`agent-chat ${styles.page}`}>
    <div className={styles.thread}>
      {messages.map((audio) => (
        <div key={audio.source} className={styles.own}>
          <AudioMessagePlayer audio={audio} resolveSource={resolve} />
        </div>
      ))}
      {chatVoices.map((voice) => (
        <div key={voice.fileId} className={styles.chat}>
          <VoiceBubble ctl={nobody} name="a.wav" me="demo" stamp={<time>18:21</time>} {...voice} />
        </div>
      ))}
      {meetings.map((meeting) => (
        <div key={meeting.state} className={styles.chat}>
          <ComposerCard>
            <MeetingRecorderBar meeting={{ ...resting, ...meeting }} onCancel={nothing} />
          </ComposerCard>
        </div>
      ))}
      <div className={styles.card}>
        <AudioPlayer resolve={async () => longUrl} />
      </div>
    </div>
    <TalkComposer />
  </main>
)

/**
 * Switches between two faces by whether the recorder holds a draft: the talk bar without one, a
 * player with delete and send buttons once there is one. Sending does nothing here, so a draft
 * stays until it is deleted through reset.
 */
function TalkComposer() {
  const [voiceMode, setVoiceMode] = useComposerVoiceMode('ai')
  const recorder = useVoiceRecorder()
  // The draft is spread after the source when it becomes an audio part, so a field of the same
  // name in it would win. An interruption is wired to stop, just like sending, so what was said up
  // to then is treated as a finished recording and not as a cancelled one.
  const { state, draft, level } = recorder
  return (
    <div className={styles.dock}>
      <ComposerCard>
        {draft ? (
          <AudioMessagePlayer
            audio={{ type: 'audio', source: draft.url, ...draft }}
            resolveSource={resolve}
            draftActions={
              <>
                <IconButton icon="trash" label="删除录音" onClick={recorder.reset} />
                <ComposerSendButton onPress={nothing} />
              </>
            }
          />
        ) : (
          <ComposerRow>
            <VoiceModeToggle voiceMode={voiceMode} onToggle={setVoiceMode} icon="voiceWave" iconSize={22} />
            <HoldToTalkBar
              recording={state === 'recording'}
              failed={state === 'error'}
              busy={state === 'stopping'}
              maxMs={maxVoiceRecordingMs}
              level={level}
              onStart={recorder.start}
              onSend={recorder.stop}
              onCancel={recorder.cancel}
              onInterrupt={recorder.stop}
            />
            <IconButton icon="plus" label="更多" />
          </ComposerRow>
        )}
      </ComposerCard>
      {recorder.error && <p role="alert">{recorder.error.message}</p>}
    </div>
  )
}
