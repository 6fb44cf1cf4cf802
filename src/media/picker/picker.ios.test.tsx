/*
 * Drives the whole picker in a browser page against a simulated iOS phone, from opening it with a
 * preset to releasing what was picked. The tests act through accessible names, change the phone's
 * photos and access underneath the open picker, and read the recorded plugin calls to see what was
 * exported, closed or released. They share `phone` and `results`, which are reset before each
 * test, and after each one the picker has to be gone because only one can be open at a time.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

/**
 * The simulated phone has to be set up before the app's modules are evaluated. Static imports
 * would run ahead of this call, so the modules below that have runtime values are imported
 * dynamically.
 */
const phone = playPhone('ios', '?items=500')
const { setLocale } = await import('#i18n/locale.ts')
const { onAppActiveChange } = await import('#platform/appLifecycle.ts')
const { ManualClock } = await import('#platform/manualClock.ts')
const { mediaLibraryPlugin } = await import('#platform/plugins/mediaLibrary.ts')
const { emit } = await import('#shared/events.ts')
const { dispatchBack } = await import('#ui/layers/back.ts')
const { exportHubFor } = await import('./library/MediaExportHub.ts')
const { isLocalMediaUrl } = await import('./library/mediaUrls.ts')
const { openMediaPicker } = await import('./openMediaPicker.ts')
const { pickerPreset } = await import('./options/pickerOptions.ts')
type PickerEntry = import('./options/pickerOptions.ts').PickerEntry
type PickerResult = import('./PickerResult.ts').PickerResult

const pixel = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
const plugin = mediaLibraryPlugin()!
/**
 * Pictures are drawn from a single pixel, while files are read through `fetchImpl`, which answers
 * from the phone's own addresses. A test that needs a failure replaces just one of these.
 */
const deps = {
  plugin,
  platform: 'ios' as const,
  urlFor: () => pixel,
  allowBase: isLocalMediaUrl,
  // Passes on only the change to active; going to the background doesn't call the listener.
  onResume: (listener: () => void) => onAppActiveChange((active) => active && listener()),
  hub: exportHubFor(plugin),
  fetchImpl: (async (url: string) => new Response(await phone.addresses.find(url))) as typeof fetch,
}

let results: PickerResult[] = []

/** Opens the picker; its result is in `results` once there is one. */
async function open(entry: PickerEntry) {
  // Not awaited, because the promise settles only when the picker is done. Waiting for the dialog
  // instead lets the test go on with it open.
  void openMediaPicker(pickerPreset(entry), deps).then((result) => results.push(result))
  await expect.element(picker()).toBeVisible()
}

const picker = () => page.getByRole('dialog', { name: '相册' })
const cells = () => page.getByRole('button', { name: /^(图片|视频) / })
/**
 * The exact name leaves out 取消选择, so picked cells drop out of the count and `index` runs over
 * those not yet picked. After picking the first cell, `check(3)` is the fifth item of the listing,
 * not the fourth.
 */
const check = (index: number) => page.getByRole('button', { name: '选择', exact: true }).nth(index)
const button = (name: string | RegExp) => page.getByRole('button', { name })
const said = (text: string | RegExp) => expect.element(page.getByText(text)).toBeVisible()
const calls = (method: string) => phone.calls.filter((call) => call.method === method)
const openSessions = () => calls('openSession').length - calls('closeSession').length

/**
 * Takes the first unpicked cell each time, so `pick(3)` picks the three newest. Waiting for the
 * matching 取消选择 button makes sure that the next `check(0)` has moved on and doesn't hit the same
 * cell.
 */
async function pick(count: number) {
  for (let picked = 1; picked <= count; picked++) {
    await check(0).click()
    await expect.element(button('取消选择').nth(picked - 1)).toBeVisible()
  }
}

/**
 * Exactly one result is expected, so a picker that answered twice would fail here.
 */
const result = async () => {
  await expect.poll(() => results).toHaveLength(1)
  return results[0]!
}

beforeEach(() => {
  setLocale('zh')
  localStorage.clear()
  phone.setOption('access', 'full')
  // Emptied in place, since the phone keeps writing to this same array.
  phone.calls.length = 0
  results = []
})

afterEach(async () => {
  // Each attempt goes one layer back, so an open preview or album list is closed before the picker
  // itself, however many layers a test has left.
  await expect
    .poll(() => {
      dispatchBack()
      return picker().elements()
    })
    .toHaveLength(0)
})

