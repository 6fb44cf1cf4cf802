/** The coding sessions of a computer, or its assistant. */
export type World = 'code' | 'workspace'

/** The main conversation with a computer's assistant. */
export const mainWorkspaceSessionId = 'workspace-main'

export const codeSessionIdPattern = /^[a-zA-Z0-9][a-zA-Z0-9_-]{0,159}$/

const phonePrefix = 'wsphone-'
const setAsidePrefixes = ['wsar-', 'wscmp-']
const plainMaxLength = 256

/** A session in which the assistant controls a phone. */
export const isPhoneSessionId = (id: unknown): id is string =>
  typeof id === 'string' && id.trim().startsWith(phonePrefix)

/** A conversation with the assistant that is neither archived nor about controlling a phone. */
export function isPlainWorkspaceSessionId(id: unknown): id is string {
  if (typeof id !== 'string') return false
  const text = id.trim()
  return (
    text !== '' &&
    text.length <= plainMaxLength &&
    !text.startsWith(phonePrefix) &&
    !setAsidePrefixes.some((prefix) => text.startsWith(prefix))
  )
}

export function isSessionIdForWorld(world: unknown, id: unknown): id is string {
  if (typeof id !== 'string' || id === '' || id.startsWith(phonePrefix)) return false
  if (world === 'code') return codeSessionIdPattern.test(id) && id !== mainWorkspaceSessionId
  return world === 'workspace'
}
