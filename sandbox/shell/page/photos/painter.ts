/*
 * Runs in a worker and turns each order into an encoded picture. The order arrives as a message
 * with a port, the scene is drawn on an offscreen canvas with its seed written on it, and the blob
 * goes back through that port.
 */
import { paintScene } from './scenes.ts'

/** A picture to be painted, away from the app's own work. */
export interface Order {
  seed: number
  width: number
  height: number
  type: string
}

self.addEventListener('message', ({ data, ports }: MessageEvent<Order>) => {
  void paint(data).then((picture) => ports[0]!.postMessage(picture))
})

async function paint({ seed, width, height, type }: Order) {
  const canvas = new OffscreenCanvas(width, height)
  const pen = canvas.getContext('2d')!
  const scale = Math.max(width, height) / 100
  // The square scene is scaled to the longer side and centred, so it covers the canvas and loses
  // its edges on the shorter side. At 400 by 300 the scale is 4 and the scene moves up by 50
  // points.
  pen.translate((width - 100 * scale) / 2, (height - 100 * scale) / 2)
  pen.scale(scale, scale)
  paintScene(pen, seed)
  pen.fillStyle = '#ffffffb3'
  pen.font = '600 7px system-ui'
  // Finds the lower left corner of the visible part in scene units: at 400 by 300 the number
  // stands at 3, 83.5.
  pen.fillText(String(seed), 50 - width / scale / 2 + 3, 50 + height / scale / 2 - 4)
  return canvas.convertToBlob({ type, quality: 0.9 })
}
