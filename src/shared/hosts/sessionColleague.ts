/** Names shown while the real ones are unknown. */
export const defaultCodeAssistantName = '代码助手'
export const defaultAssistantName = '你的助理'

/** Who answers in a coding session: a colleague, one that this phone doesn't know, or the coding assistant. */
export function sessionColleagueKind(session: {
  colleague?: { id?: string } | null
  colleagueId?: unknown
}): 'colleague' | 'colleague-missing' | 'code' {
  if (session.colleague?.id) return 'colleague'
  const { colleagueId } = session
  return typeof colleagueId === 'string' && colleagueId.trim() ? 'colleague-missing' : 'code'
}
