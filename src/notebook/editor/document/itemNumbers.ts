import type { Node } from 'prosemirror-model'

/** The numbers that the items of a list show: each the next one, unless somebody has given it another. */
export function itemNumbers({ attrs, children }: Node): number[] {
  let number = attrs.start - 1
  return children.map((item) => {
    number = item.attrs.number ?? number + 1
    return number
  })
}
