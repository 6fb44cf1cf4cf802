/*
 * Draws a deliberation as a card whose head is a button that unfolds it. Labels, colours and the
 * test for being live come from `fusionTexts.ts`. Unfolded, `Deliberation` lays out the models,
 * then the turns in the order they arrived, then consults nobody has answered yet, then the
 * outcome. The record may change in place between renders, so everything shown is worked out anew
 * from it, and only the open state is kept here.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ReplyMarkdown } from '#markdown/AssistantMarkdown.tsx'
import type { FusionRun, FusionTurn } from '#shared/transcript/liveRun.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import tools from '../tools/tools.module.css'
import styles from './FusionCard.module.css'
import {
  fusionDotColors,
  fusionRoundLabel,
  fusionStatusText,
  isConsult,
  isFusionLive,
} from './fusionTexts.ts'

/**
 * Counted in code points, since the text is spread into an array before slicing; a surrogate pair
 * is therefore not cut in half.
 */
const tickerCharacters = 60

interface Props {
  fusion: FusionRun
}

/** Several models deliberate before the assistant acts: where they stand, and, unfolded, what each of them said. */
export function FusionCard({ fusion }: Props) {
  'use no memo' // A deliberation that goes on changes in place.
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(false)
  const { models, turns } = fusion
  // Also true for a consult held after consensus, so the head then shows the spinner and the
  // running style though `status` is `consensus`.
  const isLive = isFusionLive(fusion)
  const last = turns.at(-1)
  return (
    <section className={tools.card}>
      <button
        type="button"
        className={`${tools.head} ${styles.head}`}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={16} />
        <Icon name="overlap" size={16} full />
        Quorvane
        <span className={styles.status} data-status={isLive ? 'running' : fusion.status}>
          {isLive && <Spinner size={12} />}
          {fusionStatusText(fusion, tr)}
        </span>
        {!isLive && models.length > 0 && <span className={styles.count}>×{models.length}</span>}
      </button>
      {!isOpen && isLive && last && (
        <p className={styles.ticker}>
          {models[last.speaker]?.label ?? ''}:
          <span className={styles.words}>
            <bdi>{[...last.text].slice(-tickerCharacters).join('')}</bdi>
          </span>
        </p>
      )}
      {isOpen && <Deliberation fusion={fusion} />}
    </section>
  )
}

function Deliberation({ fusion }: Props) {
  'use no memo'
  const tr = useTr()
  const { models, turns, maxRounds, consults = [], consensus, dissent } = fusion
  // `findIndex` gives the first turn of the round, so with rounds 0, 4, 4 only indexes 0 and 1
  // pass and a question isn't repeated over every answer.
  const isFirstOfRound = ({ round }: FusionTurn, at: number) =>
    turns.findIndex((turn) => turn.round === round) === at
  const questionOf = (turn: FusionTurn, at: number) =>
    isConsult(turn.round, maxRounds) && isFirstOfRound(turn, at)
      ? consults.find(({ round }) => round === turn.round)?.question
      : undefined
  // Consults without a turn in their round are listed after the turns. Once the first answer
  // arrives, `questionOf` puts the question above that answer instead.
  const pending = consults.filter(({ round }) => !turns.some((turn) => turn.round === round))
  return (
    <div className={styles.body}>
      {models.length > 0 && (
        <ul className={styles.models}>
          {models.map(({ label, model, role }, speaker) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a model may take part twice
            <li key={speaker}>
              <Dot speaker={speaker} />
              {label || model}
              {role === 'advocate' && <Tag>{tr('质疑者')}</Tag>}
            </li>
          ))}
        </ul>
      )}
      {turns.map((turn, at) => {
        // `speaker` indexes `models`, which is empty for a consult begun on its own; the name then
        // falls back to a number counted from one, so speaker 5 reads `#6`.
        const { speaker, round, text, verdict } = turn
        const question = questionOf(turn, at)
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: turns only come in at the end
          <div key={at} className={styles.turn}>
            {question !== undefined && <FusionConsultTag question={question} />}
            <Turn
              speaker={speaker}
              name={models[speaker]?.label || models[speaker]?.model || `#${speaker + 1}`}
              round={fusionRoundLabel(round, maxRounds, tr)}
              text={text}
              verdict={verdict}
              growing={at === turns.length - 1 && isFusionLive(fusion)}
            />
          </div>
        )
      })}
      {pending.map(({ round, question }) => (
        <FusionConsultTag key={round} question={question} />
      ))}
      {consensus && <Outcome title={`✓ ${tr('最终共识')}`} text={consensus} />}
      {consensus && dissent && <Outcome title={tr('未决分歧')} text={dissent} />}
    </div>
  )
}

interface TurnProps {
  speaker: number
  name: string
  round: string
  text: string
  verdict?: string
  /**
   * Set for the last turn while the deliberation is live; earlier turns are drawn as finished.
   */
  growing: boolean
}

/**
 * A verdict other than `agree` reads as still to be revised. In that case `data-agrees` becomes
 * undefined, which leaves the attribute out, whereas React would write `false` as its value.
 */
function Turn({ speaker, name, round, text, verdict, growing }: TurnProps) {
  const tr = useTr()
  return (
    <>
      <p className={styles.speaker}>
        <Dot speaker={speaker} />
        <b>{name}</b>
        {round}
        {verdict && (
          <span className={styles.verdict} data-agrees={verdict === 'agree' || undefined}>
            {verdict === 'agree' ? tr('同意') : tr('待修正')}
          </span>
        )}
      </p>
      <div className={styles.text}>
        <ReplyMarkdown text={text} growing={growing} />
      </div>
    </>
  )
}

/**
 * The modulo keeps the index inside the palette: with three colours, speaker 3 shares the colour
 * of speaker 0.
 */
const Dot = ({ speaker }: { speaker: number }) => (
  <i className={styles.dot} style={{ background: fusionDotColors[speaker % fusionDotColors.length] }} />
)

/** A question on which the models are heard once more. */
function FusionConsultTag({ question }: { question: string }) {
  const tr = useTr()
  return (
    <p className={styles.consult}>
      <Tag tone="ai">{tr('会诊')}</Tag>
      {question}
    </p>
  )
}

const Outcome = ({ title, text }: { title: string; text: string }) => (
  <div className={styles.outcome}>
    <h3>{title}</h3>
    <div className={styles.text}>
      <ReplyMarkdown text={text} growing={false} />
    </div>
  </div>
)
