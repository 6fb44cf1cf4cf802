/** Lets an audio graph run. One that waits for a tap fails instead: nobody waits with it. */
export const startAudio = (context: AudioContext) =>
  new Promise<void>((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('The audio graph did not start')), 400)
    context
      .resume()
      .then(resolve, reject)
      .finally(() => clearTimeout(timer))
  })
