/*
 * Holds the looks of each animal as colours, sizes and small functions that return SVG text.
 * `drawPet` calls these functions with the swing of the pose and pastes the results between the
 * shared body, head and face, so a part needs coordinates around the middle of the body (behind,
 * belly) or of the head (ears, mask, hat). Within a part, whatever comes later in the string
 * covers what came before. Parts that an animal leaves out are either not drawn or replaced by the
 * defaults in `drawPet`.
 */
import { type Animal, blob } from './drawing.ts'

/**
 * The content turns around its own 0,0, which lands on x,y. Draw a part with its root at 0,0 and
 * it swings from where it is attached.
 */
const turned = (x: number, y: number, angle: number, content: string) =>
  `<g transform="translate(${x} ${y}) rotate(${angle.toFixed(1)})">${content}</g>`
/**
 * Left is -1 and right is 1. Multiplying x and angle by the side mirrors a part: 38 and 25 degrees
 * on the right become -38 and -25 on the left.
 */
const both = (part: (side: -1 | 1) => string) => part(-1) + part(1)
const path = (d: string, fill: string, line: string, width = 3) =>
  `<path d="${d}" fill="${fill}" stroke="${line}" stroke-width="${width}" stroke-linejoin="round" stroke-linecap="round"/>`
/**
 * Takes the sizes first and returns a function that fits `nose`. The mouth comes last, or the
 * muzzle would cover it.
 */
const snout = (fill: string, line: string, width: number, height: number) => (mouth: string) =>
  blob(0, 15, width, height, fill) + blob(0, 8, 6, 4.2, line) + mouth

/**
 * The key becomes part of the file names, as in "otter-120.webp". The script deletes nothing, so
 * pictures under a former key stay in the folder until someone removes them.
 */
