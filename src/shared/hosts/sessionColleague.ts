import type { Translate } from '../text/translate.ts'

/** Names shown while the real ones are unknown. */
export const defaultCodeAssistantName = '代码助手'
export const defaultAssistantName = '你的助理'

/** Such a name in the reader's language; a colleague's own name stays as it is. */
export const assistantNameText = (name: string, tr: Translate) =>
  name === defaultCodeAssistantName || name === defaultAssistantName ? tr(name) : name

/** Who answers in a coding session: a colleague, one that this phone doesn't know, or the coding assistant. */
export function sessionColleagueKind(session: {
  colleague?: { id?: string } | null
  colleagueId?: unknown
}): 'colleague' | 'colleague-missing' | 'code' {
  if (session.colleague?.id) return 'colleague'
  const { colleagueId } = session
  return typeof colleagueId === 'string' && colleagueId.trim() ? 'colleague-missing' : 'code'
}
