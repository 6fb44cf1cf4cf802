/*
 * Applies the fusion events of a stream to a live run by changing its fusion block in place.
 * Handlers find the first such block through `fusionOfMessage`; a start, or a consult that finds
 * none, appends one through `begin`, while the other handlers do nothing when it is absent. Turns
 * are told apart by speaker and round together.
 */
import type {
  FusionRun,
  FusionTurn,
  LiveRun,
  StreamEventOf,
  StreamEventType,
} from '#shared/transcript/liveRun.ts'

type FusionEvent = Extract<StreamEventType, `fusion-${string}`>
type FusionFolds = { [Type in FusionEvent]: (run: LiveRun, event: StreamEventOf<Type>) => void }

/** The deliberation of a run, if there is one. */
export function fusionOfMessage(run: LiveRun): FusionRun | undefined {
  const block = run.blocks.find((candidate) => candidate.kind === 'fusion')
  return block?.kind === 'fusion' ? block.fusion : undefined
}

const findTurn = (fusion: FusionRun | undefined, { speaker, round }: Pick<FusionTurn, 'speaker' | 'round'>) =>
  fusion?.turns.find((turn) => turn.speaker === speaker && turn.round === round)

function begin(run: LiveRun, fusion: Pick<FusionRun, 'status' | 'models' | 'maxRounds'>) {
  // The caller gets the very object that sits in the block, so later writes to it show in the run.
  const begun: FusionRun = { ...fusion, round: 0, turns: [] }
  run.blocks.push({ kind: 'fusion', fusion: begun })
  return begun
}

/** How a deliberation of several models grows in the live run. */
export const fusionFolds: FusionFolds = {
  'fusion-start'(run, { models, maxRounds }) {
    begin(run, { status: 'running', models, maxRounds })
  },
  'fusion-delta'(run, { speaker, round, text }) {
    const fusion = fusionOfMessage(run)
    const turn = findTurn(fusion, { speaker, round })
    if (turn) turn.text += text
    else fusion?.turns.push({ speaker, round, text })
  },
  'fusion-turn'(run, event) {
    const turn = findTurn(fusionOfMessage(run), event)
    if (turn) turn.verdict = event.verdict
  },
  'fusion-round'(run, { round }) {
    const fusion = fusionOfMessage(run)
    if (fusion) fusion.round = round
  },
  'fusion-consult'(run, { round, question }) {
    // A consult can come to a run that holds no deliberation. The block begun for it is already at
    // `consensus`, so only `consultActive` makes it count as live.
    const fusion = fusionOfMessage(run) ?? begin(run, { status: 'consensus', models: [], maxRounds: 0 })
    fusion.consults = [...(fusion.consults ?? []), { round, question }]
    fusion.consultActive = round
  },
  'fusion-consult-end'(run) {
    const fusion = fusionOfMessage(run)
    if (fusion) fusion.consultActive = null
  },
  'fusion-end'(run, { status, consensus, dissent, rounds }) {
    const fusion = fusionOfMessage(run)
    if (fusion) Object.assign(fusion, { status, consensus, dissent, rounds })
  },
}
