import { hasNativeCallAudio, nativeCallAudio } from '#calls/audio/native/nativeCallAudio.ts'
import { tr } from '#i18n/locale.ts'
import { startCallMic } from '#media/audio/microphone/callMic.ts'
import { microphoneError } from '#media/audio/microphone/microphoneError.ts'
import { InterpretationError } from '#voice/interpret/service/failures.ts'
import type { MicrophoneStarter } from '#voice/interpret/service/InterpretationSession.ts'

/** The microphone as calls have it, so that it doesn't hear the translation from the loudspeaker. */
export const startInterpreterMic: MicrophoneStarter = async (onFrame, onError) => {
  const lost = () => onError(new InterpretationError(tr('麦克风已断开，请重试。')))
  try {
    return await (hasNativeCallAudio() ? startNatively(onFrame, lost) : startInPage(onFrame, lost))
  } catch (error) {
    const { cause, message } = microphoneError(error)
    throw new InterpretationError(cause ? message : tr('无法访问麦克风'), { cause: error })
  }
}

async function startInPage(onFrame: (frame: string) => void, lost: () => void) {
  const microphone = await startCallMic(onFrame, { watchGraph: true })
  // A microphone that is stopped doesn't tell of its end; one that is unplugged does.
  for (const track of microphone.stream.getAudioTracks()) track.addEventListener('ended', lost)
  return microphone
}

async function startNatively(onFrame: (frame: string) => void, lost: () => void) {
  const audio = nativeCallAudio()
  try {
    const microphone = await audio.startCapture({ onFrame, onError: lost })
    await audio.activate()
    return {
      stop() {
        microphone.stop()
        audio.close()
      },
    }
  } catch (error) {
    audio.close()
    throw error
  }
}
