/** The marks that open a block of code. */
export interface Fence {
  marks: string
  info: string
  /** How many characters stand before them, the bullets of a list included. */
  indent: number
  isInList: boolean
}

/** A fence may stand right behind the bullets of a list; marks that end in the same line are code within a text. */
export function fenceOpenedBy(line: string): Fence | undefined {
  const [, before = '', marks = '', info = ''] =
    /^((?:[ \t>]|[-*+][ \t]|\d{1,9}[.)][ \t])*)(`{3,}|~{3,})(.*)$/s.exec(line) ?? []
  if (!marks || (marks.startsWith('`') && info.includes('`'))) return undefined
  return { marks, info: info.trim(), indent: before.length, isInList: /[^ ]/.test(before) }
}

export function isFenceClosedBy({ marks, indent }: Fence, line: string) {
  const [, before = '', closing] = /^([ \t>]*)(`{3,}|~{3,})\s*$/.exec(line) ?? []
  return closing?.startsWith(marks) === true && before.length <= indent + 3
}
