/** The marks that begin a line, the ends of blocks, and the marks between words. */
const places =
  /^[ \t>]*(?:~{3,}.*|(?:\*[ \t]*){3,}$|\*(?=[ \t]))|\n(?=[ \t]*(?:\n|[-+#>|]|\*[ \t]|\d+[.)][ \t]))|(\*+|~~+)/gm

const letter = /[a-z\d]/i
const sign = /[\p{P}\p{S}]/u

/** Replaces the stars and tildes that enclose nothing, as in "*不含税" and "好的~~". */
export function replaceLoneMarks(text: string, replace: (mark: string) => string): string {
  const alone = new Map<number, string>()
  /** Where the last mark of each kind stands that may begin something. */
  const opened = new Map<string, number>()
  for (const { 0: place, 1: run, index } of text.matchAll(places)) {
    if (!run) {
      if (place === '\n') opened.clear()
      continue
    }
    const before = text[index - 1] ?? ' '
    const after = text[index + run.length] ?? ' '
    const opens = /\S/.test(after) && !(sign.test(after) && letter.test(before))
    const closes = /\S/.test(before) && !(sign.test(before) && letter.test(after))
    for (const { 0: mark, index: within } of run.matchAll(/\*\*?|~+/g)) {
      const opening = closes ? opened.get(mark) : undefined
      if (opening === undefined) alone.set(index + within, mark)
      else alone.delete(opening)
      opened.delete(mark)
      if (opening === undefined && opens && mark.length < 3) opened.set(mark, index + within)
    }
  }
  let replaced = ''
  let copied = 0
  for (const [at, mark] of alone) {
    replaced += text.slice(copied, at) + replace(mark)
    copied = at + mark.length
  }
  return replaced + text.slice(copied)
}
