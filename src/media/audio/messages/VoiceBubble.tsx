/*
 * Draws one voice message as a bubble: sound row, speed button, written-down words, and a dot
 * while it is unheard. VoiceBubble only works out a key, and Bubble behind it holds the state, so
 * a changed key begins with fresh state. Playing goes through the track of useSoundTrack, whose
 * load gets the recording and marks it as here. Once the bubble has also been seen, an effect
 * reads the real bars and length. Until then the bars are made up from the file id.
 */
import { type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { isLocalFileId, type SignedIn } from '#files/relay/chatFiles.ts'
import { isVoiceHere, voiceObjectUrl } from '#files/relay/chatMedia.ts'
import { useTr } from '#i18n/locale.ts'
import { useSeenOnce } from '#ui/scroll/useSeenOnce.ts'
import { SoundRow } from '../player/SoundRow.tsx'
import { SpeedButton } from '../player/SpeedButton.tsx'
import { SpokenWords } from '../player/SpokenWords.tsx'
import { useSoundTrack } from '../player/useSoundTrack.ts'
import { markPlayed, wasPlayed } from './heardVoices.ts'
import { useVoiceTranscript } from './useVoiceTranscript.ts'
import styles from './VoiceBubble.module.css'
import { knownVoiceWave, voiceBubbleBars, voiceWaveBars, voiceWaveLevels } from './voiceWaves.ts'

const wideFromMs = 30_000

interface Account extends SignedIn {
  username: string
  account: string
}

interface Props {
  ctl: Account
  fileId: string
  name: string
  /** 0 when nobody knows. */
  durationMs: number
  /** My own message. */
  mine?: boolean
  /** It isn't at the relay yet. */
  sending?: boolean
  /** The signed-in user, whose unheard messages have a dot. */
  me?: string
  /** Time and marks of the message; the button for its words stands beside them. */
  stamp?: ReactNode
  /** This device can't play it. */
  onUnplayable?: () => void
}

/** A voice message of a chat. Anything that makes it another one, the end of its sending included, starts it afresh. */
export function VoiceBubble(props: Props) {
  const { ctl, fileId, name, sending = false, me = '' } = props
  const base = ctl.httpAuth()?.base
  // The parts go through JSON so that they can't run together: 'a' and 'bc' give another key than
  // 'ab' and 'c'.
  const key = JSON.stringify([me, ctl.username, ctl.account, base, fileId, name, sending])
  return <Bubble key={key} {...props} />
}

function Bubble({
  ctl,
  fileId,
  name,
  durationMs,
  mine = false,
  sending = false,
  me = '',
  stamp,
  onUnplayable,
}: Props) {
  const tr = useTr()
  const wordsId = useId()
  const element = useRef<HTMLDivElement>(null)
  // The dot is left out for my own message, without a user to keep the mark for, and while the id
  // is still a local one.
  const [isPlayed, setIsPlayed] = useState(
    () => mine || !me || isLocalFileId(fileId) || wasPlayed(me, fileId),
  )
  const [wave, setWave] = useState(() => knownVoiceWave(fileId))
  const [isHere, setIsHere] = useState(() => isVoiceHere(fileId))
  // A length of 0 or NaN gives way to the one in the wave, which is in seconds: 2.5 becomes 2500.
  // It stays 0 while neither is known.
  const known = Number.isFinite(durationMs) && durationMs > 0 ? durationMs : (wave?.duration ?? 0) * 1000
  // Fixed at mount, so this doesn't change the width when the length is learned later; an unknown
  // length counts as long.
  const [isLong] = useState(known === 0 || known >= wideFromMs)
  const [track, view] = useSoundTrack({
    durationMs: known,
    async load() {
      const url = await voiceObjectUrl(ctl, fileId, name)
      setIsHere(true)
      return url
    },
    onPlay() {
      if (isPlayed) return
      setIsPlayed(true)
      markPlayed(me, fileId)
    },
    onUnplayable(why) {
      if (why === 'broken') onUnplayable?.()
    },
  })
  const { transcript, isBusy, error, toggle } = useVoiceTranscript(ctl, fileId, name)

  // Nobody pays for recordings past which they only scroll: they are fetched when somebody wants to hear them.
  const canBeDrawn = useSeenOnce(element) && isHere && !sending
  useEffect(() => {
    if (!canBeDrawn) return
    let isWanted = true
    const look = async () => {
      // A recording that can't be decoded only keeps its made-up bars, and the track is still
      // prepared. If its address can't be had, the last catch ends the whole look.
      const found = await voiceWaveLevels(await voiceObjectUrl(ctl, fileId, name), fileId).catch(
        () => undefined,
      )
      // After the wait the bubble may be gone or the effect run anew, so a late result is dropped.
      if (!isWanted) return
      setWave(found)
      if (found && !track.snapshot().duration) track.learnDuration(found.duration)
      await track.prepare()
    }
    look().catch(() => {})
    return () => {
      isWanted = false
    }
  }, [canBeDrawn, ctl, fileId, name, track])

  const levels = wave?.levels ?? voiceWaveBars(fileId, voiceBubbleBars)
  const action = transcript ? (transcript.open ? '收起文字' : '查看文字') : '转文字'
  // The track's error is a text still to be translated, while that of the transcript is shown as
  // it comes; the first wins.
  const failure = view.error ? tr(view.error) : error
  return (
    <div ref={element} className={styles.message} data-mine={mine || undefined}>
      <div className={styles.bubble} data-wide={isLong || transcript?.open || undefined}>
        <SoundRow track={track} view={view} waveform={levels.map((level) => level * 255)} disabled={sending}>
          <SpeedButton rate={view.rate} disabled={sending} onPress={track.nextRate} />
        </SoundRow>
        <SpokenWords id={wordsId} open={transcript?.open ?? false} text={transcript?.text ?? ''} />
        {!isPlayed && <i className={styles.unheard} />}
      </div>
      <div className={styles.stamp}>
        {stamp}
        <button
          type="button"
          title={tr('转文字(按时长计积分)')}
          aria-expanded={transcript?.open ?? false}
          aria-controls={wordsId}
          disabled={sending || isBusy}
          onClick={toggle}
        >
          {isBusy ? '…' : tr(action)}
        </button>
      </div>
      {failure && (
        <p className={styles.error} role="alert">
          {failure}
        </p>
      )}
    </div>
  )
}
