/** Gives the text in the user's language; modules below the language tables are handed one. */
export type Translate = (chinese: string) => string

export type PlaceholderValues = Readonly<Record<string, unknown>>

/** English things that are counted, such as "{n} tasks" or "{n} more lines". An index counts nothing. */
const countedThings = /\{(?!index\})(\w+)\}((?: [a-z]+)?? [a-zA-Z&]{3,}s)\b/g

const oneOf = (things: string) => things.replace(/ies\b/, 'ys').replace(/s\b/, '')

/** Puts the values into "{name}"; a name without a value stays as it is. Of one, English says "1 task". */
export const fillPlaceholders = (text: string, values: PlaceholderValues) =>
  text
    .replace(countedThings, (whole, name: string, things: string) =>
      values[name] === 1 ? `{${name}}${oneOf(things)}` : whole,
    )
    .replace(/\{(\w+)\}/g, (whole, name: string) =>
      Object.hasOwn(values, name) ? String(values[name]) : whole,
    )

/** "new messages", but of one "new message"; a Chinese text stays as it is. */
export const thingsOf = (count: number, things: string) => (count === 1 ? oneOf(things) : things)

export const counted = (count: number, things: string) => `${count} ${thingsOf(count, things)}`
