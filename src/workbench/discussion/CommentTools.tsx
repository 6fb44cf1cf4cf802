/*
 * Offers the actions on a comment's words, each with its own form of them. What is copied or
 * quoted is first rewritten for people unless a person wrote it, while reading aloud gets the text
 * as it stands. Quoting hands the comment and a snippet to the caller, who decides what to do with
 * the reply.
 */
import { replyForPeople } from '#markdown/replyForPeople.ts'
import { aiGeneratedFooter, appendAiGeneratedFooter } from '#shared/text/aiLabels.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { quoteSnippet } from '#shared/transcript/quotes.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { copyAndToast } from '#ui/layers/toast.ts'
import { Speak } from '#voice/speech/Speak.tsx'
import type { ResultComment } from '../records/comment.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import styles from './CommentTools.module.css'
import type { ReplyTarget } from './replyTarget.ts'

interface Props {
  comment: ResultComment
  /** Nothing while nobody can answer. */
  onQuote: ((target: ReplyTarget) => void) | undefined
}

/** Copies a comment, reads it aloud and quotes it. */
export function CommentTools({ comment, onQuote }: Props) {
  const tr = useWorkbenchTr()
  const { author, text } = comment
  // A comment may consist of files only; then there is nothing to copy, read or quote.
  if (isBlank(text)) return null
  // Colleagues and bots link to the folders of somebody's computer.
  const words = () => (author.kind === 'human' ? text : replyForPeople(text))
  // The notice goes only onto copies of what an AI wrote, since those leave the discussion; a
  // quote stays without it.
  const copied = () =>
    author.kind === 'ai' ? appendAiGeneratedFooter(words(), tr(aiGeneratedFooter)) : words()
  return (
    <div className={styles.tools}>
      <button
        type="button"
        aria-label={tr('复制评论')}
        title={tr('复制评论')}
        onClick={() => void copyAndToast(copied())}
      >
        <Icon name="copy" size={14} full />
      </button>
      <Speak text={text} />
      {onQuote && (
        <button
          type="button"
          aria-label={tr('引用评论')}
          title={tr('引用评论')}
          onClick={() => onQuote({ ...comment, quotedText: quoteSnippet(words()) })}
        >
          <Icon name="quote" size={14} full />
        </button>
      )}
    </div>
  )
}
