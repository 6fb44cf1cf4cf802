/**
 * The text without those of the characters that stand at its end. A regular expression for it would begin anew at each
 * of them, which takes for ever where somebody sends many.
 */
export function withoutEnding(text: string, characters: string): string {
  let end = text.length
  while (end > 0 && characters.includes(text.charAt(end - 1))) end--
  return text.slice(0, end)
}
