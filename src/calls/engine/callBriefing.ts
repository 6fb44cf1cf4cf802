import type { Clock } from '#platform/clock.ts'
import { type CallBriefing, parseCallBriefing } from '#shared/calls/briefing.ts'
import { definedFields } from '#shared/definedFields.ts'
import { hostSupportsCallBriefing, supportsCallBriefing } from '#shared/hosts/versions.ts'
import { callErrorText } from './callErrorText.ts'

/** Whom one talks to: a colleague, the assistant of a coding session, or that of the computer. */
export type CallRole = 'colleague' | 'code' | 'assistant'

/** What the computer had to say before a call. */
export type BriefingOutcome =
  | { kind: 'host'; briefing: CallBriefing }
  | { kind: 'old-host'; version?: string; cloud?: true; capability?: 'timeout' | 'unread' | 'absent' }
  | { kind: 'failed'; reason: 'timeout' | 'invalid' | 'error' | 'mismatch' }

export interface BriefingRequest {
  /** The session lives on a computer in the cloud. */
  cloud: boolean
  /** The call goes through the cloud's own side of the controller. */
  cloudCalls: boolean
  version?: string
  /** It is known to answer, whatever its version says. */
  capable: boolean
  /** Asks the computer what it can do. */
  capabilities?: () => Promise<unknown>
  fetch: () => Promise<unknown>
  timeoutMs: number
  clock: Clock
  log: (line: string) => void
}

export const briefingTimeoutMs = (role: CallRole): number => (role === 'assistant' ? 4500 : 3000)

type Capability = Extract<BriefingOutcome, { kind: 'old-host' }>['capability']

const late = Symbol('late')

/** Asks the computer what the speech model should know. Never fails: without it the call takes place as well. */
export async function fetchCallBriefing(request: BriefingRequest): Promise<BriefingOutcome> {
  const { cloud, cloudCalls, capable, capabilities, clock } = request
  const version = request.version?.trim() ?? ''
  const log = (line: string) => request.log(`[call-briefing] ${line}`)
  const oldHost = (capability?: Capability): BriefingOutcome => {
    log(`old-host v=${version || 'unknown'}${cloud ? ' cloud' : ''}${capability ? ` cap=${capability}` : ''}`)
    return definedFields({
      kind: 'old-host',
      version: version || undefined,
      cloud: cloud || undefined,
      capability,
    })
  }
  if (cloud && !cloudCalls) return oldHost()
  const isKnown = cloud || capable || hostSupportsCallBriefing(version)
  if (!isKnown && !capabilities) return oldHost()

  let disarm = () => {}
  const deadline = new Promise<typeof late>((resolve) => {
    disarm = clock.after(request.timeoutMs, () => resolve(late))
  })
  try {
    const missing = isKnown ? undefined : await missingCapability(capabilities!, deadline)
    if (missing) return oldHost(missing)
    const reply = await Promise.race([request.fetch(), deadline])
    if (reply === late) {
      log(`failed reason=timeout ms=${request.timeoutMs}`)
      return { kind: 'failed', reason: 'timeout' }
    }
    const briefing = parseCallBriefing(reply)
    if (!briefing) {
      log('failed reason=invalid')
      return { kind: 'failed', reason: 'invalid' }
    }
    log(`host v=${version || 'unknown'}${isKnown ? '' : ' cap=1'}${factsOf(briefing)}`)
    return { kind: 'host', briefing }
  } catch (error) {
    log(`failed reason=error cause=${JSON.stringify(callErrorText(error))}`)
    return { kind: 'failed', reason: 'error' }
  } finally {
    disarm()
  }
}

async function missingCapability(
  ask: () => Promise<unknown>,
  deadline: Promise<typeof late>,
): Promise<Capability> {
  try {
    const reply = await Promise.race([ask(), deadline])
    if (reply === late) return 'timeout'
    return supportsCallBriefing(reply) ? undefined : 'absent'
  } catch {
    return 'unread'
  }
}

function factsOf({ basis, facts, history }: CallBriefing): string {
  const kind = basis
    ? ` basis=recall recalled=${facts.recalled}`
    : facts.identity === 'missing'
      ? ' identity=missing'
      : ''
  const { own, omitted, unreadable } = facts
  return `${kind} own=${own} omitted=${omitted} unreadable=${unreadable} pairs=${history.length / 2}`
}
