import { useLayoutEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { type CallLine, callResultTexts, formatText, callCardTexts as texts } from '../dialTexts.ts'
import styles from './CallTranscript.module.css'

interface Props {
  lines: readonly CallLine[]
  /** Nothing more is passed on in this call. */
  final: boolean
}

/** What was said in a call, the speakers in a column of their own. */
export function CallTranscriptLines({ lines, final }: Props) {
  const tr = useTr()
  return (
    <ul className={styles.lines} aria-label={tr(texts.transcript)}>
      {lines.map((line, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: what was said stays as it is
        <li key={index} data-added={isAdded(line) || undefined}>
          <b>{tr(line.speaker)}</b>
          <Words line={line} final={final} />
        </li>
      ))}
    </ul>
  )
}

const isAdded = ({ speaker }: CallLine) => speaker === texts.owner || speaker === texts.ownerByAssistant

function Words({ line, final }: { line: CallLine; final: boolean }) {
  const tr = useTr()
  const { text, question, interrupted, omittedChars, delivered } = line
  return (
    <span>
      {question && (
        <q className={styles.question}>
          {tr(texts.askedBack)}
          {question}
        </q>
      )}
      {text}
      {omittedChars !== undefined && (
        <i className={styles.mark}>{formatText(tr, '还有 {n} 字没放进来', { n: omittedChars })}</i>
      )}
      {interrupted && <i className={styles.mark}>{tr(texts.interrupted)}</i>}
      {delivered !== undefined && <Fate isTold={delivered} isOver={final} />}
    </span>
  )
}

/** Whether the phone AI has worked in what somebody added. */
function Fate({ isTold, isOver }: { isTold: boolean; isOver: boolean }) {
  const tr = useTr()
  if (isTold) {
    return (
      <i className={styles.mark} data-tone="ok">
        <Icon name="check" size={14} />
        {tr(texts.ownerDelivered)}
      </i>
    )
  }
  return (
    <i className={styles.mark} data-tone={isOver ? 'warn' : undefined}>
      {tr(isOver ? texts.ownerUndelivered : texts.ownerPending)}
    </i>
  )
}

const nearEndPx = 24

/** The conversation while it happens. It keeps its end in sight unless somebody reads further up. */
export function CallTranscriptWindow({ lines, final }: Props) {
  const tr = useTr()
  const box = useRef<HTMLDivElement>(null)
  const isAtEnd = useRef(true)
  const { text, delivered } = lines.at(-1) ?? {}
  useLayoutEffect(() => {
    if (isAtEnd.current && box.current) box.current.scrollTop = box.current.scrollHeight
  }, [lines.length, text, delivered])
  const noteScroll = () => {
    const { scrollHeight, scrollTop, clientHeight } = box.current!
    isAtEnd.current = scrollHeight - scrollTop - clientHeight < nearEndPx
  }
  return (
    <div
      ref={box}
      className={styles.window}
      role="log"
      aria-live="polite"
      aria-label={tr(texts.liveTranscript)}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: keys scroll it
      tabIndex={0}
      onScroll={noteScroll}
    >
      {lines.length > 0 ? (
        <CallTranscriptLines lines={lines} final={final} />
      ) : (
        <p className={styles.nothing}>{tr(final ? callResultTexts.noSpeech : texts.waitingSpeech)}</p>
      )}
    </div>
  )
}
