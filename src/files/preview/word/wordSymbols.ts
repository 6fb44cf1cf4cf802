/** What old fonts draw in place of letters, from these places on. Phones don't have the fonts. */
type Places = readonly (readonly [first: number, drawn: string])[]

const wingdings: Places = [
  [0x28, '☎✆✉'],
  [0x46, '☞'],
  [0x4a, '☺'],
  [0x6c, '●❍■□▫❑❒◆◆◆❖◆⌧'],
  [0x80, '⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿'],
  [0x9e, '·•▪○'],
  [0xa4, '◉◎'],
  [0xa7, '▪☐'],
  [0xaa, '✦★✶✴✹✵'],
  [0xd8, '➢'],
  [0xdf, '←→↑↓↖↗↙↘'],
  [0xe8, '➔'],
  [0xef, '⇦⇨⇧⇩'],
  [0xfb, '✗✓☒☑'],
]
const wingdings2: Places = [
  [0x4f, '✗✓☒☑☒☒'],
  [0xa3, '☐'],
]
const symbol: Places = [
  [0x20, ' !∀#∃%'],
  [0x27, '∋()∗+,−./0123456789:;'],
  [0x3d, '=>?'],
  [0x40, '≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_'],
  [0x61, 'αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼'],
  [0xa1, 'ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…'],
  [0xc4, '⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓'],
]

const fonts: Readonly<Record<string, readonly Places[]>> = {
  Wingdings: [wingdings],
  'Wingdings 2': [wingdings2],
  Symbol: [symbol],
}

/** The sign that a font has at a place. Without a name it is one of the usual ones. */
function signAt(code: number, font: string) {
  const place = code & 0xff
  for (const [first, drawn] of (fonts[font] ?? [wingdings, symbol]).flat())
    if (place >= first && place - first < drawn.length) return drawn[place - first]
  return undefined
}

/** What stands for a sign of such a font; nothing for those of others. */
export const symbolOf = (code: number, font: string) => (font in fonts ? signAt(code, font) : undefined)

/** Where Unicode has nothing, texts have the signs of such fonts. */
export const withSymbols = (text: string, font: string) =>
  text.replace(/[\uf020-\uf0ff]/g, (sign) => signAt(sign.charCodeAt(0), font) ?? sign)
