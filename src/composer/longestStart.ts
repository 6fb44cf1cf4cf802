/** The longest start of a text that fits, where everything shorter than what fits does too. */
export function longestStart(text: string, fits: (start: string) => boolean): string {
  if (fits(text)) return text
  const characters = [...text]
  let [fitting, tooLong] = [0, characters.length]
  while (tooLong - fitting > 1) {
    const middle = Math.floor((fitting + tooLong) / 2)
    if (fits(characters.slice(0, middle).join(''))) fitting = middle
    else tooLong = middle
  }
  return characters.slice(0, fitting).join('')
}
