/*
 * Tests pictures, camera, library and video posters against a played Android phone inside a real
 * browser. The phone is set up first, then the modules under test are loaded. During each test
 * window.fetch is replaced by a switch that sends requests to a mocked relay, to the phone's own
 * media or to the real fetch. Several tests start an action without awaiting it, press the phone's
 * buttons, and then await the result. The phone and its list of calls are shared by all tests, so
 * tests that count calls empty that list first.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'
import { film, paint } from '../gallery/paint.ts'

const phone = playPhone('android', '?items=50')
/**
 * Static imports would be evaluated before playPhone runs, and openCamera.ts reads isAndroid as a
 * plain value; so these modules are loaded only now.
 */
const { setLocale } = await import('#i18n/locale.ts')
const { memoryKeyValue } = await import('#platform/keyValue.ts')
const { base64ToBytes } = await import('#shared/text/base64.ts')
const { openCamera } = await import('./camera/openCamera.ts')
const { captureImage } = await import('./captureImage.ts')
const { encodeImage } = await import('./encodeImage.ts')
const { makeVideoPoster } = await import('./makeVideoPoster.ts')
const { pickImagesForAi, preparedImagesError } = await import('./pickImagesForAi.ts')
const { readAttachmentFile } = await import('./readAttachmentFile.ts')
const { findRecentPhoto, markRecentPhotoSeen } = await import('./recentPhoto.ts')
type ImagePayload = import('./imagePayload.ts').ImagePayload

const auth = { base: 'https://relay.example.org/', token: 't' }

/** The phone answers its own addresses; everything else is the relay. */
const relay = vi.fn<(url: string, init?: RequestInit) => Promise<Response>>()
/**
 * Kept for requests that are neither the relay's nor the phone's, such as data addresses, and put
 * back after each test.
 */
const realFetch = window.fetch

beforeEach(() => {
  setLocale('zh')
  localStorage.clear()
  // The test of a refusal changes this option on the shared phone, so every test begins with full
  // access.
  phone.setOption('access', 'full')
  // Drops recorded calls as well as answers left in the queue, so that one test's relay traffic
  // can't reach the next.
  relay.mockReset()
  window.fetch = (async (input: string | URL, init?: RequestInit) => {
    const url = String(input)
    if (url.startsWith(auth.base)) return relay(url, init)
    return url.includes('/_tovra_media/')
      ? new Response(await phone.addresses.find(url))
      : realFetch(input, init)
  }) as typeof fetch
})

afterEach(() => {
  window.fetch = realFetch
})

/**
 * Decodes the payload and measures the picture itself, so a wrong media type or broken bytes can't
 * pass as a size that was merely claimed. It fits when it has at most 2 MiB, counted in bytes and
 * not in base64 letters.
 */
async function described(payload: ImagePayload | undefined) {
  if (!payload) return undefined
  const blob = new Blob([base64ToBytes(payload.dataBase64)], { type: payload.mediaType })
  const { width, height } = await createImageBitmap(blob)
  return { type: payload.mediaType, width, height, fits: blob.size <= 2 * 1024 * 1024 }
}

/** A picture that no lossless form makes small. */
async function noise(width: number, height: number, type: string) {
  const canvas = new OffscreenCanvas(width, height)
  const pen = canvas.getContext('2d')!
  const picture = pen.createImageData(width, height)
  // getRandomValues refuses more than 65,536 bytes at once. A picture of 1700 by 1200 has
  // 8,160,000 bytes and takes 125 calls, the last for a shorter piece.
  for (let at = 0; at < picture.data.length; at += 65_536)
    crypto.getRandomValues(picture.data.subarray(at, at + 65_536))
  // Every fourth byte is the opacity. Left random, it would make the pixels translucent.
  for (let at = 3; at < picture.data.length; at += 4) picture.data[at] = 255
  pen.putImageData(picture, 0, 0)
  return canvas.convertToBlob({ type, quality: 0.9 })
}

const tinyGif = base64ToBytes('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7')
const svg =
  '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"><rect width="30" height="20"/></svg>'

