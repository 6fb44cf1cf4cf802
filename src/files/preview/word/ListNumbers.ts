interface Numbering {
  id?: string
  level?: number
}

interface WordElement {
  type: string
  children?: readonly WordElement[]
  numbering?: Numbering
  styleName?: string
  cssStyle?: Record<string, string>
}

interface Style {
  id: string
  basedOn?: string
  paragraphProps?: { numbering?: Numbering }
}

interface Level {
  level: number
  start?: number | string
  /** After which level, counted from 1, it begins anew; 0 for never. */
  restart?: number
  paragraphStyle?: string
}

/** What the library reads from a Word file. */
export interface WordText {
  documentPart: { body: WordElement }
  stylesPart?: { styles: readonly Style[] }
  numberingPart?: {
    numberings: readonly { id: string; abstractId: string; overrides: readonly Level[] }[]
    abstractNumberings: readonly { id: string; levels: readonly Level[] }[]
  }
}

const mostLevels = 9
/** So many styles may rest on each other. */
const mostStyles = 12

const byId = <Row extends { id: string }>(rows: readonly Row[] = []) =>
  new Map(rows.map((row) => [row.id, row]))

/**
 * Counts the clauses of a text as Word does, from its first piece to its last. The library leaves that to the browser,
 * which knows neither lists that go on with each other's numbers nor levels that are left out.
 */
export class ListNumbers {
  /** How far each level of a kind of list is. */
  readonly #counts = new Map<string, (number | undefined)[]>()
  readonly #begun = new Set<string>()

  /** Gives each numbered paragraph of the next piece its number. */
  write({ documentPart, numberingPart, stylesPart }: WordText) {
    const lists = byId(numberingPart?.numberings)
    const kinds = byId(numberingPart?.abstractNumberings)
    const styles = byId(stylesPart?.styles)

    const levelsOf = (id = '') => kinds.get(lists.get(id)?.abstractId ?? '')?.levels.slice(0, mostLevels)
    const placeOf = ({ numbering = {}, styleName = '' }: WordElement) => {
      let { id, level } = numbering
      let style = styles.get(styleName)
      for (let steps = 0; id === undefined && style && steps < mostStyles; steps++) {
        const { basedOn = '', id: name, paragraphProps } = style
        const own = paragraphProps?.numbering
        id = own?.id
        level ??= levelsOf(id)?.find(({ paragraphStyle }) => paragraphStyle === name)?.level ?? own?.level
        style = styles.get(basedOn)
      }
      return { id, level: level ?? 0 }
    }

    const visit = (element: WordElement) => {
      const { id = '', level } = element.type === 'paragraph' ? placeOf(element) : { level: 0 }
      const [list, levels] = [lists.get(id), levelsOf(id)]
      if (list && levels && level >= 0 && level < mostLevels) {
        const numbers = this.#next(list, levels, level)
        // The number is drawn by what counts one more.
        numbers[level]!--
        const counters = numbers.map((number, at) => `docx-num-${id}-${at} ${number}`)
        element.numbering = { id, level }
        element.cssStyle = { ...element.cssStyle, 'counter-reset': counters.join(' ') }
      }
      element.children?.forEach(visit)
    }
    visit(documentPart.body)
  }

  /** The numbers of a paragraph and of those above it. */
  #next(
    { abstractId, id, overrides }: { abstractId: string; id: string; overrides: readonly Level[] },
    levels: readonly Level[],
    level: number,
  ) {
    const counts = this.#counts.get(abstractId) ?? []
    this.#counts.set(abstractId, counts)
    const own = overrides.slice(0, mostLevels).filter(({ start }) => start !== undefined)
    if (!this.#begun.has(id)) for (const { level } of own) counts[level] = undefined
    this.#begun.add(id)
    const startOf = (at: number) =>
      Number([...own, ...levels].find(({ level, start }) => level === at && start !== undefined)?.start ?? 1)
    counts[level] = (counts[level] ?? startOf(level) - 1) + 1
    for (const { level: at, restart = at } of levels)
      if (at > level && restart > level) counts[at] = undefined
    return Array.from({ length: level + 1 }, (_, at) => counts[at] ?? startOf(at))
  }
}
