/** A line costs time by itself, however short it is. */
const lineCost = 50

/** Where a part of a text ends that begins at `start` and costs about so much to draw. */
export function partEnd(text: string, start: number, cost: number): number {
  let end = start
  for (let left = cost; left > 0 && end < text.length; ) {
    const newline = text.indexOf('\n', end)
    const lineEnd = newline < 0 ? text.length : newline + 1
    const next = Math.min(lineEnd, end + left)
    left -= next - end + lineCost
    end = next
  }
  return end
}
