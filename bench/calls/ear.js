// Hears what the page sends to the loudspeaker, and when.
const ears = []
const loud = 0.01
/** A pause between two syllables is shorter. */
const shortestGap = 0.01

const { connect } = AudioNode.prototype
AudioNode.prototype.connect = function (target, ...channels) {
  if (target instanceof AudioDestinationNode) {
    const ear = new AnalyserNode(target.context, { fftSize: 32_768 })
    connect.call(this, ear)
    ears.push(ear)
  }
  return connect.call(this, target, ...channels)
}

const rest = (ms) => new Promise((resolve) => setTimeout(resolve, ms))

function latest(ear) {
  const samples = new Float32Array(ear.fftSize)
  ear.getFloatTimeDomainData(samples)
  return samples
}

/** The moment at which the next sound is heard, in ms since 1970. */
window.nextSound = async () => {
  for (;;) {
    for (const ear of ears) {
      const now = performance.timeOrigin + performance.now()
      const samples = latest(ear)
      const first = samples.findIndex((sample) => Math.abs(sample) > loud)
      const { sampleRate, outputLatency } = ear.context
      if (first >= 0) return now + 1000 * ((first - samples.length) / sampleRate + outputLatency)
    }
    await rest(50)
  }
}

/** Listens for a while; how many ms of silence there were between the first sound and the last one. */
window.gapsWithin = async (ms) => {
  const runs = new Map(
    ears.map((ear) => [ear, { heardUntil: ear.context.currentTime, silent: 0, gaps: 0, speaks: false }]),
  )
  for (const end = performance.now() + ms; performance.now() < end; await rest(200)) {
    for (const [ear, run] of runs) {
      const { currentTime, sampleRate } = ear.context
      const fresh = Math.round((currentTime - run.heardUntil) * sampleRate)
      run.heardUntil = currentTime
      if (fresh > 0) for (const sample of latest(ear).slice(-fresh)) listen(run, Math.abs(sample), sampleRate)
    }
  }
  return Math.max(...[...runs.values()].map(({ gaps, speaks }) => (speaks ? gaps * 1000 : 0)))
}

function listen(run, loudness, sampleRate) {
  if (loudness < loud / 10) {
    run.silent++
    return
  }
  const seconds = run.silent / sampleRate
  if (run.speaks && seconds > shortestGap) run.gaps += seconds
  run.speaks = true
  run.silent = 0
}
