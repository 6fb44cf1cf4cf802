import { useEffect, useEffectEvent, useRef } from 'react'
import { announce } from '#ui/announce.ts'
import { cleanTextForSpeech } from '#voice/speech/speakableText.ts'
import { nameOf } from '../people/mentionIdentity.ts'
import { peopleOf } from '../people/People.ts'
import type { ResultComment } from '../records/comment.ts'
import type { Workbench } from '../Workbench.ts'

/** The rest is there to be read. */
const mostTold = 3
const longest = 1000

const latestOf = (comments: readonly ResultComment[], before = 0) =>
  comments.reduce((latest, { createdAt }) => Math.max(latest, createdAt), before)

/**
 * Reads out what AI colleagues have written in a discussion since the last look, such as a question. What stands there
 * with its first answer isn't news, nor are older pages of it.
 */
export function useColleagueNews(workbench: Workbench, comments: readonly ResultComment[], isRead: boolean) {
  const seen = useRef<number>(undefined)
  const look = useEffectEvent(() => {
    const written = comments.filter(({ author }) => author.kind === 'ai')
    const before = seen.current
    seen.current = before === undefined ? latestOf(comments) : latestOf(written, before)
    if (before === undefined) return
    const news = written.filter(({ createdAt }) => createdAt > before)
    const { members } = peopleOf(workbench).snapshot()
    for (const { attachments, author, text } of news.slice(0, mostTold).reverse()) {
      const words = cleanTextForSpeech(text.slice(0, longest))
      const files = attachments.map(({ name }) => name)
      announce([nameOf(members, author), words, ...files].filter(Boolean).join('\n'))
    }
  })
  useEffect(() => {
    if (isRead) look()
  }, [comments, isRead])
}