test('what was picked comes in its order, and holds its listing until it is let go of', async () => {
  await open('im')
  await expect.element(check(3)).toHaveAccessibleDescription(/^图片 \d/)
  // The fourth is picked before the first, so the expected ids show the order of picking and not
  // that of the listing.
  await check(3).click()
  await check(0).click()
  await button('完成(2)').click()
  const { items, cancelled, original } = await result()
  const newest = phone.photos.all('mixed')
  expect([cancelled, original, items.map(({ id }) => id)]).toEqual([
    false,
    true,
    [newest[3]!.id, newest[0]!.id],
  ])
  await expect.element(picker()).not.toBeInTheDocument()
  // The dialog is gone but the items still need their listing, so its session stays open until
  // they are released.
  expect(openSessions()).toBe(1)
  const read = await items[1]!.readFile()
  expect(read.ok && read.file.type).toMatch(/^image\//)
  // Every item is released twice: a repeated release has to do no harm.
  for (const item of [...items, ...items]) item.release()
  await expect.poll(openSessions).toBe(0)
})

test('a picture that fails while it is waited for is not left behind without a word', async () => {
  let lose = () => {}
  const lost = new Promise<Response>((resolve) => {
    lose = () => resolve(new Response(null, { status: 404 }))
  })
  let reads = 0
  // The first read sees `reads` as 0 and gets a real answer; later ones wait on `lost` until
  // `lose` answers with a 404. That holds the picker at one of two ready.
  const fetchImpl = ((url: string) => (reads++ ? lost : deps.fetchImpl(url))) as typeof fetch
  void openMediaPicker(pickerPreset('ai'), { ...deps, fetchImpl }).then((answer) => results.push(answer))
  await pick(2)
  await button(/^完成\(2/).click()
  await expect.element(button('准备中 1/2')).toBeVisible()
  lose()
  await said('有 1 张照片已经不在相册里了')
  // The failure leaves the picker open with the remaining picture, and the user has to confirm
  // again.
  expect(results).toEqual([])
  await button(/^完成\(1/).click()
  const { items } = await result()
  expect(items).toHaveLength(1)
  items[0]!.release()
})

test('pictures for an AI are read before the picker closes, and a damaged one is left out', async () => {
  const [damaged] = phone.photos.all('image').filter(phone.photos.isDamaged)
  const place = phone.photos.all('image').indexOf(damaged!)
  // Removes every picture listed before the damaged one, so that it becomes the first cell and
  // `check(0)` hits it.
  phone.photos.remove(
    phone.photos
      .all('image')
      .slice(0, place)
      .map(({ id }) => id),
  )
  await open('ai')
  await check(0).click()
  await said('有 1 张图读不出来(文件可能损坏),换一张试试')
  await said('点按重试')
  await pick(2)
  await button(/^完成\(2/).click()
  const { items } = await result()
  expect(items).toHaveLength(2)
  // The damaged picture was exported too: one export for it and two for the good ones. All three
  // have to be released, although only two items reach the caller.
  expect(calls('export')).toHaveLength(3)
  for (const item of items) item.release()
  await expect.poll(() => calls('releaseExport')).toHaveLength(3)
})

test('whoever follows a notification leaves the picker, with nothing picked', async () => {
  await open('im')
  await pick(1)
  emit('tovra:notification-followed')
  expect(await result()).toMatchObject({ cancelled: true, items: [] })
  await expect.element(picker()).not.toBeInTheDocument()
  await expect.poll(openSessions).toBe(0)
})

test('one tap picks a face', async () => {
  await open('avatar')
  // The avatar preset is `single`, so a tap on the cell itself picks and closes, without 完成.
  await cells().nth(2).click()
  const { items } = await result()
  expect(items.map(({ id }) => id)).toEqual([phone.photos.all('image')[2]!.id])
  items[0]!.release()
})

test('photos that come and go meanwhile leave the rest picked', async () => {
  await open('im')
  await pick(3)
  // Read before the album changes, because a newly taken photo would shift the positions.
  const [first, , third] = phone.photos.all('mixed')
  phone.photos.take()
  phone.photos.remove([first!.id])
  await said('有 1 张照片已经不在相册里了')
  await button('完成(2)').click()
  const { items } = await result()
  expect(items.map(({ id }) => id)).toContain(third!.id)
  for (const item of items) item.release()
  await expect.poll(openSessions).toBe(0)
})

test('what is picked outlives a change of what the app may see', async () => {
  await open('im')
  await pick(2)
  phone.setOption('access', 'limited')
  // The narrower access is noticed when the app becomes active again; further down the wider one
  // is announced by the library plugin itself. The two picked items have to survive both ways.
  phone.emit('App', 'appStateChange', { isActive: true })
  await said('你只允许 Pemberlo 访问部分照片(11 张)')
  await expect.element(button('完成(2)')).toBeVisible()
  phone.setOption('access', 'full')
  phone.emit('MediaLibrary', 'accessChanged', { access: 'full', canAsk: false, video: true })
  await expect.element(page.getByText(/^你只允许/)).not.toBeInTheDocument()
  await expect.element(button('完成(2)')).toBeVisible()
})

test('access is asked for, refused, and found again after a visit to the settings', async () => {
  phone.setOption('access', 'prompt')
  await open('im')
  // The English buttons belong to the phone's own permission dialogs, the Chinese ones to the app.
  await button('Don’t allow').click()
  await said('还没有相册权限')
  phone.setOption('access', 'blocked')
  phone.emit('App', 'appStateChange', { isActive: true })
  await said('无法访问相册中的照片')
  await button('去设置开启').click()
  await button('Allow all').click()
  await expect.element(cells().first()).toBeVisible()
})

test('a first access opens the library at once', async () => {
  phone.setOption('access', 'prompt')
  await open('im')
  await button('Allow all').click()
  await expect.element(cells().first()).toBeVisible()
})

test('Back closes the albums, then the preview, then the picker', async () => {
  await open('im')
  await button('最近项目').click()
  await page.getByRole('option', { name: /^截屏/ }).click()
  await expect.element(button('截屏')).toBeVisible()
  // Opens the album list once more, so that Back has a list, and under it the picker, to close.
  await button('截屏').click()
  expect(dispatchBack()).toBe(true)
  await expect.element(page.getByRole('listbox')).not.toBeInTheDocument()
  await cells().nth(1).click()
  await said(/^2 \/ \d+$/)
  dispatchBack()
  await expect.element(page.getByText(/^2 \/ \d+$/)).not.toBeInTheDocument()
  expect(results).toEqual([])
  dispatchBack()
  // Even a cancelled result carries the choice about originals, which the `im` preset starts as
  // on.
  expect(await result()).toEqual({ items: [], original: true, cancelled: true })
  await expect.poll(openSessions).toBe(0)
})

test('the preview sends what it shows when nothing else is picked', async () => {
  await open('im')
  await cells().nth(1).click()
  await page.getByRole('dialog', { name: '预览' }).getByRole('button', { name: '完成' }).click()
  const { items } = await result()
  expect(items.map(({ id }) => id)).toEqual([phone.photos.all('mixed')[1]!.id])
  items[0]!.release()
})

test('a photo of which only the thumbnail can be had is seen as that', async () => {
  const [, , lost] = phone.photos.all('image')
  // `data:,` holds no picture. No item gets a large one, and the third lacks its thumbnail as
  // well.
  const urlFor = (_: string, kind: string, { id }: { id: string }) =>
    kind === 'p' || id === lost!.id ? 'data:,' : pixel
  void openMediaPicker(pickerPreset('ai'), { ...deps, urlFor }).then((answer) => results.push(answer))
  await cells().nth(1).click()
  // The next one, of which there is nothing, is drawn beside it.
  const unreadable = page.getByRole('dialog', { name: '预览' }).getByText('读不出')
  await expect.poll(() => unreadable.elements().length).toBeGreaterThan(0)
  // One message belongs to the neighbour. A second would mean that the shown photo was given up
  // despite its thumbnail.
  expect(unreadable.elements()).toHaveLength(1)
})

test('another quality for videos asks for them anew', async () => {
  await open('aiVideo')
  await pick(1)
  await button('视频画质').click()
  await button(/1080p/).click()
  await said('视频画质已更改，请重新选择视频')
  await expect.element(button('完成')).toBeDisabled()
  // Storage was cleared beforehand, so the quality began as `original` and this value comes from
  // the tap.
  expect(localStorage.getItem('tovra.ai.video-quality')).toBe('standard')
})

test('whoever returns to the picker reads what has gone from the album meanwhile', async () => {
  const clock = new ManualClock()
  void openMediaPicker(pickerPreset('im'), { ...deps, clock }).then((answer) => results.push(answer))
  await expect.element(cells().first()).toBeVisible()
  await pick(2)
  phone.putAway(true)
  phone.photos.remove([phone.photos.all('mixed')[0]!.id])
  const gone = page.getByText('有 1 张照片已经不在相册里了')
  await expect.element(gone).toBeInTheDocument()
  // A minute passes while the app is put away, and the notice has to outlast it. Only the minute
  // after the return may take it down.
  await clock.advance(60_000)
  await expect.element(gone).toBeVisible()
  phone.putAway(false)
  await clock.advance(60_000)
  await expect.element(gone).not.toBeInTheDocument()
})

test('there is one picker at a time', async () => {
  await open('im')
  // The second call answers at once as cancelled and leaves the first picker open.
  expect(await openMediaPicker(pickerPreset('ai'), deps)).toMatchObject({ items: [], cancelled: true })
  expect(picker().elements()).toHaveLength(1)
})

test('a picker that can’t be drawn says so and can be tried again', async () => {
  let broken = true
  // Throws while `broken` is set and reads the flag anew on each call, so 重试 succeeds once it is
  // cleared.
  const urlFor = () => {
    if (broken) throw new Error('no addresses')
    return pixel
  }
  void openMediaPicker(pickerPreset('im'), { ...deps, urlFor }).then((answer) => results.push(answer))
  await said('相册打不开:no addresses')
  broken = false
  await button('重试').click()
  await expect.element(cells().first()).toBeVisible()
  // Neither the failure nor the retry settles the promise; the caller is still waiting.
  expect(results).toEqual([])
})
