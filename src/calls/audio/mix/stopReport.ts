import type { RecordingResult, RecordingStop } from '../recording.ts'
import type { LostPiece, Pause } from './LostTime.ts'

/** Less than this in all isn't missed. */
const gapReportMinMs = 1000
/** The graph stops within a moment of the hang-up; what is shorter isn't missed either. */
const shortestTailMs = 100
const bytesPerSecond = 48_000

/** How things stood when the call was hung up. */
export interface HangUp {
  /** How much had been recorded. */
  atBytes: number
  /** How far the audio clock had fallen behind since the last piece. */
  stepMs: number
  contextState: string
  isRunning: boolean
  sinceLastPieceMs: number | undefined
  /** The last piece wasn't handed over in time. */
  isTailLost: boolean
}

interface Lost {
  pauses: readonly Pause[]
  drifts: readonly LostPiece[]
}

type Gaps = NonNullable<RecordingStop['gaps']>

const totalOf = (pieces: readonly LostPiece[]) => pieces.reduce((total, { ms }) => total + ms, 0)

/** Where something is missing first, if only at the recording's end. */
const earliestGapOffset = (pieces: readonly LostPiece[], pcmBytes: number) =>
  Math.min(pcmBytes, ...pieces.map(({ atBytes }) => atBytes))

/** What the notes say that lie inside the recording, and what the log should tell. */
export function stopReport(
  { pcmBytes, seconds, stopped }: RecordingResult,
  hangUp: HangUp,
  lost: Lost,
): { stopped?: RecordingStop; warning?: string } {
  const isInside = ({ atBytes }: LostPiece) => (stopped ? atBytes < stopped.atBytes : atBytes <= pcmBytes)
  const pauses = lost.pauses.filter(isInside)
  const drifts = lost.drifts.filter(isInside)
  const summaryOf = (pieces: readonly LostPiece[]) => ({
    count: pieces.length,
    totalMs: Math.round(totalOf(pieces)),
    atSeconds: earliestGapOffset(pieces, pcmBytes) / bytesPerSecond,
  })
  const gapsOf = (pieces: readonly Pause[]): Gaps | undefined =>
    totalOf(pieces) > gapReportMinMs
      ? { ...summaryOf(pieces), estimated: pieces.some(({ wall }) => wall) }
      : undefined

  const gaps = gapsOf(pauses)
  const drift = drifts.length > 0 ? summaryOf(drifts) : undefined
  const told = `${pauses.length} totalling ${Math.round(totalOf(pauses))} ms`

  if (stopped) {
    const why = stopped.kind ? `${stopped.reason}/${stopped.kind}` : stopped.reason
    const note = gaps ? '' : ' (below the record threshold)'
    return {
      stopped: { ...stopped, ...(gaps && { gaps }), ...(drift && { drift }) },
      ...(pauses.length > 0 && {
        warning: `recording stopped (${why}) at ${stopped.atBytes} B; mid-call gaps before it: ${told}${note}`,
      }),
    }
  }
  if (pcmBytes === 0) return {}

  const at = (atBytes: number) => ({ atBytes, atSeconds: atBytes / bytesPerSecond })
  const report = (): RecordingStop | undefined => {
    const ending = endOf(
      hangUp,
      pauses.filter(({ atBytes }) => atBytes >= hangUp.atBytes),
    )
    if (ending) {
      const before = gapsOf(pauses.filter(({ atBytes }) => atBytes < hangUp.atBytes))
      return {
        atBytes: pcmBytes,
        atSeconds: seconds,
        ...ending,
        ...(before && { gaps: before }),
        ...(drift && { drift }),
      }
    }
    if (gaps) {
      return {
        ...at(earliestGapOffset(pauses, pcmBytes)),
        reason: 'gap',
        value: gaps.totalMs,
        ...(gaps.count > 1 && { gaps }),
        ...(gaps.estimated && { estimated: true }),
        ...(drift && { drift }),
      }
    }
    if (!drift) return undefined
    return {
      ...at(earliestGapOffset(drifts, pcmBytes)),
      reason: 'drift',
      value: drift.totalMs,
      ...(drift.count > 1 && { drift }),
    }
  }
  const found = report()
  if (!found) return {}
  const where = `context ${hangUp.contextState}, step at hang-up ${Math.round(hangUp.stepMs)} ms`
  return {
    stopped: found,
    warning: `recording stop/gaps (${where}, mid-call gaps ${told}); recorded as ${found.reason}`,
  }
}

type Ending = Pick<RecordingStop, 'reason' | 'value' | 'contextRunning' | 'estimated'>

/** What is missing at the recording's end. */
function endOf(hangUp: HangUp, latePauses: readonly Pause[]): Ending | undefined {
  const tail = tailOf(hangUp)
  if (tail?.reason === 'suspended' || totalOf(latePauses) <= gapReportMinMs) return tail
  return { reason: 'suspended', ...(latePauses.every(({ wall }) => wall) && { estimated: true }) }
}

function tailOf({ stepMs, isRunning, sinceLastPieceMs, isTailLost }: HangUp): Ending | undefined {
  if (isRunning) {
    if (!isTailLost) return undefined
    const value = sinceLastPieceMs === undefined ? {} : { value: Math.round(sinceLastPieceMs) }
    return { reason: 'tail', contextRunning: true, ...value }
  }
  const tailMs = isTailLost ? Math.max(stepMs, sinceLastPieceMs ?? 0) : stepMs
  if (!isTailLost && tailMs < shortestTailMs) return undefined
  return tailMs < 1000 ? { reason: 'tail', value: Math.round(tailMs) } : { reason: 'suspended' }
}
