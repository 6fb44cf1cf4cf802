// Writes the table by which names are found by their pinyin: one line for each syllable, with all its characters.
import { writeFileSync } from 'node:fs'
import { pinyin } from 'pinyin-pro'

const blocks = [
  [0x3400, 0x4dbf],
  [0x4e00, 0x9fff],
  [0x20000, 0x323af],
] as const

const readingsOf = (character: string) =>
  pinyin(character, { multiple: true, toneType: 'none', type: 'array', v: true }).filter((reading) =>
    /^[a-z]+$/.test(reading),
  )

const characters = new Map<string, string>()
for (const [first, last] of blocks) {
  for (let codePoint = first; codePoint <= last; codePoint++) {
    const character = String.fromCodePoint(codePoint)
    for (const reading of new Set(readingsOf(character)))
      characters.set(reading, (characters.get(reading) ?? '') + character)
  }
}

const lines = [...characters].map(([reading, all]) => `${reading}:${all}`).sort()
writeFileSync(
  'src/shared/names/pinyinTable.ts',
  `/** Written by \`npm run pinyin\`: each toneless syllable, "ü" as "v", with the characters that are read so. */
export const pinyinTable = \`
${lines.join('\n')}
\`
`,
)
