/** A face: the colour of its lines, the outline of its head, and what makes it this one. */
export type Portrait = readonly [colour: string, head: string, features: Features]

/**
 * Both are optional and appear in the one colour of the portrait: `filled` as areas, `drawn` as
 * lines.
 */
interface Features {
  /** Paths in a box of 48 by 48. */
  filled?: string
  drawn?: string
}

/**
 * Closed outlines for the same box. `VoicePortrait` puts the eyes at (17, 25) and (31, 25) and the
 * mouth around (24, 30) on each of them, so a new head needs free room there.
 */
const heads = {
  cat: 'M9 7.5 16.5 12a18 18 0 0 1 15 0L39 7.500l1.5 13A15 15 0 0 1 24 42 15 15 0 0 1 7.5 20.500Z',
  rabbit:
    'M14 15C11 9 11 3 14.5 3S20 8 20 13.500a17 17 0 0 1 8 0C28 8 30 3 33.5 3S37 9 34 15a15 15 0 1 1-20 0Z',
  bear: 'M12.5 16.500a5.5 5.5 0 1 1 8-5.6 17 17 0 0 1 7 0 5.5 5.5 0 1 1 8 5.6 15 15 0 1 1-23 0Z',
  fox: 'M7 8l10 5.500a18 18 0 0 1 14 0L41 8l-.5 13c0 8-8 14-16.5 21C15.5 35 7.5 29 7.5 21Z',
  cloud: 'M13 39a8 8 0 0 1-5-14 8.5 8.5 0 0 1 6.5-11 11 11 0 0 1 19 0A8.5 8.5 0 0 1 40 25a8 8 0 0 1-5 14Z',
  drop: 'M24 5c3 6 16 12 16 22a16 16 0 0 1-32 0C8 17 21 11 24 5Z',
  flower:
    'M19.2 11.8A5.5 5.5 0 0 1 28.8 11.8A5.5 5.5 0 0 1 36.1 18.0A5.5 5.5 0 0 1 37.8 27.4A5.5 5.5 0 0 1 33.0 35.7A5.5 5.5 0 0 1 24.0 39.0A5.5 5.5 0 0 1 15.0 35.7A5.5 5.5 0 0 1 10.2 27.4A5.5 5.5 0 0 1 11.9 18.0A5.5 5.5 0 0 1 19.2 11.8Z',
  ghost: 'M9 41V23a15 15 0 0 1 30 0v18l-5-3.5-5 3.5-5-3.5-5 3.5-5-3.500Z',
  robot: 'M22.5 11V6h3v5H34a6 6 0 0 1 6 6v17a6 6 0 0 1-6 6H14a6 6 0 0 1-6-6V17a6 6 0 0 1 6-6Z',
  owl: 'M10 9c4 0 6 2 8 3.500a17 17 0 0 1 12 0C32 11 34 9 38 9c0 4 1.5 6 1.5 16a15.5 16 0 0 1-31 0C8.5 15 10 13 10 9Z',
  chick: 'M24 10c-2-2-2-5 .5-7 .5 2 2 2.5 4 2 0 2-1 4-2.5 5.200A15.5 15.5 0 1 1 24 10Z',
  frog: 'M11 17a6 6 0 0 1 11-4.5 20 20 0 0 1 4 0A6 6 0 0 1 37 17c3 3 4 6 4 9.500C41 35 33 40 24 40S7 35 7 26.500C7 23 8 20 11 17Z',
}

/**
 * Each of these paths begins with an absolute `M`, so two can be joined with `+`; a relative start
 * would shift the second by the end of the first. A cheek is two half circles, because an arc that
 * ends where it starts draws nothing.
 */
const cheeks =
  'M10.5 30.500a2.6 2.6 0 1 0 5.2 0 2.6 2.6 0 1 0-5.2 0M32.300 30.500a2.6 2.6 0 1 0 5.2 0 2.6 2.6 0 1 0-5.2 0'
/**
 * Centred over the eyes: 14 to 20 has its middle at 17, 28 to 34 at 31.
 */
const brows = 'M14 20.500q3-2 6 0M28 20.500q3-2 6 0'
/**
 * Single open strokes enclose no area, so they show only under `drawn`.
 */
const whiskers = 'M11.5 29 5 27.500M11.5 31.5 5.5 33M36.5 29l6.5-1.500M36.5 31.500l6 1.5'
/**
 * Rings of radius 5 around the eyes, from 12 to 22 and from 26 to 36. They belong under `drawn`:
 * filled in, they would swallow the eyes, which have the same colour.
 */
const glasses = 'M12 25a5 5 0 1 0 10 0 5 5 0 1 0-10 0M26 25a5 5 0 1 0 10 0 5 5 0 1 0-10 0M22 24q2-1.5 4 0'
const crown = 'M17.5 19v-6l3.5 2.5 3-4 3 4 3.5-2.500v6Z'
const star = 'M24 11.500l1.5 3 3.300.5-2.400 2.300.6 3.300-3-1.6-3 1.6.6-3.300-2.400-2.300 3.300-.5Z'
/**
 * After `Z` the pen is back at (24, 17), and `m0 0` starts the second half there.
 */