describe('a picture for an AI', () => {
  test('that is small enough stays as it is, whatever it is called', async () => {
    const photo = await paint(800, 600)
    // The blob is called HEIC although its bytes are a JPEG: the type has to come from the
    // content, and the bytes must come back unchanged.
    const payload = await encodeImage(new Blob([photo], { type: 'image/heic' }))
    expect(payload?.mediaType).toBe('image/jpeg')
    expect(base64ToBytes(payload!.dataBase64)).toEqual(new Uint8Array(await photo.arrayBuffer()))
  })

  // Each row holds a title, a maker of the picture and the expected traits, or undefined where no
  // payload may come out. The longer side is held to 1568: 3000 by 2400 shrinks by 1568/3000,
  // which makes the height 1254.4, rounded to 1254.
  test.each<[string, () => Promise<Blob>, object | undefined]>([
    [
      'is made smaller without loss',
      () => paint(3000, 2400),
      { type: 'image/png', width: 1568, height: 1254 },
    ],
    [
      'becomes a JPEG where that takes too much',
      () => noise(1700, 1200, 'image/png'),
      { type: 'image/jpeg', width: 1568 },
    ],
    [
      'is drawn when it is a drawing',
      async () => new Blob([svg], { type: 'image/svg+xml' }),
      { type: 'image/png', width: 30 },
    ],
    ['stays a GIF', async () => new Blob([tinyGif]), { type: 'image/gif' }],
    ['is never made of a text', async () => new Blob(['not a picture'], { type: 'image/png' }), undefined],
    ['is never made of nothing', async () => new Blob([]), undefined],
  ])('%s', async (_, picture, expected) => {
    const made = await described(await encodeImage(await picture()))
    if (expected) expect(made).toMatchObject({ ...expected, fits: true })
    else expect(made).toBeUndefined()
  })

  test('that moves doesn’t stop: a large GIF isn’t sent', async () => {
    // The padding alone has 2 MiB, so together with the GIF the file is over that size. Drawing it
    // smaller would leave a single still frame.
    expect(await encodeImage(new Blob([tinyGif, new Uint8Array(2 * 1024 * 1024)]))).toBeUndefined()
  })

  test('is turned as the camera was held', async () => {
    const photo = new Uint8Array(await (await paint(400, 300)).arrayBuffer())
    // The length of 34 counts its own two bytes, the 10 letters after it and the 22 bytes pushed
    // below; whoever adds a byte must raise it.
    const turned = [0xff, 0xe1, 0, 34, ...[...'Exif\0\0MM\0*'].map((letter) => letter.charCodeAt(0))]
    turned.push(0, 0, 0, 8, 0, 1, 1, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0)
    // The block goes in behind the JPEG's first two bytes, its start marker, and the rest of the
    // photo follows untouched.
    const upright = new Blob([photo.subarray(0, 2), new Uint8Array(turned), photo.subarray(2)])
    // The photo of 400 by 300 stands upright as 300 by 400; with the longer side held to 200, that
    // gives 150 by 200.
    expect(await described(await encodeImage(upright, { maxSide: 200 }))).toMatchObject({
      width: 150,
      height: 200,
    })
  })

  test('that only the relay can read is converted there, once', async () => {
    // Twelve bytes that name the format but hold no picture, so nothing on the page can draw them
    // and a result can only come from the relay.
    const heic = new Blob(['\0\0\0\x18ftypheic'], { type: 'image/heic' })
    const converted = (await encodeImage(await paint(300, 200)))!
    relay.mockResolvedValueOnce(Response.json({ dataBase64: converted.dataBase64 }))
    expect(await encodeImage(heic, { auth })).toEqual(converted)
    const [url, init] = relay.mock.calls[0]!
    expect([url, JSON.parse(String(init?.body)).mediaType]).toEqual([
      'https://relay.example.org/app/image/transcode',
      'image/heic',
    ])
    // Valid base64 that is no picture, a value that is no text, and text that is no base64: each
    // must end in undefined, not in an exception.
    for (const dataBase64 of [btoa('still not a picture'), 5, '%']) {
      relay.mockResolvedValueOnce(Response.json({ dataBase64 }))
      expect(await encodeImage(heic, { auth })).toBeUndefined()
    }
    relay.mockResolvedValueOnce(new Response('', { status: 500 }))
    expect(await encodeImage(heic, { auth })).toBeUndefined()
    expect(await encodeImage(heic)).toBeUndefined()
    // One good answer, three useless ones and one error make five. The call without auth had no
    // relay to ask and adds none.
    expect(relay).toHaveBeenCalledTimes(5)
  })
})

test('the camera gives one photo, or none', async () => {
  const taken = captureImage('camera', { width: 600, height: 400 })
  await page.getByRole('button', { name: 'Use this photo' }).click()
  expect(await described(await taken)).toMatchObject({ type: 'image/jpeg', width: 600 })
  // Cancelling rejects inside the plugin call with a message that speaks of it, and openCamera
  // then stays silent; the denied camera below does bring up the toast.
  const left = openCamera({ quality: 85 })
  await page.getByRole('button', { name: 'Cancel' }).click()
  expect(await left).toBeUndefined()
  const toast = page.getByText('打不开相机')
  expect(toast.query()).toBeNull()
  phone.setOption('camera', 'denied')
  expect(await openCamera({ quality: 85 })).toBeUndefined()
  expect(toast.query()).not.toBeNull()
})

