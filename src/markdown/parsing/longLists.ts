import type { Root, RootContent } from 'mdast'

const longFrom = 4000
const pieceFrom = 2000

const item = /^(?:[-*+]|\d{1,9}[.)])[ \t]/
/** Begins a list even right after a paragraph. */
const firstItem = /^(?:[-*+]|1[.)])[ \t]+\S/
const otherBlock = /^ {0,3}[#`~$>|]/
const fence = /^[ \t>*+\-\d.)]*(`{3,}|~{3,}|\${2,})/
const markup = /^ {0,3}<(?:[!?]|pre|script|style|textarea)/im

/** Cuts a block with a long list between its items, for the parser takes ever longer for each further one. */
export function listPieces(source: string): string[] {
  if (source.length < longFrom || markup.test(source)) return [source]
  const pieces: string[] = []
  let pieceStart = 0
  let isInList = item.test(source)
  let isAfterItem = false
  let open: string | undefined
  for (let start = 0; start < source.length; ) {
    const end = source.indexOf('\n', start) + 1 || source.length
    const line = source.slice(start, end)
    if (!open) {
      isInList = firstItem.test(line) || (isInList && !otherBlock.test(line))
      if (
        start - pieceStart >= pieceFrom &&
        (firstItem.test(line) || (isInList && isAfterItem && item.test(line)))
      ) {
        pieces.push(source.slice(pieceStart, start))
        pieceStart = start
      }
      isAfterItem = item.test(line) || /^\s/.test(line)
    }
    const mark = fence.exec(line)?.[1]
    if (mark && !open) open = mark
    else if (mark?.startsWith(open!)) open = undefined
    start = end
  }
  return [...pieces, source.slice(pieceStart)]
}

/** Puts the trees of such pieces together, as if the list had been read at once. */
export function joined([first, ...others]: Root[]): Root {
  const children: RootContent[] = [...first!.children]
  for (const { children: further } of others) {
    const [last, next] = [children.at(-1), further[0]]
    const goesOn = last?.type === 'list' && next?.type === 'list' && last.ordered === next.ordered
    if (goesOn) {
      const spread = last.spread || next.spread
      children[children.length - 1] = { ...last, spread, children: [...last.children, ...next.children] }
    }
    children.push(...(goesOn ? further.slice(1) : further))
  }
  return { type: 'root', children }
}
