import type { Computer } from '#relay/hosts/computerOf.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { readTranscript } from './readTranscript.ts'
import { type MirrorScope, SessionMirror } from './SessionMirror.ts'
import type { TranscriptWindow } from './transcriptWindow.ts'

/** The end of a session as its computer has it; nothing when that can't be had. */
type FetchTail = (sessionId: string, tail: number, world: World) => Promise<TranscriptWindow | undefined>

/** With `takesDeltas` the computer is spared what nobody looks at, where it can leave that out. */
export const makeSessionTailFetcher =
  ({ command }: Pick<Computer, 'command'>, takesDeltas?: () => Promise<boolean>): FetchTail =>
  async (id, tail, world) => {
    try {
      const isLean = await takesDeltas?.()
      const params = {
        id,
        tail,
        ...(world === 'workspace' && { world }),
        ...(isLean && { lean: 1, sync: {} }),
      }
      return readTail(await command('sessions.get', params))
    } catch {
      return undefined
    }
  }

function readTail(reply: unknown): TranscriptWindow | undefined {
  const { sync: _, ...window } = readTranscript(reply) ?? { id: '' }
  return window.id && !window.unchanged ? window : undefined
}

interface Prefetch {
  fetchTail: FetchTail
  mirror?: Pick<SessionMirror, 'sessionRevision' | 'writeSession'>
}

/**
 * Brings the phone's copies of the first sessions up to date, one after the other, so that a tap on them has something
 * to show.
 */
export function prefetchSessionTails(
  scope: MirrorScope,
  sessions: readonly { id: string; revision?: number }[],
  { fetchTail, mirror = SessionMirror.forScope(scope) }: Prefetch,
  { limit = 8, tail = 40 } = {},
) {
  let isCancelled = false
  const counts = { fetched: 0, skipped: 0 }

  const bring = async (id: string, revision: number | undefined) => {
    const stored = await mirror.sessionRevision(id)
    if (stored !== undefined && (revision === undefined || stored >= revision)) {
      counts.skipped++
      return
    }
    const window = !isCancelled && (await fetchTail(id, Math.max(1, tail), scope.world))
    if (!window || isCancelled) return
    await mirror.writeSession(window)
    counts.fetched++
  }
  const bringAll = async () => {
    for (const { id, revision } of sessions.slice(0, Math.max(0, limit))) {
      if (isCancelled) break
      // One that fails leaves the others their chance.
      if (id) await bring(id, revision).catch(() => {})
    }
    return counts
  }
  return {
    cancel() {
      isCancelled = true
    },
    done: bringAll(),
  }
}
