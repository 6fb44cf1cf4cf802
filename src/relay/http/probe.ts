import { type Clock, systemClock } from '#platform/clock.ts'
import { isRecord } from '#shared/records.ts'
import { wsToHttpUrl } from './addresses.ts'
import { type RelayNode, relayNodes } from './relayNodes.ts'
import { timedRequest } from './timedRequest.ts'

const relayProbeTimeoutMs = 2500

/** How long a region takes to answer, its own database included; undefined when it doesn't. */
export async function probeRelayLatency(
  ws: string,
  request: typeof fetch = (input, init) => fetch(input, init),
  clock: Clock = systemClock,
) {
  const start = clock.now()
  try {
    return await timedRequest(clock, relayProbeTimeoutMs, async (signal) => {
      const reply = await request(`${wsToHttpUrl(ws)}/health`, { cache: 'no-store', signal })
      const body = await reply.text().catch(() => '')
      return reply.ok ? clock.now() - start + databaseMs(body) : undefined
    })
  } catch {
    return undefined
  }
}

function databaseMs(body: string) {
  try {
    const health: unknown = JSON.parse(body)
    return isRecord(health) && typeof health.dbMs === 'number' && health.dbMs >= 0 ? health.dbMs : 0
  } catch {
    return 0
  }
}

/** The socket address of the region that answers first, or the fallback when none does. */
export async function pickFastestRelay(
  fallback: string,
  nodes: readonly RelayNode[] = relayNodes,
  probe: (ws: string) => Promise<number | undefined> = probeRelayLatency,
) {
  const measured = await Promise.all(nodes.map(async ({ ws }) => ({ ws, latency: await probe(ws) })))
  const answered = measured.flatMap(({ ws, latency }) => (latency === undefined ? [] : [{ ws, latency }]))
  return answered.sort((a, b) => a.latency - b.latency)[0]?.ws ?? fallback
}
