/*
 * Shows the turns of the current mode and keeps the newest text in view. Each change of the turns
 * or the phase scrolls to the end, unless the reader has scrolled away; a new turn or another mode
 * brings them back. Below its lines a turn shows its cost and a replay, whose state lives in the
 * interpreter so that one translation plays at a time.
 */
import { useLayoutEffect, useRef } from 'react'
import { fillPlaceholders, useLocale, useTr } from '#i18n/locale.ts'
import { keepFree } from '#ui/keptFree.ts'
import { Button } from '#ui/kit/Button.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Interpreter, Turn } from '../Interpreter.ts'
import { languageName } from '../languages.ts'
import styles from './Transcript.module.css'
import { TranslationReplay } from './TranslationReplay.tsx'

/**
 * How near to the end still counts as being at it.
 */
const followPx = 56

/**
 * A turn without lines still shows if it has a cost, even one of 0, or if its cost is unconfirmed.
 */
const isWorthShowing = ({ lines, credits, isUnconfirmed }: Turn) =>
  lines.length > 0 || credits !== undefined || isUnconfirmed === true

/** What was said in this mode, with its translation. It follows its end until somebody scrolls up. */
export function Transcript({ interpreter, label }: { interpreter: Interpreter; label: string }) {
  const tr = useTr()
  const { mode, turns, phase } = useStore(interpreter)
  const region = useRef<HTMLElement>(null)
  // A ref, for scrolling needs no new render.
  const isFollowing = useRef(true)
  const count = turns.length
  // Must stay above the next effect: they run in this order, so a new turn is scrolled to in the
  // same pass.
  useLayoutEffect(() => {
    isFollowing.current = true
  }, [mode, count])
  // Depends on the array itself and not on its length, so that text added to a turn is followed as
  // well. A `scrollTop` beyond the end is cut to the last possible place.
  useLayoutEffect(() => {
    const { current } = region
    if (current && isFollowing.current) current.scrollTop = current.scrollHeight
  }, [mode, turns, phase])
  const look = () => {
    const { scrollHeight, scrollTop, clientHeight } = region.current!
    // At a height of 1000 with 400 visible, a `scrollTop` of 560 leaves 40 and still follows; 500
    // leaves 100 and stops.
    isFollowing.current = scrollHeight - scrollTop - clientHeight < followPx
  }
  const shown = turns.filter((turn) => turn.mode === mode && isWorthShowing(turn))
  return (
    <section ref={region} className={styles.region} aria-label={label} onScroll={look}>
      {shown.length === 0 ? (
        <EmptyState
          scene="message"
          text={tr(mode === 'live' ? '开始后，自动识别中文和英语' : '按住对应语言说话，松开查看译文')}
        />
      ) : (
        <div className={styles.turns}>
          {shown.map((turn) => (
            <TurnView key={turn.id} turn={turn} interpreter={interpreter} />
          ))}
        </div>
      )}
    </section>
  )
}

function TurnView({ turn, interpreter }: { turn: Turn; interpreter: Interpreter }) {
  const locale = useLocale()
  const { id, mode, pair, side, lines } = turn
  // A live line may be in either language, so only talk shows a direction and marks its text with
  // `lang`.
  const isTalk = mode === 'talk'
  const way = [pair.source, pair.target].map((code) => languageName(code, locale)).join(' → ')
  const languageOf = (code: string) => (isTalk ? code : undefined)
  return (
    <div className={styles.turn} data-mode={mode} data-side={side} data-turn={id}>
      {lines.map(({ id, original, translation }) => (
        <div key={id} className={styles.line}>
          {isTalk && <span className={styles.way}>{way}</span>}
          {original && (
            <p className={styles.original} lang={languageOf(pair.source)}>
              {original}
            </p>
          )}
          {translation && (
            <p className={styles.translation} lang={languageOf(pair.target)}>
              {translation}
            </p>
          )}
        </div>
      ))}
      <TurnEnd turn={turn} interpreter={interpreter} />
    </div>
  )
}

/** What is left of a turn once it is over. */
function TurnEnd({ turn, interpreter }: { turn: Turn; interpreter: Interpreter }) {
  const tr = useTr()
  // `replayed` holds a single id, so asking for another turn's replay takes the player away from
  // this one.
  const { phase, replayed } = useStore(interpreter)
  const { id, audio, credits, isUnconfirmed } = turn
  // Compared with undefined, so that a cost of 0 is still shown.
  if (!audio && credits === undefined && !isUnconfirmed) return null
  return (
    <div ref={keepFree} className={styles.end}>
      {audio && replayed === id && (
        <TranslationReplay audio={audio} done={() => interpreter.replay(undefined)} />
      )}
      {audio && replayed !== id && (
        <Button
          kind="text"
          size="small"
          icon="play"
          disabled={phase !== 'idle'}
          onClick={() => interpreter.replay(id)}
        >
          {tr('重听译文')}
        </Button>
      )}
      {isUnconfirmed && <span role="status">{tr('本次录音已结束，费用尚未确认')}</span>}
      {credits !== undefined && (
        <span>{fillPlaceholders(tr('第{id}次费用 · {n} 积分'), { id, n: credits })}</span>
      )}
    </div>
  )
}
