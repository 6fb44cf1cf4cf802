/** Finds where elements end; each place of the page is looked at once, however often it is asked. */
export class ClosingTags {
  readonly #ends = new Map<string, number[]>()

  constructor(html: string, names: ReadonlySet<string>) {
    let end = 0
    for (const { index, 1: name = '' } of html.matchAll(/<\/([a-z]{3,8})(?=[\s/>])/gi)) {
      const element = name.toLowerCase()
      if (!names.has(element)) continue
      if (end <= index) end = html.indexOf('>', index) + 1
      // Without another ">" no tag ends any more.
      if (!end) break
      const ends = this.#ends.get(element) ?? []
      ends.push(end)
      this.#ends.set(element, ends)
    }
    for (const ends of this.#ends.values()) ends.reverse()
  }

  /** The place behind the next closing tag. Places have to be asked for from the start to the end. */
  after(name: string, place: number): number | undefined {
    const ends = this.#ends.get(name)
    while (ends?.length && ends.at(-1)! <= place) ends.pop()
    return ends?.at(-1)
  }
}
