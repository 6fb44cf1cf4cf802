/** Deeper than any letter; a browser takes minutes to lay out thousands of boxes in each other. */
const deepest = 200

const never = new Set(['area', 'br', 'col', 'hr', 'img', 'param', 'track', 'wbr'])

/** Elements that end where another one begins, since many mails leave out their closing tags. */
const endedBy: Record<string, readonly string[]> = {
  p: ['p'],
  li: ['p', 'li'],
  dt: ['p', 'dt', 'dd'],
  dd: ['p', 'dt', 'dd'],
  td: ['p', 'td', 'th'],
  th: ['p', 'td', 'th'],
  tr: ['p', 'td', 'th', 'tr'],
  tbody: ['p', 'td', 'th', 'tr', 'thead', 'tbody'],
}

/** The elements around the place where a page is read, as far as they are kept. */
export class OpenElements {
  readonly #open: string[] = []
  readonly #leftOut = new Map<string, number>()

  /** Whether an element is kept that begins here. */
  enter(name: string): boolean {
    if (never.has(name)) return true
    while (endedBy[name]?.includes(this.#open.at(-1) ?? '')) this.#open.pop()
    if (this.#open.length < deepest) return this.#open.push(name) > 0
    this.#leftOut.set(name, (this.#leftOut.get(name) ?? 0) + 1)
    return false
  }

  /** Whether its closing tag is kept. */
  leave(name: string): boolean {
    const leftOut = this.#leftOut.get(name) ?? 0
    if (leftOut) this.#leftOut.set(name, leftOut - 1)
    else if (this.#open.includes(name)) this.#open.length = this.#open.lastIndexOf(name)
    return !leftOut
  }
}
