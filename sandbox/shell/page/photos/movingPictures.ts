const side = 64
/** After so many points the reader of a GIF would expect longer codes. */
const mostCodes = 126

/** A GIF of a ball that jumps. Its points aren't compressed: each is a code of its own. */
export function gif(): Blob {
  const frame = (top: number) => {
    const codes: number[] = []
    for (let at = 0; at < side * side; at++) {
      if (at % mostCodes === 0) codes.push(128)
      const [x, y] = [(at % side) - side / 2, Math.floor(at / side) - top]
      codes.push(Math.hypot(x, y) < 12 ? 1 : 0)
    }
    codes.push(129)
    const bytes = packed(codes)
    const blocks = Array.from({ length: Math.ceil(bytes.length / 255) }, (_, at) => {
      const block = bytes.slice(at * 255, at * 255 + 255)
      return [block.length, ...block]
    })
    const control = [0x21, 0xf9, 4, 0, 30, 0, 0, 0]
    return [...control, 0x2c, 0, 0, 0, 0, side, 0, side, 0, 0, 7, ...blocks.flat(), 0]
  }
  const colors = [0x9c, 0xc4, 0xd8, 0xe8, 0x6f, 0x3f, ...Array<number>(126 * 3).fill(0)]
  const loop = [0x21, 0xff, 11, ...ascii('NETSCAPE2.0'), 3, 1, 0, 0, 0]
  const head = [...ascii('GIF89a'), side, 0, side, 0, 0xf6, 0, 0, ...colors, ...loop]
  return new Blob([new Uint8Array([...head, ...frame(20), ...frame(44), 0x3b])], { type: 'image/gif' })
}

const ascii = (text: string) => [...text].map((letter) => letter.charCodeAt(0))

/** Codes of 8 bits, which is one more than the 128 colours need. */
const packed = (codes: readonly number[]) => codes

/** Films a ball that crosses the picture, once: it takes as long as it lasts. */
export function film(): Promise<Blob> {
  filmed ??= record()
  return filmed
}

export const filmMs = 2000
export const filmSize = { w: 640, h: 360 }
let filmed: Promise<Blob> | undefined

async function record(): Promise<Blob> {
  const canvas = Object.assign(document.createElement('canvas'), { width: filmSize.w, height: filmSize.h })
  const pen = canvas.getContext('2d')!
  const type = ['video/mp4', 'video/webm'].find((known) => MediaRecorder.isTypeSupported(known))!
  const recorder = new MediaRecorder(canvas.captureStream(30), { mimeType: type })
  const pieces: Blob[] = []
  recorder.ondataavailable = ({ data }) => pieces.push(data)
  const ended = new Promise((resolve) => {
    recorder.onstop = resolve
  })
  recorder.start()
  const start = performance.now()
  for (let ms = 0; ms < filmMs; ms = performance.now() - start) {
    pen.fillStyle = '#3e6f87'
    pen.fillRect(0, 0, canvas.width, canvas.height)
    pen.fillStyle = '#fbe0ae'
    pen.beginPath()
    pen.arc((canvas.width * ms) / filmMs, canvas.height / 2, 50, 0, 7)
    pen.fill()
    await new Promise((resolve) => setTimeout(resolve, 30))
  }
  recorder.stop()
  await ended
  const whole = new Blob(pieces, { type })
  // A busy computer may have kept no picture of it.
  return whole.size > 0 ? whole : record()
}
