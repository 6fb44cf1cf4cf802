/** Where a finger was, and when. */
export interface Sample {
  x: number
  y: number
  at: number
}

/** What one finger means that may move the floor. */
export interface FloorGesture {
  /** It means something else, nothing certain yet, is kept from scrolling, or moves the floor. */
  move: (at: Sample) => 'other' | 'unsure' | 'claims' | 'moves'
  /** How far down that puts the floor. */
  readonly distance: number
  /** How far the finger has pulled down to open the floor, if that is what it does. */
  readonly pulled: number | undefined
  /** Let go now, the floor changes between open and closed. */
  readonly isArmed: boolean
  opensWhenLifted: () => boolean
  /** Whether the floor opens when the finger was taken away. */
  readonly opensWhenLost: boolean
}
