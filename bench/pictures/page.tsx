/*
 * Shows three painted photos as bubbles of a chat and, while one of them is open, the viewer above
 * them. The photos are painted before the first render, so the chat appears with all its pictures
 * at hand. Apart from the chat, the window gets `look`, which judges filmed frames by the
 * brightness of two points.
 */
import '../../src/ui/theme/themes.css'
import '../../src/ui/theme/scales.css'
import '../../src/ui/theme/base.css'
import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import { ImgBubble } from '#media/cards/ImgBubble.tsx'
import { paint } from '#media/gallery/paint.ts'
import { ImageViewerPortal } from '#media/viewer/ImageViewer.tsx'

const size = { width: 4000, height: 3000 }
const photos = await Promise.all(
  [0, 1, 2].map(async (seed) => URL.createObjectURL(await paint(size.width, size.height, seed))),
)

/** Three photos of 12 megapixels in a chat, and the viewer that a tap opens. */
function Chat() {
  // Undefined means closed. The first photo has index 0, so the test below compares with
  // undefined.
  const [open, setOpen] = useState<number>()
  return (
    <main style={{ height: '100%', background: 'white' }}>
      {photos.map((url, index) => (
        <ImgBubble
          key={url}
          picture={{ key: url, known: () => url, load: async () => url }}
          name={`${index}.jpg`}
          dims={size}
          onOpen={() => setOpen(index)}
        />
      ))}
      {open !== undefined && (
        <ImageViewerPortal
          src={photos[open]!}
          mediaType="image/jpeg"
          page={{ index: open, count: photos.length }}
          srcAt={(index) => photos[index]}
          onPage={(step) => setOpen(open + step)}
          onClose={() => setOpen(undefined)}
        />
      )}
    </main>
  )
}

createRoot(document.getElementById('root')!).render(<Chat />)

export interface Scene {
  /** Whether the black viewer covers the white page, and whether a photo stands in its middle. */
  viewer: boolean
  /**
   * Also true for the bare white page, so it says something only together with `viewer`.
   */
  photo: boolean
}

const look = (frames: string[]): Promise<Scene[]> =>
  Promise.all(
    frames.map(async (data) => {
      const image = new Image()
      image.src = `data:image/jpeg;base64,${data}`
      await image.decode()
      const canvas = document.createElement('canvas')
      canvas.width = image.width
      canvas.height = image.height
      const pen = canvas.getContext('2d')!
      pen.drawImage(image, 0, 0)
      const isDark = (x: number, y: number) => {
        const [red = 0, green = 0, blue = 0] = pen.getImageData(image.width * x, image.height * y, 1, 1).data
        // The sum leaves some room, since JPEG doesn't keep black exactly.
        return red + green + blue < 60
      }
      // A 4:3 photo fitted to the width of a 390 by 844 screen and centred covers about 0.33 to
      // 0.67 of the height: 0.45 lies on it, 0.85 below it.
      return { viewer: isDark(0.5, 0.85), photo: !isDark(0.5, 0.45) }
    }),
  )
Object.assign(window, { look })
