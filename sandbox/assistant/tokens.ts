const token = /\p{Script=Han}{1,2}|[\p{L}\p{N}]{1,5}|\s+|./gsu

/** Cuts a text into pieces of a few characters, as a model writes them. */
export const tokensOf = (text: string) => text.match(token) ?? []
