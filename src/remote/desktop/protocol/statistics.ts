/*
 * Turns the raw statistics of a peer connection into a route and a picture rate. The route is
 * worked out afresh from each set of statistics, while the rate may need the sample before it, so
 * one meter has to be fed successive sets of the same connection. Both first flatten the report
 * into a list that can be searched.
 */
import { isNumberBetween, isRecord } from '#shared/records.ts'

/** How the picture travels: over a relay, or straight from the computer. */
export type RemoteRoute = 'relay' | 'direct' | 'unknown'

type Report = Record<string, unknown>

function reportsOf(stats: RTCStatsReport): Report[] {
  const reports: Report[] = []
  stats.forEach((report) => {
    if (isRecord(report)) reports.push(report)
  })
  return reports
}

export function selectedRoute(stats: RTCStatsReport): RemoteRoute {
  const reports = reportsOf(stats)
  const named = (id: unknown) => (id ? reports.find((report) => report.id === id) : undefined)
  const transport = reports.find((report) => report.type === 'transport' && report.selectedCandidatePairId)
  // Prefers the pair that the transport names; without one, the last succeeded pair that is
  // nominated or selected counts.
  const pair =
    named(transport?.selectedCandidatePairId) ??
    reports.findLast(
      ({ type, state, nominated, selected }) =>
        type === 'candidate-pair' && state === 'succeeded' && (nominated === true || selected === true),
    )
  // One relayed end is enough for 'relay', but 'direct' needs both ends to be found.
  const ends = [named(pair?.localCandidateId), named(pair?.remoteCandidateId)]
  if (ends.some((end) => end?.candidateType === 'relay')) return 'relay'
  return ends.every(Boolean) ? 'direct' : 'unknown'
}

const mostFrames = 240
const longestStepMs = 10_000

const inTenths = (rate: number) => Math.round(rate * 10) / 10

/** Counts the pictures a second that really arrive. */
export class ReceivedFrameRateMeter {
  #last: { id: unknown; at: number; frames: number } | undefined

  reset() {
    this.#last = undefined
  }

  sample(stats: RTCStatsReport): number | undefined {
    const video = reportsOf(stats)
      .filter(({ type, kind, isRemote }) => type === 'inbound-rtp' && kind === 'video' && isRemote !== true)
      .reduce<Report | undefined>(
        (latest, next) => (latest && !isLater(next, latest) ? latest : next),
        undefined,
      )
    const last = this.#last
    // Clears the old count before any return, so a sample without usable video leaves no stale
    // base for the next.
    this.reset()
    const { id, timestamp: at, framesDecoded: frames, framesPerSecond: stated } = video ?? {}
    if (!isNumberBetween(at, -Infinity, Infinity)) return
    if (isNumberBetween(frames, 0, Infinity)) this.#last = { id, at, frames }
    if (isNumberBetween(stated, 0, mostFrames)) return inTenths(stated)
    const now = this.#last
    if (!now || !last || last.id !== id || now.frames < last.frames) return
    const step = now.at - last.at
    // 60 more pictures in 2000 ms give 60 * 1000 / 2000 = 30. A step of 0 divides by zero here,
    // which the check of the step below turns into undefined.
    const rate = ((now.frames - last.frames) * 1000) / step
    return step > 0 && step <= longestStepMs && rate <= mostFrames ? inTenths(rate) : undefined
  }
}

const isLater = (report: Report, other: Report) => Number(report.timestamp) > Number(other.timestamp)
