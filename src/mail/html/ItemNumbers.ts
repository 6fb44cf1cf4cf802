import { attributeOf } from './cleanMailHtml.ts'
import type { Attribute } from './scanHtml.ts'

/** Counts the items of lists in each other, as a browser does. */
export class ItemNumbers {
  /** The next number of each list that is open; bullets have none. */
  readonly #next: (number | undefined)[] = []

  /** What stands before the words of an element. */
  open(name: string, attributes: readonly Attribute[]): string {
    if (name === 'ul') this.#next.push(undefined)
    if (name === 'ol') this.#next.push(numberOf(attributes, 'start') ?? 1)
    const next = this.#next.at(-1)
    if (name !== 'li' || next === undefined) return ''
    const number = numberOf(attributes, 'value') ?? next
    this.#next[this.#next.length - 1] = number + 1
    return `${number}. `
  }

  close(name: string) {
    if (name === 'ul' || name === 'ol') this.#next.pop()
  }
}

function numberOf(attributes: readonly Attribute[], name: string) {
  const number = Number.parseInt(attributeOf(attributes, name)?.value ?? '', 10)
  return Number.isNaN(number) ? undefined : number
}
