/** A colour for each person, the same on every phone. */
export function presenceColor(username: string) {
  let hue = 0
  for (const letter of username) hue = (hue * 31 + letter.codePointAt(0)!) % 360
  return `hsl(${hue}, 70%, 55%)`
}
