/** Gives the text in the user's language; modules below the language tables are handed one. */
export type Translate = (chinese: string) => string

export type PlaceholderValues = Readonly<Record<string, unknown>>

/** Puts the values into "{name}"; a name without a value stays as it is. */
export const fillPlaceholders = (text: string, values: PlaceholderValues) =>
  text.replace(/\{(\w+)\}/g, (whole, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : whole,
  )
