/** The marks that open a block of code. */
export interface Fence {
  marks: string
  info: string
  /** How many characters stand before them, the bullets of a list included. */
  indent: number
  isInList: boolean
  /** The quotations and list items around it, from outside: how far the text of an item is moved in. */
  holders: readonly ('quote' | number)[]
}

/** A fence may stand right behind the bullets of a list; marks that end in the same line are code within a text. */
export function fenceOpenedBy(line: string): Fence | undefined {
  const [, before = '', marks = '', info = ''] =
    /^((?:[ \t>]|[-*+][ \t]|\d{1,9}[.)][ \t])*)(`{3,}|~{3,})(.*)$/s.exec(line) ?? []
  if (!marks || (marks.startsWith('`') && info.includes('`'))) return undefined
  const isInList = /[^ ]/.test(before)
  return { marks, info: info.trim(), indent: before.length, isInList, holders: holdersIn(before) }
}

export function isFenceClosedBy({ marks, indent }: Fence, line: string) {
  const [, before = '', closing] = /^([ \t>]*)(`{3,}|~{3,})\s*$/.exec(line) ?? []
  return closing?.startsWith(marks) === true && before.length <= indent + 3
}

const widened = (line: string) => line.replaceAll('\t', '    ')

const holdersIn = (before: string) =>
  [...widened(before).matchAll(/ *(?:> ?|[-*+] {1,4}|\d{1,9}[.)] {1,4})/gy)].map(([holder]) =>
    holder.includes('>') ? 'quote' : holder.length,
  )

/** Whether the line lies beyond the quotation or list around a block: the block ends there, closed or not. */
export function isFenceLeftBy({ holders }: Fence, line: string): boolean {
  let rest = widened(line)
  return holders.some((holder) => {
    // An item goes on over empty lines, a quotation doesn't.
    if (holder !== 'quote' && !rest.trim()) return false
    const margin = holder === 'quote' ? /^ {0,3}> ?/.exec(rest)?.[0] : ' '.repeat(holder)
    if (margin === undefined || !rest.startsWith(margin)) return true
    rest = rest.slice(margin.length)
    return false
  })
}
