import corridor from '../../../computer/corridor.mp4?inline'
import { fromBase64 } from '../bytes.ts'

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

export const filmMs = 3967
export const filmSize = { w: 320, h: 180 }
let filmed: Promise<Blob> | undefined

/** A few seconds of a corridor. The first time the phone is slow to hand them out. */
export function film(): Promise<Blob> {
  filmed ??= new Promise((resolve) => {
    const bytes = fromBase64(corridor.slice(corridor.indexOf(',') + 1))
    setTimeout(resolve, 2000, new Blob([bytes], { type: 'video/mp4' }))
  })
  return filmed
}
