/*
 * Polls the sound of a call on three timers: the level for the screen, the waiting tone, and
 * figures for the log. The timers start in the constructor and run until end is called;
 * stateChanged looks at the tone between two ticks.
 */
import type { Clock } from '#platform/clock.ts'
import type { CallTalk } from './CallTalk.ts'
import type { CallLog } from './callLog.ts'
import type { SessionSound } from './callParts.ts'
import { WaitingTone } from './WaitingTone.ts'

const levelEveryMs = 80
const toneEveryMs = 100
const diagnoseEveryMs = 2000

interface Watched {
  sound: SessionSound
  clock: Clock
  log: CallLog
  talk: Pick<CallTalk, 'isUserSpeaking' | 'openCalls'>
  isAssistantSpeaking(): boolean
  showLevel(level: number): void
}

/** Looks again and again at what can be heard: for the screen, for the waiting tone and for the log. */
export class SoundWatch {
  readonly #tone: WaitingTone
  readonly #stops: readonly (() => void)[]

  constructor(private readonly watched: Watched) {
    const { clock, log, sound, talk } = watched
    // Read afresh on each look, so the tone goes by the present moment.
    const quiet = () => ({
      now: clock.now(),
      open: talk.openCalls(),
      isPlaying: sound.playing(),
      isUserSpeaking: talk.isUserSpeaking(),
    })
    this.#tone = new WaitingTone({ start: sound.startTone, stop: sound.stopTone }, quiet, log.trace)
    this.#stops = [
      clock.every(levelEveryMs, this.#measure),
      clock.every(toneEveryMs, () => this.#tone.look()),
      clock.every(diagnoseEveryMs, this.#diagnose),
    ]
  }

  #measure = () => {
    const { isAssistantSpeaking, showLevel, sound } = this.watched
    // The assistant's level while it speaks, otherwise the microphone's; without a microphone the
    // screen gets 0.
    const level = isAssistantSpeaking() ? sound.outputLevel() : sound.microphoneLevel()
    // Nobody sees less, and silence redraws nothing.
    showLevel(Math.round((level ?? 0) * 100) / 100)
  }

  #diagnose = () => {
    const { log, sound } = this.watched
    const level = sound.microphoneLevel()
    // Here -1 keeps a missing microphone apart from silence, which is 0; a level of 0.25 is logged
    // as 250.
    log.diagnose('mic.level', level === undefined ? -1 : Math.round(level * 1000))
    log.diagnose('sink.playing', Number(sound.playing()))
  }

  /** The call has got into another state. */
  stateChanged() {
    this.#tone.reset()
    this.#tone.look()
  }

  end() {
    // The timers go first, or a later look could start the tone again.
    for (const stop of this.#stops) stop()
    this.#tone.reset()
  }
}
