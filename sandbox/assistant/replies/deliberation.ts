/*
 * Acts out a discussion between the models of a session and does nothing if the session has none.
 * Every model speaks in an opening round and again in round 1, where it agrees; then the consensus
 * is spoken. Each speech is streamed piece by piece and also collected, so that the whole
 * discussion can be stored with the session at the end.
 */
import type { FusionTurn } from '../events.ts'
import { tokensOf } from '../tokens.ts'
import type { Turn } from '../turn.ts'

const tokenMs = 14

/** Lets the chosen models agree on an answer before the assistant gives its own. */
export async function deliberate(turn: Turn) {
  const { session, assistant } = turn
  if (!session.fusion) return
  const { maxRounds } = session.fusion
  // A model without a label goes by its own name. Only the third gets a role, so two models
  // discuss without an advocate.
  const models = session.fusion.models.map(({ model, label = model }, i) => ({
    model,
    label,
    ...(i === 2 && { role: 'advocate' }),
  }))
  const createdAt = assistant.computer.clock.now()
  const turns: FusionTurn[] = []
  // Waits 14 ms before each piece, so 100 pieces take about 1.4 seconds. The closing 'fusion-turn'
  // is sent only with a verdict, which the opening round and the consensus lack.
  const speak = async (speaker: number, round: number, text: string, verdict?: string) => {
    for (const token of tokensOf(text)) {
      await turn.wait(tokenMs)
      turn.emit({ type: 'fusion-delta', speaker, round, text: token })
    }
    if (verdict) turn.emit({ type: 'fusion-turn', speaker, round, verdict })
    turns.push({ speaker, round, text, ...(verdict && { verdict }) })
  }

  turn.emit({ type: 'fusion-start', models, maxRounds })
  for (const [i] of models.entries())
    await speak(
      i,
      0,
      i === 0
        ? turn.text('先给结论，再列依据。', 'The conclusion first, then the reasons.')
        : turn.text('先确认用户要的是哪一种结果。', 'First make sure which result is wanted.'),
    )
  turn.emit({ type: 'fusion-round', round: 1 })
  for (const [i] of models.entries())
    await speak(
      i,
      1,
      turn.text('两种可以合起来：先答，再问一句。', 'Both fit together: answer, then ask one thing.'),
      'agree',
    )
  const consensus = turn.text(
    '先直接回答，最后确认一个关键前提。',
    'Answer directly and confirm one premise at the end.',
  )
  // The first model speaks the consensus, under a number beyond the regular rounds: with maxRounds
  // 3 it is round 4.
  await speak(0, maxRounds + 1, consensus)
  const end = { status: 'consensus', consensus, rounds: 1 }
  turn.emit({ type: 'fusion-end', ...end })
  session.deliberations.push({
    revision: session.touch(),
    stored: { createdAt, models, maxRounds, turns, consults: [], ...end },
  })
}
