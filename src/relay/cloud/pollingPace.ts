import { browserViewerMethods } from '#shared/hosts/methods.ts'
import type { CloudCommand } from './wire.ts'

export const coalescedReadMethods: ReadonlySet<string> = new Set([
  'sessions.get',
  'sessions.project.get',
  'config.get',
])
const streamingMethods: ReadonlySet<string> = new Set(['agent.run', 'agent.subscribe', 'terminal.attach'])
const slowest = 400
const quickest = 50

type Kind = 'streaming' | 'viewer' | 'read' | 'plain'

function kindOf({ method, params }: CloudCommand): Kind {
  if (streamingMethods.has(method)) return 'streaming'
  if ((browserViewerMethods as readonly string[]).includes(method)) return 'viewer'
  const beginsCall = method === 'call.lease' && params.action === 'begin'
  const briefs = method === 'call.briefing' && params.capabilityProbe !== true
  return coalescedReadMethods.has(method) || beginsCall || briefs ? 'read' : 'plain'
}

/**
 * How long to wait before the next look at a command's answers. Output that flows is followed closely, a
 * silent command less and less often. The answer is the next wait, given whether the last look brought news.
 */
export function pollingPace(command: CloudCommand): (advanced: boolean) => number {
  const kind = kindOf(command)
  let delay = quickest
  return (advanced) => {
    if (kind === 'plain') return slowest
    if (kind === 'streaming') {
      delay = advanced ? quickest : Math.min(slowest, 2 * delay)
      return delay
    }
    const wait = delay
    delay = kind === 'viewer' && advanced ? quickest : Math.min(kind === 'viewer' ? 200 : slowest, 2 * delay)
    return wait
  }
}
