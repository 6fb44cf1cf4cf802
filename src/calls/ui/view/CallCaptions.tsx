import { useTr } from '#i18n/locale.ts'
import type { CallTranscript } from '../../engine/callTranscript.ts'
import styles from './CallCaptions.module.css'
import { keepAtEnd } from './keepAtEnd.ts'

interface Props {
  captions: CallTranscript
  /** What the other side is called. */
  peer: string
}

/** What both have said; the end stays in sight until somebody scrolls up. Everybody hears it, so it isn't announced. */
export function CallCaptions({ captions: { turns, pending }, peer }: Props) {
  const tr = useTr()
  const names = { user: tr('你'), peer }
  return (
    <div ref={keepAtEnd} role="log" aria-live="off" className={styles.captions}>
      <div className={styles.lines}>
        {turns.map(({ who, text }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a turn keeps its place, also when its words are corrected.
          <Line key={at} who={who} names={names} text={text} />
        ))}
        {pending && <Line who="user" names={names} text={pending} isPending />}
      </div>
    </div>
  )
}

interface LineProps {
  who: 'user' | 'peer'
  names: Record<'user' | 'peer', string>
  text: string
  isPending?: boolean
}

const Line = ({ who, names, text, isPending }: LineProps) => (
  <p className={styles.line} data-pending={isPending || undefined}>
    {/* The other name, unseen, makes both columns equally wide. */}
    <b className={styles.name} data-other={names[who === 'user' ? 'peer' : 'user']}>
      {names[who]}
    </b>
    <span className={styles.words}>{text}</span>
  </p>
)
