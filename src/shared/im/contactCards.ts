/**
 * Reads and writes the message that shares a contact, with one pattern deciding for both which
 * names are valid.
 */
const opening = '[个人名片] '

/** The name in a message that shares somebody's card. */
export function parseContactCard(text: string): string | undefined {
  if (!text.startsWith(opening)) return undefined
  const name = text.slice(opening.length)
  return /^[a-z0-9._-]{2,32}$/i.test(name) ? name.toLowerCase() : undefined
}

export function contactCardText(username: string): string {
  // Reading the new card back checks the name and lower-cases it.
  const name = parseContactCard(opening + username)
  if (!name) throw new Error('Invalid contact username')
  return opening + name
}
