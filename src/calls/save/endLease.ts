import type { CallSaveEffects, CallSaveEntry } from './CallSaveEntry.ts'
import { saveErrorText } from './callSaveErrors.ts'
import { worldOf } from './callSaveState.ts'

/** Lets the computer go. Where that fails, it gives the call up by itself after a while. */
export async function endLease(entry: CallSaveEntry, effects: CallSaveEffects, failure: string) {
  const { callId, sessionId } = entry
  try {
    await effects.command('call.lease', { action: 'end', sessionId, callId, ...worldOf(entry) }, 20_000)
  } catch (error) {
    effects.log(`[call-save] ${callId} ${failure}: ${saveErrorText(error)}`)
  }
}
