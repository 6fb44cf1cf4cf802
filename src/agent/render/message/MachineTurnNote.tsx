/*
 * Turns a machine's message into one of three things, tried in order: a summary becomes a line
 * about compacted context, a turn for which cardOf finds a card becomes that card, and the rest
 * become a divider line.
 */
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import type { MachineTurn } from '#shared/transcript/envelopes/machineTurn.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ReceiptState } from '../contexts.ts'
import { backgroundEndNotice } from './backgroundEndNotice.ts'
import { cardOf } from './cardOfTurn.ts'
import { MachineCard } from './MachineCard.tsx'
import { DividerLine } from './Notes.tsx'

interface Props extends Pick<SessionMessage, 'compaction'> {
  turn: MachineTurn
  text: string
  receipt?: ReceiptState
}

/** What a machine wrote in the place of the user: a card, or a line between the messages. */
export function MachineTurnNote({ turn, text, compaction, receipt }: Props) {
  const tr = useTr()
  if (turn.kind === 'summary') return <Compacted compaction={compaction} />
  const card = cardOf(turn)
  if (card) return <MachineCard card={card} receipt={receipt} />
  // Without a notice for this text, its first line after trimming is shown. The limit of 1 makes
  // split return a list with just that line.
  return <DividerLine>{backgroundEndNotice(text, tr) ?? text.trim().split('\n', 1)}</DividerLine>
}

/**
 * Rounds to the nearest thousand: 183,400 tokens read as 183k, and fewer than 500 as 0k.
 */
const thousands = (tokens: number) => Math.round(tokens / 1000)

function Compacted({ compaction }: Pick<SessionMessage, 'compaction'>) {
  const tr = useTr()
  return (
    <DividerLine>
      ♻️ {tr('已压缩较早的上下文')}
      {compaction &&
        fillPlaceholders(tr('（约 {a}k → {b}k tokens）'), {
          a: thousands(compaction.tokensBefore),
          b: thousands(compaction.tokensAfter),
        })}
    </DividerLine>
  )
}
