/** The column of a cell's name, from 0: "A1" and "$A1" are 0, "AA3" is 26. Without letters it is -1. */
export function cellColumnIndex(reference: string): number {
  const letters = /^\$?([a-z]+)/i.exec(reference)?.[1]?.toUpperCase() ?? ''
  let column = 0
  for (let at = 0; at < letters.length; at++) column = column * 26 + letters.charCodeAt(at) - 64
  return column - 1
}
