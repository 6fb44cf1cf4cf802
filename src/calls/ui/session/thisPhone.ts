import { systemClock } from '#platform/clock.ts'
import { randomId } from '#platform/randomId.ts'
import { stillWorkingClip } from '../../audio/cues/stillWorkingClip.ts'
import { setStillWorkingClip } from '../../audio/cues/waitingTone.ts'
import { hasNativeCallAudio } from '../../audio/native/nativeCallAudio.ts'
import { callSaveQueue } from '../../save/CallSaveQueue.ts'
import { createCallSpool } from '../../save/spools/callSpools.ts'
import { CallVideo } from '../camera/CallVideo.ts'
import { CallPhoneParts } from '../phone/CallPhoneParts.ts'
import { CallSound } from './CallSound.ts'
import type { CallParts } from './callParts.ts'

setStillWorkingClip(stillWorkingClip)

/** An iPhone's app is inactive while the system asks for the camera: only what is out of sight is hidden. */
function onHidden(listener: () => void) {
  const changed = () => document.hidden && listener()
  document.addEventListener('visibilitychange', changed)
  return () => document.removeEventListener('visibilitychange', changed)
}

/** What a call really talks, listens and looks with. */
export const thisPhone: CallParts = {
  clock: systemClock,
  newId: randomId,
  connect: (url) => new WebSocket(url),
  createSpool: createCallSpool,
  openSound: (options) => new CallSound(options),
  hasNativeSound: hasNativeCallAudio(),
  video: {
    probe: CallVideo.probe,
    open: (...call) => new CallVideo(...call),
  },
  openPhone: (options) => new CallPhoneParts(options),
  queue: callSaveQueue,
  onHidden,
}