const leaf = 'M24 17c-6 0-8-4-8-6 5-1 8 2 8 6Zm0 0c0-4 3-7 8-6 0 2-2 6-8 6Z'
const bow = 'M24 17.500l-6 3v-6Zm0 0 6-3v6Z'
const fringe = 'M11 20c3-6 8-7 13-7s10 1 13 7c-4-2-6-2-8-4-2 2-6 4-18 4Z'
const parting = 'M10.5 21c1-5 6-8.5 12-8.5 1 4-4 8-12 8.500ZM37.5 21c-1-5-6-8.5-12-8.5-1 4 4 8 12 8.500Z'
const moustache = 'M24 28.500c2-1.5 6-1 7 1-2 1.5-5 1-7-.2-2 1.2-5 1.700-7 .2 1-2 5-2.5 7-1Z'
/**
 * The band is an open half circle, which would become a solid dome under `filled`.
 */
const headphones = 'M8.5 24a15.5 15.5 0 0 1 31 0M6.5 24.500h3v7h-3ZM38.5 24.500h3v7h-3Z'
const innerEars = 'M11.5 11.500l3 2-2.5 4ZM36.5 11.500l-3 2 2.5 4Z'
const longInnerEars =
  'M14.5 6c1.5 0 3 4 3 7.500l-2 .8C14 11 13 6 14.5 6ZM33.5 6c-1.5 0-3 4-3 7.500l2 .8C34 11 35 6 33.5 6Z'

/** Standard voices and the two that every account may use; the other voices share these. */
export const callVoiceArt: Readonly<Record<string, Portrait>> = {
  ICL_zh_male_fengfashaonian_tob: ['var(--code-function)', heads.fox, { filled: innerEars, drawn: brows }],
  ICL_zh_female_wenrounvsheng_tob: ['var(--code-keyword)', heads.rabbit, { filled: longInnerEars + cheeks }],
  ICL_zh_female_huopoguniang_tob: ['var(--code-number)', heads.cat, { filled: innerEars, drawn: whiskers }],
  ICL_zh_female_zhixingjiejie_tob: ['var(--code-type)', heads.owl, { drawn: glasses }],
  ICL_zh_male_chenwendashu_tob: ['var(--warning)', heads.bear, { filled: moustache, drawn: brows }],
  ICL_zh_male_yangguangqingnian_tob: ['var(--code-number)', heads.chick, { filled: cheeks }],
  ICL_zh_female_qingshuangxuejie_tob: ['var(--code-string)', heads.drop, { filled: leaf }],
  ICL_zh_male_rouheshusheng_tob: ['var(--accent-text)', heads.cloud, { drawn: brows, filled: cheeks }],
  zh_female_linjiaxiaomei_bigtts: ['var(--danger-text)', heads.flower, { filled: bow + cheeks }],
  zh_female_zhuanyezhushou_bigtts: ['var(--code-function)', heads.robot, { filled: star }],
  'vesso:6c3152b1-1d4f-4e49-ade3-09f447712fec': [
    'var(--danger-text)',
    heads.ghost,
    { filled: parting + cheeks },
  ],
  'vesso:6cc93520-3207-4f7a-bca9-2d560b9c306b': ['var(--code-string)', heads.frog, { filled: crown }],
}

/**
 * Kept apart from `callVoiceArt`, since an entry there would also join the shared faces and move
 * those of the catalogue voices.
 */
const callVoiceArtExtra: Readonly<Record<string, Portrait>> = {
  zh_female_jiangshujiejie_bigtts: ['var(--code-type)', heads.cat, { filled: innerEars, drawn: glasses }],
  zh_male_jiangshugege_bigtts: ['var(--code-keyword)', heads.owl, { filled: moustache }],
  zh_male_kailangpengyou_bigtts: ['var(--code-string)', heads.bear, { filled: cheeks }],
  zh_male_xinwenzhubo_bigtts: ['var(--accent-text)', heads.robot, { drawn: headphones + brows }],
  zh_female_xinwenzhubo_bigtts: ['var(--code-keyword)', heads.ghost, { filled: fringe, drawn: brows }],
  saturn_zh_female_tiexinpengyou_tob: ['var(--danger-text)', heads.cloud, { filled: bow + cheeks }],
  saturn_zh_female_ganliantongshi_tob: ['var(--warning)', heads.drop, { drawn: glasses }],
  saturn_zh_male_youmotongshi_tob: ['var(--code-type)', heads.frog, { filled: moustache + cheeks }],
  saturn_zh_male_naixinlaoshi_tob: ['var(--code-string)', heads.owl, { filled: star, drawn: glasses }],
}

/**
 * Position and number count here: there are twelve entries, and one more or a new order would give
 * many catalogue voices a different face.
 */
const shared = Object.values(callVoiceArt)

/** The face of a voice; one of the catalogue always has the same of the shared ones. */
export function portraitOf(id: string): Portrait | undefined {
  const own = callVoiceArt[id] ?? callVoiceArtExtra[id]
  // The two `vesso:` ids with a face of their own end here as well, before any sharing; an id with
  // neither a face nor that prefix gives undefined.
  if (own || !id.startsWith('vesso:')) return own
  // The first eight hexadecimal digits decide: '0000001a' is 26, and 26 % 12 is 2, the cat. Eight
  // digits stay below 2^32, so the number is exact.
  const number = Number.parseInt(id.slice('vesso:'.length).slice(0, 8), 16)
  // Where the rest of the id begins with no hexadecimal digit, `parseInt` gives NaN, which is no
  // index.
  return Number.isNaN(number) ? undefined : shared[number % shared.length]
}
