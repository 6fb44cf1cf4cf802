/** Gives the text in the user's language; modules below the language tables are handed one. */
export type Translate = (chinese: string) => string
