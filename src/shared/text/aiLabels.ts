/** Stands above the composer; its long English form gives way to a short one in a narrow place. */
export const aiGeneratedLabel = '内容由 AI 生成'

export const aiGeneratedFooter = '（本内容由 AI 生成）'

const footers = [aiGeneratedFooter, '(本内容由 AI 生成)', '(This content is AI-generated)']

export const shortAiChatNotice = (text: string) =>
  text === "You're chatting with AI — replies are AI-generated" ? "You're chatting with AI" : text

/** Marks text of the assistant that leaves the app. */
export function appendAiGeneratedFooter(text: string, footer = aiGeneratedFooter): string {
  const trimmed = text.trimEnd()
  if (!trimmed) return text
  if ([footer, ...footers].some((known) => trimmed.endsWith(known))) return trimmed
  const lineBreak = trimmed.includes('\r\n') ? '\r\n' : '\n'
  return trimmed + lineBreak + lineBreak + footer
}
