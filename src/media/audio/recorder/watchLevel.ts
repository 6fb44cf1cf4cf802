/**
 * Measures the strongest swing of a stream's sound once per animation frame and reports it, until
 * the returned function cancels the pending frame and closes the audio context.
 */
const windowSize = 256
const silence = 128

/** Tells with each frame on screen how loud the stream is, 0 to 255; the answer ends it. */
export function watchLevel(stream: MediaStream, onLevel: (level: number) => void): () => void {
  const context = new AudioContext()
  const analyser = new AnalyserNode(context, { fftSize: windowSize })
  context.createMediaStreamSource(stream).connect(analyser)
  context.resume().catch(() => {})
  const samples = new Uint8Array(windowSize / 2)
  let frame = 0
  const measure = () => {
    analyser.getByteTimeDomainData(samples)
    let level = 0
    // Samples rest at 128, so 100 is 28 away and gives 56; a sample of 0 gives 256, which is why
    // the result is capped at 255.
    for (const sample of samples) level = Math.max(level, Math.abs(sample - silence) * 2)
    onLevel(Math.min(255, level))
    frame = requestAnimationFrame(measure)
  }
  frame = requestAnimationFrame(measure)
  return () => {
    cancelAnimationFrame(frame)
    context.close().catch(() => {})
  }
}
