import { silenceCurrentAudio } from '../player/currentAudio.ts'

export interface OpenMicrophone {
  stream: MediaStream
  /** Lets go of the microphone; calling it again does nothing. */
  release(): void
}

let inUse = 0

/** Whether the app listens to somebody right now: then it starts to speak only when asked to. */
export const isMicrophoneInUse = () => inUse > 0

/** Tells that somebody is listened to, also where the shell opens the microphone; the answer ends it. */
export function takeMicrophone(): () => void {
  inUse++
  silenceCurrentAudio()
  let isTaken = true
  return () => {
    if (isTaken) inUse--
    isTaken = false
  }
}

/** Opens the microphone. What plays falls silent, so that it isn't recorded. */
export async function openMicrophone(audio: MediaTrackConstraints | true = true): Promise<OpenMicrophone> {
  const giveBack = takeMicrophone()
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ audio })
    return {
      stream,
      release() {
        giveBack()
        stopTracks(stream)
      },
    }
  } catch (error) {
    giveBack()
    throw error
  }
}

export function stopTracks(stream: MediaStream) {
  for (const track of stream.getTracks()) track.stop()
}
