/**
 * Makes sample media on a canvas: paint gives a still landscape as a blob, film records an
 * animation as a WebM video. The same size and seed give the same landscape, as nothing in it is
 * random.
 */
const skies = ['#7d9dbd', '#e8a06f', '#31456b', '#9cc4d8', '#c98ba0']

/** A landscape of any size, with lines of numbers that show where one is in a long one. */
export async function paint(width: number, height: number, seed = 0, type = 'image/jpeg') {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const pen = canvas.getContext('2d')!
  const sky = pen.createLinearGradient(0, 0, 0, height)
  sky.addColorStop(0, skies[seed % skies.length]!)
  sky.addColorStop(1, '#f9e2bd')
  pen.fillStyle = sky
  pen.fillRect(0, 0, width, height)
  // Hills and text are measured by the shorter side, so they keep their proportions in a very long
  // picture.
  const unit = Math.min(width, height)
  // Drawn from back to front: each hill starts 12% of the height lower, is darker and covers part
  // of the one before.
  for (let hill = 0; hill < 4; hill++) {
    pen.fillStyle = `hsl(${150 + seed * 50} 22% ${52 - hill * 11}%)`
    pen.beginPath()
    pen.moveTo(0, height)
    for (let step = 0; step <= 24; step++) {
      const rise = Math.sin(step * 0.7 + hill * 2 + seed) + Math.sin(step * 1.9 + seed * 3) * 0.4
      pen.lineTo((width * step) / 24, height * (0.55 + hill * 0.12) - rise * unit * 0.06)
    }
    pen.lineTo(width, height)
    pen.fill()
  }
  pen.fillStyle = '#ffffffd9'
  pen.font = `600 ${Math.max(1, unit / 12)}px sans-serif`
  // At 1000 x 9000 the unit is 1000, so the numbers stand at 125, 625, 1125 and so on.
  for (let y = unit / 8; y < height; y += unit / 2)
    pen.fillText(`${seed + 1} · ${Math.round(y)}`, unit / 20, y)
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.9))
  // Lets go of the pixels at once, which matters at 50 megapixels; it has to wait until the blob
  // is made.
  canvas.width = 0
  return blob!
}

/** A ball that crosses the picture. */
export async function film(width: number, height: number, ms = 2000) {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const pen = canvas.getContext('2d')!
  const recorder = new MediaRecorder(canvas.captureStream(30))
  const pieces: Blob[] = []
  recorder.ondataavailable = ({ data }) => pieces.push(data)
  const ended = new Promise((resolve) => {
    recorder.onstop = resolve
  })
  // Asks for data every 100 ms. Without that, nothing would arrive before the stop, and the loop,
  // which waits for a piece that isn't empty, would never end.
  recorder.start(100)
  const start = performance.now()
  // A busy machine takes its time over the first frames.
  const isEmpty = () => pieces.every(({ size }) => size === 0)
  for (let at = 0; at < ms || isEmpty(); at = performance.now() - start) {
    pen.fillStyle = '#87a86d'
    pen.fillRect(0, 0, width, height)
    pen.fillStyle = '#fff3d2'
    pen.beginPath()
    // 7 is more than a full turn of about 6.28, so the circle closes. At 1000 of 2000 ms the ball
    // is in the middle.
    pen.arc((width * at) / ms, height / 2, height / 6, 0, 7)
    pen.fill()
    await new Promise(requestAnimationFrame)
  }
  recorder.stop()
  // The last piece is delivered before the stop event, so the blob is put together only after it.
  await ended
  return new Blob(pieces, { type: 'video/webm' })
}
