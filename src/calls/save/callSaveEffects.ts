/*
 * Gives the save of one call its way to the outside: orders and bytes go to the call's computer,
 * while reading, finishing and deleting go to the recording under the same call id. The two
 * effects that send look up controller and computer afresh each time, so nothing from an earlier
 * sign-in is reused.
 */
import type { Computer } from '#relay/hosts/computerOf.ts'
import type { CallSaveEffects, CallSaveEntry } from './CallSaveEntry.ts'
import { CallSaveNotSentError } from './callSaveErrors.ts'
import { type CallSaveController, hostOfCall, noBytesError } from './hostOfCall.ts'
import type { LiveRecordings, SavedSpools } from './LiveRecordings.ts'
import { saveReason } from './saveReasons.ts'

const chunkTimeoutMs = 120_000

interface EffectParts extends Pick<CallSaveEffects, 'log' | 'notify' | 'now' | 'persist' | 'sleep'> {
  /** The controller while the call's account is signed in. */
  controller(): CallSaveController | undefined
  recordings: LiveRecordings
  spools: Pick<SavedSpools, 'readSegment'>
}

/** What one call needs to be saved. Its orders go to its own computer, and only while its account is signed in. */
export function callSaveEffects(entry: CallSaveEntry, parts: EffectParts): CallSaveEffects {
  const { controller, recordings, spools, ...simple } = parts
  const { callId } = entry
  const reach = async (): Promise<{ ctl: CallSaveController; host: Computer }> => {
    const ctl = controller()
    const host = ctl && (await hostOfCall(ctl, entry))
    // The lookup is awaited, so the account can change meanwhile; comparing the controller again
    // keeps an order from leaving under another sign-in. The not-sent error states that nothing
    // has gone out.
    if (!host || controller() !== ctl)
      throw new CallSaveNotSentError(saveReason('账号已切换，通话录音任务等待原账号'))
    return { ctl, host }
  }
  return {
    ...simple,
    async command(method, params, timeoutMs) {
      const { host } = await reach()
      return host.command(method, params, timeoutMs)
    },
    async writeChunk(header, bytes) {
      const { ctl, host } = await reach()
      if (!host.takesBytes) throw noBytesError(ctl, entry.host)
      return host.commandBinary('fs.writeChunk', header, bytes, chunkTimeoutMs)
    },
    readSegment: (index) => spools.readSegment(callId, index),
    finalizeSpool: () => recordings.finish(entry),
    deleteSpool: () => recordings.delete(callId),
  }
}
