/** Whether an account belongs to a main one: "main:alice". */
export const isSubAccountName = (name: string) => name.includes(':')

/** A member's name without its owner's, and that owner's. */
export function splitSubAccountName(username: string) {
  const colon = username.indexOf(':')
  return { owner: username.slice(0, Math.max(0, colon)), name: username.slice(colon + 1) }
}

/** How a member may be named, once the name is trimmed and in lower case. */
export const subAccountNamePattern = /^[a-z\d_-]{2,24}$/
