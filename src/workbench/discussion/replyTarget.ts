import type { ResultComment } from '../records/comment.ts'

/** The comment that somebody is answering, maybe with a passage of it. */
export interface ReplyTarget extends Pick<ResultComment, 'author' | 'id' | 'text'> {
  quotedText?: string
}

export function withQuote(text: string, target?: Pick<ReplyTarget, 'quotedText'>): string {
  const said = text.trim()
  if (!target?.quotedText) return said
  const quote = target.quotedText
    .split('\n')
    .map((line) => `> ${line}`)
    .join('\n')
  return said ? `${quote}\n\n${said}` : quote
}
