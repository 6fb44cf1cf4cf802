import type { SavedSpools } from './LiveRecordings.ts'

interface Sweep {
  /** Nothing while that isn't certain. */
  knownCalls(): ReadonlySet<string> | undefined
  isLive(callId: string): boolean
  onStuck(callId: string, error: unknown): void
}

/** Deletes the recordings on this phone that belong to no call that is still to be saved. */
export async function sweepOrphans(
  spools: Pick<SavedSpools, 'delete' | 'list'>,
  { isLive, knownCalls, onStuck }: Sweep,
) {
  try {
    for (const callId of await spools.list()) {
      const known = knownCalls()
      if (!known) return
      if (known.has(callId) || isLive(callId)) continue
      try {
        await spools.delete(callId)
        console.warn(`[call-save] orphan spool ${callId} deleted (no ledger entry)`)
      } catch (error) {
        console.warn(`[call-save] orphan spool ${callId} (no ledger entry) could not be deleted`, error)
        onStuck(callId, error)
      }
    }
  } catch (error) {
    console.warn('[call-save] orphan sweep failed', error)
  }
}