describe('pictures from the library', () => {
  // A picked item's button changes its name, so the first one still called by the old name is the
  // next item. The match must be exact because the new name contains the old one. Waiting for the
  // matching count of picked items keeps a click from landing before the page has caught up.
  const pickThree = async () => {
    for (let picked = 0; picked < 3; picked++) {
      await page.getByRole('button', { name: '选择', exact: true }).first().click()
      await expect.element(page.getByRole('button', { name: '取消选择' }).nth(picked)).toBeVisible()
    }
    await page.getByRole('button', { name: /^完成\(3/ }).click()
  }

  test('are ready for a message, and the phone may forget them', async () => {
    // Earlier tests have used the same phone; the counts below are to cover this batch only.
    phone.calls.length = 0
    const batch = pickImagesForAi({ entry: 'ai' })
    await pickThree()
    const { images, error, files } = await batch
    expect([images.length, error, files]).toEqual([3, undefined, undefined])
    expect(preparedImagesError(await batch)).toBe('')
    const count = (method: string) => phone.calls.filter((call) => call.method === method).length
    // Releasing goes on after the batch has been handed over, so the counts are polled: one
    // release for each of the three pictures, and as many sessions closed as opened.
    await expect.poll(() => count('releaseExport')).toBe(3)
    await expect.poll(() => count('closeSession')).toBe(count('openSession'))
  })

  test('are kept on demand, more of them than a message takes otherwise', async () => {
    const batch = pickImagesForAi({ limit: 10, keepFiles: true, keepPreviewFiles: true })
    await pickThree()
    const { files = [], previewFiles } = await batch
    expect([files.length, previewFiles?.length]).toEqual([3, 3])
    expect(await readAttachmentFile(files[0]!.file)).toMatchObject({ state: 'ok' })
    // With keepFiles the caller owns the files. They stay readable until each is released, and
    // reading one afterwards reports a cancellation instead of throwing.
    for (const file of files) file.release()
    expect(await readAttachmentFile(files[0]!.file)).toMatchObject({ state: 'failed', reason: 'cancelled' })
  })
})

describe('the photo of a moment ago', () => {
  test('is offered until it is taken', async () => {
    // A store of its own, so that no photo counts as seen through another test.
    const store = memoryKeyValue()
    expect(await findRecentPhoto(undefined, store)).toBeUndefined()
    const { id } = phone.photos.take()
    const offer = await findRecentPhoto(undefined, store)
    expect(offer).toMatchObject({ key: id, url: expect.stringContaining('s=256') })
    expect((await offer!.item.readFile()).ok).toBe(true)
    offer!.item.release()
    // The mark is the photo's id, so it silences this offer and not that of a newer photo.
    markRecentPhotoSeen(id, store)
    expect(await findRecentPhoto(undefined, store)).toBeUndefined()
    expect(store.get('tovra.recentPhoto.seen')).toBe(id)
  })

  test('is never asked for again after a refusal', async () => {
    const store = memoryKeyValue()
    phone.setOption('access', 'prompt')
    const asked = findRecentPhoto(undefined, store)
    await page.getByRole('button', { name: 'Don’t allow' }).click()
    expect(await asked).toBeUndefined()
    // The phone is made willing to ask again, so its own memory of the refusal can't be what keeps
    // the question away.
    phone.setOption('access', 'prompt')
    phone.calls.length = 0
    expect(await findRecentPhoto(undefined, store)).toBeUndefined()
    // Looking up the access is allowed; a request for it or a search of the library would show up
    // as a further call.
    expect(phone.calls.map(({ method }) => method)).toEqual(['getAccess'])
  })
})

test('a video gives a picture of itself, and what is none gives nothing', async () => {
  const poster = await makeVideoPoster(await film(640, 360, 600))
  expect(poster).toMatchObject({ width: 640, height: 360, durationMs: expect.any(Number) })
  // Decodes the bytes too, since the width and height beside them could be right while the picture
  // is not.
  expect(await createImageBitmap(poster!.bytes)).toMatchObject({ width: 640, height: 360 })
  expect(await makeVideoPoster(new Blob(['no video']))).toBeUndefined()
})
