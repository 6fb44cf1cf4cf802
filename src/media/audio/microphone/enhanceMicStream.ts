/*
 * Runs a microphone stream through a loudness worklet and gives back a new stream of the result.
 * Each resource registers its own cleanup as soon as it exists, so a failure halfway undoes just
 * what was set up and falls back to the given stream. Neither way stops the tracks of the given
 * stream: they stay with the caller.
 */
import { Releases } from '../Releases.ts'
import { startAudio } from '../startAudio.ts'
import { stopTracks } from './openMicrophone.ts'
import { watchAudioGraph } from './watchAudioGraph.ts'
import { enhancedMicModule, loadWorklet } from './worklets.ts'

export interface EnhancedMic {
  stream: MediaStream
  /** False when the stream is the one that was given. */
  enhanced: boolean
  settings: MediaTrackSettings
  stop(): void
}

/** Evens out how loud someone speaks. Where that fails, the microphone is taken as it is. */
export async function enhanceMicStream(stream: MediaStream): Promise<EnhancedMic> {
  const { sampleRate, channelCount, echoCancellation, noiseSuppression, autoGainControl } =
    stream.getAudioTracks()[0]?.getSettings?.() ?? {}
  // Read from the given track, so both outcomes report the settings of the real microphone and not
  // those of the processed stream.
  const settings = { sampleRate, channelCount, echoCancellation, noiseSuppression, autoGainControl }
  const releases = new Releases()
  try {
    const context = new AudioContext()
    releases.add(() => void context.close().catch(() => {}))
    await loadWorklet(context, enhancedMicModule)
    const source = context.createMediaStreamSource(stream)
    const enhancer = new AudioWorkletNode(context, 'enhanced-mic', {
      numberOfInputs: 1,
      numberOfOutputs: 1,
      outputChannelCount: [1],
      channelCount: 1,
      channelCountMode: 'explicit',
    })
    const destination = context.createMediaStreamDestination()
    source.connect(enhancer).connect(destination)
    releases.add(() => {
      for (const node of [source, enhancer, destination]) node.disconnect()
      stopTracks(destination.stream)
    })
    await startAudio(context)
    // No frames are counted here, so undefined switches the silence check off and only state
    // changes wake the graph.
    releases.add(watchAudioGraph(context, () => undefined, 'mic-audio'))
    console.info('[mic-audio]', { ...settings, contextSampleRate: context.sampleRate, enhanced: true })
    return { stream: destination.stream, enhanced: true, settings, stop: releases.run }
  } catch {
    releases.run()
    console.warn('[mic-audio]', { ...settings, enhanced: false })
    // Stopping does nothing here, since the stream is the caller's own.
    return { stream, enhanced: false, settings, stop: () => {} }
  }
}
