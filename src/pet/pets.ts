/** A pet's sheet: a row for each animation, a cell for each frame. */
export const petAtlasLayout = { columns: 8, rows: 11, cellWidth: 192, cellHeight: 208 } as const

/** As pets on the relay name it. */
export const petLayoutName = 'tovra-8x11-v1'

/** How much higher than wide a pet is. */
export const petAspect = petAtlasLayout.cellHeight / petAtlasLayout.cellWidth

const steady = (frames: number, ms: number, last: number) => [
  ...Array.from({ length: frames - 1 }, () => ms),
  last,
]

/** Rows of the sheet, with how long each frame shows. */
export const petAnimations = {
  idle: { row: 0, frames: [280, 110, 110, 140, 140, 320] },
  runRight: { row: 1, frames: steady(8, 120, 220) },
  runLeft: { row: 2, frames: steady(8, 120, 220) },
  waving: { row: 3, frames: steady(4, 140, 280) },
  jumping: { row: 4, frames: steady(5, 140, 280) },
  failed: { row: 5, frames: steady(8, 140, 240) },
  waiting: { row: 6, frames: steady(6, 150, 260) },
  running: { row: 7, frames: steady(6, 120, 220) },
  review: { row: 8, frames: steady(6, 150, 280) },
} as const

export type PetAnimation = keyof typeof petAnimations

/** The pets that come with the app. `legacy`: what older versions stored for it. */
const builtinPets = [
  { key: 'capybara', legacy: 'codex', name: '栗栗' },
  { key: 'mint-dragon', legacy: 'dewey', name: '薄荷' },
  { key: 'axolotl', legacy: 'fireball', name: '桃桃' },
  { key: 'moon-moth', legacy: 'hoots', name: '月绒' },
  { key: 'otter', legacy: 'rocky', name: '团团' },
  { key: 'penguin', legacy: 'seedy', name: '啾啾' },
  { key: 'pangolin', legacy: 'stacky', name: '栗甲' },
  { key: 'bunny', legacy: 'bsod', name: '棉棉' },
  { key: 'turtle', legacy: 'null-signal', name: '琥珀' },
] as const

const files = import.meta.glob<string>('./art/*.webp', { eager: true, query: '?url', import: 'default' })
const fileOf = (name: string) => files[`./art/${name}.webp`]!

interface BuiltinPetImages {
  /** All frames, in cells of 120 and of 168 pixels. */
  small: string
  large: string
  /** The first frame alone. */
  preview: string
}

export const builtinPetImages = (key: string): BuiltinPetImages => ({
  small: fileOf(`${key}-120`),
  large: fileOf(`${key}-168`),
  preview: fileOf(`${key}-preview`),
})

export const builtinPetChoices = builtinPets.map(({ key, name }) => ({ id: `builtin:${key}`, key, name }))

export const defaultPetId = builtinPetChoices[0]!.id

const currentIds = new Map(builtinPets.map(({ key, legacy }) => [`builtin:${legacy}`, `builtin:${key}`]))

/** What a pet that an older version stored is called today. */
export const currentPetId = (id: string) => currentIds.get(id) ?? id

const sizes = { small: 44, standard: 56, large: 76 } as const

export type PetSize = keyof typeof sizes

/** How wide the pet stands on the screen, in px. */
export const petWidth = (size: PetSize = 'standard') => sizes[size]
