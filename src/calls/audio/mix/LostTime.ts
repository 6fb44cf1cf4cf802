/** What all clocks say at one moment, in milliseconds. */
interface ClockReading {
  /** The time of day, which jumps when it is corrected. */
  wall: number
  /** Never jumps, but stands still on some devices while they sleep. */
  monotonic: number
  /** How much sound the audio graph has played: it stands still while the graph is suspended. */
  audio: number
  isRunning: boolean
  /** How often the graph was suspended or woken so far. */
  stateChanges: number
}

export interface LostPiece {
  ms: number
  /** Where in the recording it is missing. */
  atBytes: number
}

export interface Pause extends LostPiece {
  /** Told by the time of day alone, so that a corrected clock looks the same. */
  wall?: true
}

/** A shorter difference between two clocks is their usual unrest. */
const clockGapMinMs = 100
/** A shorter jump of the time of day isn't worth a note. */
const clockJumpNoteMs = 1000
/** So long a jump may wait for a sign that the device slept. */
const suspicionMs = 3000
const mostNotes = 512

/** Finds out from readings of the clocks where a recording lacks time, and how much. */
export class LostTime {
  readonly pauses: Pause[] = []
  /** Where the time of day went on alone, nobody knows why. */
  readonly drifts: LostPiece[] = []
  #audioOffset: number | undefined
  /** The last step of the audio clock: it may still catch up. */
  #candidate: Pause | undefined
  #mark: ClockReading | undefined
  #suspicion: (LostPiece & { seenAt: number }) | undefined

  constructor(private readonly warn: (text: string) => void) {}

  /** Whether there is a reading that others can be compared with. */
  get hasBegun() {
    return this.#mark !== undefined
  }

  begin(reading: ClockReading) {
    this.#stepOf(reading)
    this.#mark = reading
  }

  /** More of the recording has arrived. */
  goOn(reading: ClockReading, atBytes: number) {
    const step = this.#stepOf(reading)
    this.#noteStep(step, atBytes)
    this.#compareWall(reading, atBytes, step > clockGapMinMs)
  }

  /** The call is over; the answer tells how long the audio clock has been behind since the last reading. */
  hangUp(reading: ClockReading, atBytes: number): number {
    if (!this.hasBegun) return 0
    const step = this.#stepOf(reading)
    this.#compareWall(reading, atBytes, step > clockGapMinMs)
    return step
  }

  /** Nothing more will come that could explain a difference. */
  settle(hangUpStep?: LostPiece) {
    this.#settleSuspicion()
    if (hangUpStep) this.#noteStep(hangUpStep.ms, hangUpStep.atBytes)
    this.#confirmCandidate()
  }

  #stepOf({ monotonic, audio }: ClockReading) {
    const offset = monotonic - audio
    const step = offset - (this.#audioOffset ?? offset)
    this.#audioOffset = offset
    return step
  }

  #noteStep(step: number, atBytes: number) {
    if (this.#candidate && step < -this.#candidate.ms / 2) {
      this.#candidate = undefined
      return
    }
    this.#confirmCandidate()
    if (step > clockGapMinMs) this.#candidate = { ms: step, atBytes }
  }

  #confirmCandidate() {
    if (this.#candidate) addNote(this.pauses, this.#candidate)
    this.#candidate = undefined
  }

  #compareWall(reading: ClockReading, atBytes: number, isForced: boolean) {
    const { monotonic, wall, stateChanges, isRunning } = reading
    if (this.#suspicion && monotonic - this.#suspicion.seenAt >= suspicionMs) this.#settleSuspicion()
    const mark = this.#mark
    this.#mark = reading
    if (!mark) return
    const lead = wall - mark.wall - (monotonic - mark.monotonic)
    if (lead < -clockJumpNoteMs) {
      const back = Math.round(-lead)
      this.warn(
        `wall clock stepped back ${back} ms against the monotonic clock (a time correction; not a suspension)`,
      )
    }
    if (lead <= clockGapMinMs) return
    if (isForced || stateChanges !== mark.stateChanges || !isRunning) {
      addNote(this.pauses, { ms: lead, atBytes, wall: true })
      this.warn(
        `${ahead(lead)} with a suspend signal / audio context state change in between; counted as a mid-call suspension`,
      )
    } else if (this.#suspicion) this.#suspicion.ms += lead
    else this.#suspicion = { ms: lead, atBytes, seenAt: monotonic }
  }

  #settleSuspicion() {
    if (!this.#suspicion) return
    const { ms, atBytes } = this.#suspicion
    this.#suspicion = undefined
    const isWorthANote = ms >= clockJumpNoteMs
    if (isWorthANote) addNote(this.drifts, { ms, atBytes })
    this.warn(
      `${ahead(ms)} with no suspend signal; ${
        isWorthANote
          ? 'noted as a clock difference (sleep or a time correction)'
          : `below ${clockJumpNoteMs} ms, not noted`
      }`,
    )
  }
}

const ahead = (ms: number) => `wall clock ran ${Math.round(ms)} ms ahead of the monotonic clock`

/** What is missing at one place is one note, and the last of many takes up all that follow. */
function addNote(notes: Pause[], note: Pause) {
  const last = notes.at(-1)
  if (last && (last.atBytes === note.atBytes || notes.length >= mostNotes)) {
    last.ms += note.ms
    if (note.wall) last.wall = true
  } else notes.push({ ...note })
}
