/** A piece of a text as it can be shown without hiding anything. */
type RevealedPiece =
  | { kind: 'text'; text: string }
  /** Characters that nobody would see, or that change the order of those around them. */
  | { kind: 'hidden'; code: string; count: number }
  /** Lines with nothing on them, which would push the rest out of sight. */
  | { kind: 'emptyLines'; count: number }

/** Its joiners and selectors belong to an emoji. */
const emoji = String.raw`\p{Extended_Pictographic}(?:[\ufe0f\u{1f3fb}-\u{1f3ff}]|\u200d\p{Extended_Pictographic})*|[#*0-9]\ufe0f?\u20e3`
const invisible = String.raw`(?![\t\n])\p{Cc}|\p{Cf}|\p{Default_Ignorable_Code_Point}|[\p{Zl}\p{Zp}\p{Co}\p{Cs}\u2800]`
/** Wide spaces are usual in twos at most. */
const gap = String.raw`(?! )\p{Zs}`
const special = new RegExp(
  String.raw`(?<emoji>${emoji})|(?<lines>\n(?:[ \t]*\n){3,})|(?<hidden>${invisible})\k<hidden>*|(?<gap>${gap})\k<gap>{2,}`,
  'gu',
)

/** Takes a text apart so that a reader sees all that is in it: for whatever is about to be allowed. */
export function revealText(source: string): RevealedPiece[] {
  const text = source.replaceAll('\r\n', '\n')
  const pieces: RevealedPiece[] = []
  let shown = 0
  for (const match of text.matchAll(special)) {
    const { emoji, lines, hidden, gap } = match.groups!
    if (emoji) continue
    if (match.index > shown) pieces.push({ kind: 'text', text: text.slice(shown, match.index) })
    shown = match.index + match[0].length
    if (lines) pieces.push({ kind: 'emptyLines', count: lines.split('\n').length - 2 })
    else pieces.push({ kind: 'hidden', ...named((hidden ?? gap)!, match[0]) })
  }
  if (shown < text.length) pieces.push({ kind: 'text', text: text.slice(shown) })
  return pieces
}

const named = (character: string, run: string) => ({
  code: `U+${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`,
  count: run.length / character.length,
})
