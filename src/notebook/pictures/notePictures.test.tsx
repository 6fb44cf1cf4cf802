/*
 * Runs the way of a picture from encoding through upload to display, with real canvases and a
 * relay that is a mere function. Finished addresses are remembered per request function and bytes
 * are kept in keptPictures, so each test decides by its choice of function which of the two
 * answers. Passing a new function skips the remembered address, and clearing the shelf leaves only
 * the relay.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { encodeImage } from '#media/capture/encodeImage.ts'
import type { NotebookRequest } from '../store/notebookRequest.ts'
import { dropLockedPictures, keptPictures } from './keptPictures.ts'
import { loadNoteAttachment, uploadNoteImage } from './notePictures.ts'

// The shelf is shared by the tests, and one of them compares its whole set of paths, so leftovers
// would break it.
afterEach(() => keptPictures.clear())

/**
 * The line break in the file name is deliberate: uploading turns each run of blanks into one
 * space.
 */
function drawing(width: number, height: number) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')!.fillRect(0, 0, width / 2, height)
  return new Promise<File>((resolve) =>
    canvas.toBlob((blob) => resolve(new File([blob!], '海\n边.png', { type: 'image/png' }))),
  )
}

const sizeOf = async (src: string) => {
  const image = Object.assign(new Image(), { src })
  await image.decode()
  return [image.naturalWidth, image.naturalHeight]
}

test('a picture is made smaller, kept at the relay, and seen without a network from then on', async () => {
  const stored = new Map<string, object>()
  const relay = vi.fn<NotebookRequest>(async (method, path, body) => {
    // An unknown id gives an empty object, which loading rejects because it has no data.
    if (method === 'GET') return { ...stored.get(path.split('/').at(-1)!) }
    stored.set('p-1', body!)
    return { id: 'p-1' }
  })
  expect(await uploadNoteImage(relay, await drawing(4000, 2000))).toEqual({ id: 'p-1', name: '海 边.png' })
  expect(relay.mock.lastCall).toMatchObject(['POST', '/app/notebook/attachments', { name: '海 边.png' }])
  const offline: NotebookRequest = () => Promise.reject(new Error('offline'))
  expect(await sizeOf(await loadNoteAttachment(offline, 'p-1'))).toEqual([1568, 784])

  await keptPictures.clear()
  // A new function has no remembered addresses, so with the shelf just cleared this load has to
  // send a GET.
  const another: NotebookRequest = (...request) => relay(...request)
  expect(await sizeOf(await loadNoteAttachment(another, 'p-1'))).toEqual([1568, 784])
  await expect(loadNoteAttachment(offline, 'p-2')).rejects.toThrow('offline')
})

// For 1080 × 16000 the limit of 16 million pixels decides: √(16,000,000 / 17,280,000) ≈ 0.962,
// which gives 1039 × 15396. For 3000 × 4000 the breadth decides: 1568 / 3000 × 4000 ≈ 2091.
test.each([
  ['a long screenshot stays readable', [1080, 16_000], [1039, 15_396]],
  ['a screenshot stays as it is', [1080, 2340], [1080, 2340]],
  ['a tall photo gets a usual breadth', [3000, 4000], [1568, 2091]],
] as const)('%s', async (_, [width, height], kept) => {
  const relay = vi.fn<NotebookRequest>(async () => ({ id: 'p-tall' }))
  await uploadNoteImage(relay, await drawing(width, height))
  const offline: NotebookRequest = () => Promise.reject(new Error('offline'))
  expect(await sizeOf(await loadNoteAttachment(offline, 'p-tall'))).toEqual(kept)
})

test('a long picture full of colours is kept with fewer pixels, not as a strip', async () => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 800, height: 6000 })
  const pen = canvas.getContext('2d')!
  const noise = pen.createImageData(800, 6000)
  // Every fourth byte is the alpha value and stays opaque; random colours compress badly, which
  // drives up the byte count.
  for (let at = 0; at < noise.data.length; at++) noise.data[at] = at % 4 === 3 ? 255 : Math.random() * 256
  pen.putImageData(noise, 0, 0)
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.9))
  const relay = vi.fn<NotebookRequest>(async () => ({ id: 'p-noise' }))
  await uploadNoteImage(relay, new File([blob!], 'a.jpg'))
  // The same function as for the upload, so the remembered address answers; a GET would bring only
  // an id.
  const [width = 0] = await sizeOf(await loadNoteAttachment(relay, 'p-noise'))
  // The heights tried are 6000, 4200 and 3000, so widths of 800 or 560 pass, but 400 does not.
  expect(width).toBeGreaterThan(400)
})

test('of a locked note no picture stays on the phone', async () => {
  const { dataBase64: data } = (await encodeImage(await drawing(40, 20)))!
  const relay: NotebookRequest = async () => ({ data })
  await loadNoteAttachment(relay, 'p-plain')
  await loadNoteAttachment(relay, 'p-locked', () => false)
  expect(await keptPictures.paths()).toEqual(new Set(['/p-plain']))
  const cipher = { salt: '', iv: '', data: '' }
  // Dropped ids are remembered for the rest of the run, so another test of dropping needs an id of
  // its own.
  await dropLockedPictures([{ attachments: ['p-plain'], content: { cipher } }])
  expect(await keptPictures.paths()).toEqual(new Set())
})

test('what is no picture is neither sent nor shown', async () => {
  const page: NotebookRequest = vi.fn(async () => ({ id: 'x', type: 'image/png', data: btoa('<script>') }))
  await expect(uploadNoteImage(page, new File(['text'], 'a.png'))).rejects.toThrow()
  // Has to come before the load below, which calls the same function.
  expect(page).not.toHaveBeenCalled()
  // The type in the answer is ignored; the bytes themselves have to look like a picture.
  await expect(loadNoteAttachment(page, 'x')).rejects.toThrow()
})
