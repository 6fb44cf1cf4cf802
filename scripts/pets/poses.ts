/** How a pet stands in one frame. Lengths are in the units of a cell, angles in degrees. */
export interface Pose {
  /** The whole pet: moved, leaning, stretched (1 is its own height). */
  x?: number
  y?: number
  lean?: number
  stretch?: number
  /** Where it looks: -1 left, 1 right. */
  gaze?: number
  nod?: number
  eyes?: 'open' | 'closed' | 'happy' | 'sad' | 'wide'
  mouth?: 'smile' | 'open' | 'sad' | 'small'
  /** Arms from hanging (0) to straight up (180). */
  left?: number
  right?: number
  /** Feet: forward or up. */
  steps?: readonly [left: number, right: number]
  /** Ears, wings, gills and tail swing by so much. */
  swing?: number
  /** Something that floats beside the head. */
  sign?: '!' | '?' | '…' | '✓' | '♪'
}

const wave = (frame: number, frames: number, turn = 0) => Math.sin(((frame + turn) / frames) * 2 * Math.PI)

const running = (direction: number) =>
  Array.from({ length: 8 }, (_, frame): Pose => {
    const step = wave(frame, 8)
    return {
      y: -Math.abs(wave(frame, 8, 1)) * 9,
      lean: direction * 7,
      gaze: direction,
      stretch: 1 + Math.abs(step) * 0.03,
      steps: [step * 13, -step * 13],
      left: 35 - step * 35,
      right: 35 + step * 35,
      swing: -direction * 8 + step * 5,
      eyes: 'open',
      mouth: 'open',
    }
  })

/** One row of the sheet for each animation, in its order; the numbers of frames are part of the format. */
export const animations: readonly (readonly Pose[])[] = [
  // idle
  [
    {},
    { stretch: 1.01, swing: 2 },
    { stretch: 1.02, swing: 4 },
    { stretch: 1.02, swing: 4, eyes: 'closed' },
    { stretch: 1.01, swing: 2 },
    { stretch: 0.995, swing: -1 },
  ],
  running(1),
  running(-1),
  // waving
  [
    { right: 130, lean: -3, eyes: 'happy', mouth: 'open', swing: 3 },
    { right: 165, lean: -4, eyes: 'happy', mouth: 'open', swing: 6 },
    { right: 125, lean: -3, eyes: 'happy', mouth: 'open', swing: 2 },
    { right: 165, lean: -4, eyes: 'happy', mouth: 'open', swing: 6 },
  ],
  // jumping
  [
    { stretch: 0.88, left: 10, right: 10, eyes: 'open' },
    { stretch: 1.05, y: -10, left: 120, right: 120, eyes: 'happy', mouth: 'open', swing: -8 },
    { stretch: 1.01, y: -15, left: 150, right: 150, eyes: 'happy', mouth: 'open', swing: -12 },
    { stretch: 1.03, y: -8, left: 110, right: 110, eyes: 'happy', mouth: 'open', swing: 8 },
    { stretch: 0.92, left: 30, right: 30, eyes: 'happy', swing: 5 },
  ],
  // failed
  Array.from(
    { length: 8 },
    (_, frame): Pose => ({
      nod: 6,
      stretch: 0.96,
      lean: wave(frame, 8) * 3,
      eyes: 'sad',
      mouth: 'sad',
      swing: -10,
      sign: frame < 4 ? '!' : undefined,
    }),
  ),
  // waiting
  Array.from(
    { length: 6 },
    (_, frame): Pose => ({
      lean: wave(frame, 6) * 3,
      gaze: wave(frame, 6) * 0.7,
      nod: -3,
      right: 100,
      eyes: 'wide',
      mouth: 'small',
      sign: '?',
    }),
  ),
  // running, that is at work
  Array.from(
    { length: 6 },
    (_, frame): Pose => ({
      nod: 5,
      y: frame % 2 ? -2 : 0,
      left: frame % 2 ? 50 : 75,
      right: frame % 2 ? 75 : 50,
      eyes: 'open',
      mouth: 'small',
      swing: frame % 2 ? 3 : -3,
      sign: '…',
    }),
  ),
  // review
  Array.from(
    { length: 6 },
    (_, frame): Pose => ({
      gaze: wave(frame, 6) * 0.8,
      nod: frame === 3 ? 6 : 2,
      right: 95,
      eyes: frame === 5 ? 'happy' : 'open',
      mouth: frame === 5 ? 'smile' : 'small',
      sign: frame === 5 ? '✓' : undefined,
    }),
  ),
]
