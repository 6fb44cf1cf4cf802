/*
 * Turns an animal and a pose into the SVG text of one cell. `drawPet` fills in whatever the two
 * leave out, builds the face, puts it into the figure with body and limbs, and finally places,
 * leans and stretches the whole figure on the ground. The helpers only return strings and share no
 * state, so the order in which strings are joined alone decides what covers what.
 */
import type { Pose } from './poses.ts'

export const cell = { width: 192, height: 208 }

/** Leaves room above the head for a jump. */
const size = 0.93

/** What tells one animal from another. Parts are drawn in the units of a cell around the middle of the head or body. */
export interface Animal {
  key: string
  fur: string
  /** Belly and muzzle. */
  light: string
  line: string
  cheeks: string
  head?: { width: number; height: number }
  body?: { width: number; height: number }
  arms?: string
  feet?: string
  /** Behind everything: tail, wings, shell. */
  behind?: (swing: number) => string
  /** Behind the head: ears, gills, horns. */
  ears?: (swing: number) => string
  /** On the head, below the eyes. */
  mask?: string
  /** Instead of nose and mouth. */
  nose?: (mouth: string) => string
  /** On the belly. */
  belly?: string
  /** Over everything on the head. */
  hat?: (swing: number) => string
}

/**
 * SVG applies the list from the right: the content is scaled, then turned around its own 0,0, then
 * moved. A positive turn is clockwise.
 */
const at = (x: number, y: number, content: string, turn = 0, scale?: string) =>
  `<g transform="translate(${x.toFixed(2)} ${y.toFixed(2)}) rotate(${turn.toFixed(2)})${scale ? ` scale(${scale})` : ''}">${content}</g>`

export const blob = (x: number, y: number, rx: number, ry: number, fill: string, more = '') =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="${fill}" ${more}/>`

/**
 * The closed and happy eyes are mere lines and ignore the gaze; the others shift by it.
 */
function eye(x: number, kind: Pose['eyes'], gaze: number, line: string) {
  const line5 = `fill="none" stroke="${line}" stroke-width="4.5" stroke-linecap="round"`
  if (kind === 'closed') return `<path d="M${x - 7} 2q7 5 14 0" ${line5}/>`
  if (kind === 'happy') return `<path d="M${x - 8} 4q8 -11 16 0" ${line5}/>`
  const tall = kind === 'wide' ? 10.5 : 9
  // The lid falls towards the outside of the face: its outer end is at -5 and its inner end at
  // -11, so the two sides need opposite slopes.
  const lid = kind === 'sad' ? `<path d="M${x - 9} ${x < 0 ? -5 : -11}l18 ${x < 0 ? -6 : 6}" ${line5}/>` : ''
  const shift = gaze * 2.5
  return (
    blob(x + shift, 0, 7.5, tall, line) +
    blob(x + shift + 2.4, -3.4, 2.7, 3, '#fff') +
    blob(x + shift - 2.2, 3.6, 1.5, 1.7, '#fff') +
    lid
  )
}

/**
 * The last line serves "smile", and would also serve a new kind that has no case of its own.
 */
export function mouthPath(kind: Pose['mouth'], y: number, line: string) {
  const stroke = `stroke="${line}" stroke-width="3" stroke-linecap="round" stroke-linejoin="round"`
  if (kind === 'open') return `<path d="M-8 ${y}q8 4 16 0q-1 12 -8 12t-8 -12z" fill="#b4434f" ${stroke}/>`
  if (kind === 'sad') return `<path d="M-6 ${y + 6}q6 -6 12 0" fill="none" ${stroke}/>`
  if (kind === 'small') return `<path d="M-3 ${y + 3}q3 2.5 6 0" fill="none" ${stroke}/>`
  return `<path d="M-8 ${y}q4 6 8 0q4 6 8 0" fill="none" ${stroke}/>`
}

const signColours: Record<string, string> = {
  '!': '#e5484d',
  '?': '#3e63dd',
  '…': '#8b8d98',
  '✓': '#30a46c',
  '♪': '#3e63dd',
}

/** A pet in one cell. */
export function drawPet(animal: Animal, pose: Pose): string {
  const {
    fur,
    light,
    line,
    cheeks,
    head = { width: 54, height: 46 },
    body = { width: 40, height: 38 },
  } = animal
  const { gaze = 0, swing = 0, eyes = 'open', mouth = 'smile', steps = [0, 0], stretch = 1 } = pose
  const outline = `stroke="${line}" stroke-width="3"`
  // The arm hangs from the shoulder and turns outwards on either side. The 8 degrees are added to
  // every pose: a right arm of 130 is turned by -138.
  const arm = (side: -1 | 1, angle: number) =>
    at(side * (body.width - 5), -16, blob(0, 15, 9, 17, animal.arms ?? fur, outline), side * -(8 + angle))
  // A step of 13 moves the foot 7.8 to the right and lifts it by 7.15. A negative step only moves
  // it left, for without the maximum it would sink into the ground.
  const foot = (side: -1 | 1, step: number) =>
    blob(
      side * 19 + step * 0.6,
      body.height - 2 - Math.max(0, step) * 0.55,
      15,
      9.5,
      animal.feet ?? fur,
      outline,
    )
  // The mask stays outside the shifted group. At a gaze of 1 the features slide 7 units across it.
  const face = [
    animal.mask ?? '',
    at(
      gaze * 7,
      2,
      [
        eye(-21, eyes, gaze, line),
        eye(21, eyes, gaze, line),
        blob(-33, 14, 7.5, 4.6, cheeks, 'opacity="0.75"'),
        blob(33, 14, 7.5, 4.6, cheeks, 'opacity="0.75"'),
        animal.nose?.(mouthPath(mouth, 18, line)) ??
          `${blob(0, 10, 5, 3.6, line)}${mouthPath(mouth, 15, line)}`,
      ].join(''),
    ),
  ].join('')
  // From back to front. The left arm comes before the head and the right one after it, so a raised
  // right arm passes in front of the face.
  const figure = [
    at(0, 0, animal.behind?.(swing) ?? ''),
    foot(-1, steps[0]),
    foot(1, steps[1]),
    blob(0, 0, body.width, body.height, fur, outline),
    animal.belly ?? blob(0, 8, body.width * 0.66, body.height * 0.7, light),
    arm(-1, pose.left ?? 8),
    at(
      0,
      -body.height - head.height * 0.62 + (pose.nod ?? 0),
      [
        animal.ears?.(swing) ?? '',
        blob(0, 0, head.width, head.height, fur, outline),
        face,
        animal.hat?.(swing) ?? '',
      ].join(''),
      (pose.nod ?? 0) * 0.4,
    ),
    arm(1, pose.right ?? 8),
  ].join('')
  const ground = 196
  const sign = pose.sign
    ? `<text x="164" y="46" font-family="sans-serif" font-weight="800" font-size="34" text-anchor="middle" fill="${signColours[pose.sign]}" stroke="#fff" stroke-width="5" paint-order="stroke">${pose.sign}</text>`
    : ''
  // Lifts the figure so that its feet are at 0,0, the point around which it leans and stretches;
  // otherwise they would leave the ground. What it gains in height it loses in width: a stretch of
  // 0.88 gives the scales 1.042 and 0.818.
  const height = body.height + 8
  return (
    at(
      cell.width / 2 + (pose.x ?? 0),
      ground + (pose.y ?? 0),
      at(0, -height, figure),
      pose.lean ?? 0,
      `${((2 - stretch) * size).toFixed(3)} ${(stretch * size).toFixed(3)}`,
    ) + sign
  )
}
