import type { Node } from 'prosemirror-model'

/** Finds a place of a text in another version of it: beside the same words, or where those stood that are gone. */
export function samePlace(before: Node, after: Node, place: number): number {
  const { node, offset } = before.childBefore(place)
  const equals: number[] = []
  after.forEach((other, at) => {
    if (node?.eq(other)) equals.push(at)
  })
  if (equals.length) {
    const [nearest = 0] = equals.sort((one, other) => Math.abs(one - offset) - Math.abs(other - offset))
    return nearest + place - offset
  }
  const start = before.content.findDiffStart(after.content)
  const end = before.content.findDiffEnd(after.content)
  if (start === null || !end || place <= start) return place
  return Math.max(start, place < end.a ? Math.min(place, end.b) : place + end.b - end.a)
}