export const animals: readonly Animal[] = [
  {
    key: 'capybara',
    fur: '#c4935f',
    light: '#e0b98a',
    line: '#5b3a22',
    cheeks: '#e88d6b',
    head: { width: 53, height: 45 },
    // The ears lean outwards by 22 degrees at rest. A swing of 5 adds 3, so they stand at 25 and
    // -25.
    ears: (swing) =>
      both((side) =>
        turned(
          side * 38,
          -34,
          side * (22 + swing * 0.6),
          blob(0, 0, 11, 12, '#a87746', 'stroke="#5b3a22" stroke-width="3"'),
        ),
      ),
    nose: snout('#dcae7c', '#5b3a22', 25, 16),
    // A mandarin that never falls.
    hat: (swing) =>
      turned(
        0,
        -46,
        swing * 0.5,
        blob(0, -8, 14, 12.5, '#f59f2c', 'stroke="#a8590b" stroke-width="3"') +
          path('M0 -20q9 -10 15 -4q-6 8 -15 4z', '#5fa84d', '#356b2a', 2.5),
      ),
  },
  {
    key: 'mint-dragon',
    fur: '#8edcc0',
    light: '#e2f8e9',
    line: '#24594c',
    cheeks: '#f2a0a0',
    // The wings beat in mirror image while the single tail turns the other way: at a swing of 5
    // the right wing is at 8 degrees, the left at -8 and the tail at -5.
    behind: (swing) =>
      both((side) =>
        turned(
          side * 30,
          -20,
          side * (swing * 1.6),
          path(
            `M0 0q${side * 34} -34 ${side * 48} -8q${side * -8} 2 ${side * -12} 10q${side * -10} -4 ${side * -14} 6q${side * -12} -4 ${side * -22} -8z`,
            '#5cbfa0',
            '#24594c',
          ),
        ),
      ) + turned(26, 24, -swing, path('M0 0q34 14 40 -14l10 -4l-3 13q-8 28 -47 18z', '#7bcfb1', '#24594c')),
    ears: (swing) =>
      both((side) =>
        turned(
          side * 26,
          -36,
          side * (16 + swing * 0.4),
          path('M-8 6q0 -22 8 -28q8 8 8 28z', '#fbe7b2', '#24594c'),
        ),
      ) + turned(0, -44, 0, path('M-9 6l9 -15l9 15z', '#5cbfa0', '#24594c')),
  },
  {
    key: 'axolotl',
    fur: '#f8b7c4',
    light: '#fde4e8',
    line: '#7c3a4c',
    cheeks: '#ee7d95',
    head: { width: 56, height: 43 },
    // Only one tail, so nothing is mirrored. The minus sign lets it swing against the gills on the
    // right side.
    behind: (swing) =>
      turned(30, 22, -swing * 1.4, path('M0 0q36 8 44 -20q8 34 -26 36z', '#f59bb0', '#7c3a4c')),
    // Three gills on each side, 13 units apart. The upper ones swing more: at a swing of 5 the
    // factors 1.4, 1.1 and 0.8 add 7, 5.5 and 4 degrees to their resting angles.
    ears: (swing) =>
      both((side) =>
        [-26, -4, 18]
          .map((angle, row) =>
            turned(
              side * 48,
              -14 + row * 13,
              side * (angle + swing * (1.4 - row * 0.3)),
              path(
                `M0 0q${side * 14} -12 ${side * 31} -5q${side * -4} 12 ${side * -31} 10z`,
                '#ec6f8b',
                '#7c3a4c',
              ),
            ),
          )
          .join(''),
      ),
    // Draws no nose at all and widens the given mouth instead: a smile from -8 to 8 then reaches
    // from -10.8 to 10.8.
    nose: (mouth) => `<g transform="translate(0 -2) scale(1.35 1)">${mouth}</g>`,
  },
  {
    key: 'moon-moth',
    fur: '#f2ecdd',
    light: '#fffaf0',
    line: '#58507c',
    cheeks: '#e9a8c7',
    head: { width: 48, height: 42 },
    // The yellow spot lies in the same turned group as its wing, so it stays in place on the wing
    // when that beats. The running poses reach a swing of 13, which turns the wings by 23.4
    // degrees.
    behind: (swing) =>
      both((side) =>
        turned(
          side * 22,
          -22,
          side * swing * 1.8,
          path(
            `M0 0q${side * 44} -46 ${side * 60} -16q${side * 6} 26 ${side * -22} 34q${side * 14} 22 ${side * -6} 34q${side * -22} 4 ${side * -34} -36z`,
            '#b9b3ea',
            '#58507c',
          ) + blob(side * 38, -8, 8, 8, '#f8e08e', 'stroke="#58507c" stroke-width="2.5"'),
        ),
      ),
    ears: (swing) =>
      both((side) =>
        turned(
          side * 15,
          -36,
          side * (20 + swing),
          path('M0 4q-2 -24 6 -34q9 6 6 18q-3 10 -8 16z', '#d8cdf3', '#58507c', 2.5),
        ),
      ),
    belly:
      blob(0, 10, 24, 25, '#fffaf0') +
      path(
        'M-34 -16q6 14 12 4q6 14 12 5q5 12 10 0q5 12 10 0q6 9 12 -5q6 10 12 -4q-34 -22 -68 0z',
        '#ffffff',
        '#58507c',
        2.5,
      ),
  },
  {
    key: 'otter',
    fur: '#96694b',
    light: '#e8cfae',
    line: '#41291b',
    cheeks: '#e0876a',
    behind: (swing) =>
      turned(24, 26, -swing * 1.2, path('M0 -8q40 0 52 -24q10 12 0 26q-16 20 -52 16z', '#83583d', '#41291b')),
    ears: (swing) =>
      both((side) =>
        turned(
          side * 42,
          -24,
          side * swing * 0.5,
          blob(0, 0, 10, 10, '#83583d', 'stroke="#41291b" stroke-width="3"'),
        ),
      ),
    mask: blob(0, 18, 38, 23, '#e8cfae'),
    // The whiskers belong to the nose and not to the mask because `drawPet` shifts the nose with
    // the gaze, while the mask stays where it is.
    nose: (mouth) =>
      blob(0, 8, 7.5, 5.4, '#41291b') +
      mouth +
      `<path d="M-24 16l-15 -3M-24 21l-15 2M24 16l15 -3M24 21l15 2" stroke="#41291b" stroke-width="2" stroke-linecap="round"/>`,
  },
  {
    key: 'penguin',
    fur: '#3f5478',
    light: '#ffffff',
    line: '#1f2b42',
    cheeks: '#f7a6a0',
    feet: '#f5a53b',
    arms: '#3f5478',
    mask: `${blob(-19, 8, 24, 27, '#fff')}${blob(19, 8, 24, 27, '#fff')}`,
    // The beak replaces the mouth, so the given SVG is only searched, not drawn. The colour is the
    // filling that `mouthPath` gives an open mouth and no other; change it there and here
    // together, or this beak stays shut. Sad and small mouths get the closed beak too.
    nose: (mouth) =>
      mouth.includes('#b4434f')
        ? path('M-10 8q10 -7 20 0l-10 6z', '#f5a53b', '#a8590b', 2.5) +
          path('M-8 12l8 12l8 -12l-8 3z', '#e88a22', '#a8590b', 2.5)
        : path('M-11 9q11 -9 22 0q-5 10 -11 10t-11 -10z', '#f5a53b', '#a8590b', 2.5),
    hat: (swing) =>
      turned(0, -44, swing, path('M-3 3q-6 -14 3 -17q-1 8 7 6q-2 8 -6 11z', '#3f5478', '#1f2b42')),
  },
  {
    key: 'pangolin',
    fur: '#f0cfa6',
    light: '#fae9d2',
    line: '#5f4024',
    cheeks: '#ee9a86',
    behind: (swing) =>
      turned(
        22,
        22,
        -swing,
        path('M0 -12q48 -4 52 -34q18 38 -10 52q-20 8 -42 2z', '#b98352', '#5f4024') +
          path('M22 -8q4 8 2 16M36 -16q7 7 6 16', 'none', '#5f4024', 2.5),
      ),
    ears: () => both((side) => blob(side * 45, 4, 8, 10, '#f0cfa6', 'stroke="#5f4024" stroke-width="3"')),
    // Scales from the forehead to the neck.
    mask: '',
    // The scales are drawn in the order of the list. The pair at -24 comes last and reaches up to
    // -41, so it overlaps the lower edge of the first one, which ends at -28.
    hat: () => {
      const scale = (x: number, y: number) =>
        path(`M${x - 12} ${y}q0 -17 12 -17t12 17q-6 8 -12 8t-12 -8z`, '#c8935f', '#5f4024', 2.5)
      return [
        [0, -36],
        [-21, -31],
        [21, -31],
        [-37, -19],
        [37, -19],
        [-10, -24],
        [10, -24],
      ]
        .map(([x, y]) => scale(x!, y!))
        .join('')
    },
    nose: snout('#fae9d2', '#5f4024', 16, 12),
  },
  {
    key: 'bunny',
    fur: '#fdfaf6',
    light: '#ffffff',
    line: '#6d5a63',
    cheeks: '#f6a8b8',
    head: { width: 50, height: 42 },
    // A nearly round tail would hardly show a turn, so it bobs instead: a swing of 5 lowers it by
    // one unit.
    behind: (swing) => blob(34, 22 + swing * 0.2, 13, 12, '#ffffff', 'stroke="#6d5a63" stroke-width="3"'),
    // Both ellipses are centred above 0,0, so the long ears turn near their lower end and the pink
    // inside moves along with the outside.
    ears: (swing) =>
      both((side) =>
        turned(
          side * 20,
          -30,
          side * (9 + swing * 1.1),
          blob(0, -20, 12.5, 28, '#fdfaf6', 'stroke="#6d5a63" stroke-width="3"') +
            blob(0, -19, 6, 19, '#f9c6d0'),
        ),
      ),
    nose: (mouth) => path('M-5 8q5 -4 10 0l-5 5z', '#ee8fa3', '#6d5a63', 2) + mouth,
  },
  {
    key: 'turtle',
    fur: '#a9cf7a',
    light: '#f7e6b4',
    line: '#3f5a2a',
    cheeks: '#ef9f7d',
    head: { width: 50, height: 42 },
    // At 57 by 46 the shell is larger than the default body of 40 by 38, which is painted over it.
    // Only the rim and the outer ends of the stripes remain visible.
    behind: (swing) =>
      blob(0, -2, 57, 46, '#d9963e', 'stroke="#7d4a12" stroke-width="3.5"') +
      path('M-50 -12l22 8M50 -12l-22 8M-52 14l22 -4M52 14l-22 -4', 'none', '#7d4a12', 3) +
      turned(44, 34, -swing, path('M0 0q14 6 18 -4q-6 14 -20 12z', '#a9cf7a', '#3f5a2a')),
    belly: blob(0, 8, 28, 27, '#f7e6b4') + path('M-26 2h52M-26 16h52', 'none', '#d9bd72', 2.5),
    hat: (swing) => turned(12, -40, swing, path('M0 2q2 -14 14 -14q2 12 -14 14z', '#6fae4c', '#3f5a2a', 2.5)),
  },
]
