import { type Clock, sleep, systemClock } from '#platform/clock.ts'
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
  clock: Clock = systemClock,
) {
  const start = clock.now()
  const answers = nodes.map(async ({ ws }) => {
    const latency = await probe(ws)
    if (latency === undefined) throw new Error('no answer')
    // By then every faster one has answered, and a silent one keeps nobody waiting.
    await sleep(start + Math.min(latency, relayProbeTimeoutMs) - clock.now(), clock)
    return ws
  })
  return Promise.any(answers).catch(() => fallback)
}
