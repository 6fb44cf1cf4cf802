/*
 * Plays an Android phone and runs saving, sharing and the sticker cache against it, with its disk,
 * installer, share sheet and place behind other apps steered by the tests. The tests share one
 * phone and one load of the modules, so what a module keeps between calls, such as the single
 * sweep of old folders, lasts through the run. An action is started, the buttons it brings up are
 * pressed, and its result is compared with the disk or the toast.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { blobToBase64 } from '#shared/text/base64.ts'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'
import { Refusal } from '../../../sandbox/shell/page/plugin.ts'
import sunset from '../place/samples/sunset.jpg?url'

/**
 * The phone has to stand before the modules below are loaded, hence the await imports: static ones
 * would run ahead of this call.
 */
const phone = playPhone('android', '?sdk=34')
const { saveToDevice } = await import('./saveToDevice.ts')
const { shareFile } = await import('./shareFile.ts')
const { saveFileFromBase64 } = await import('./smallFiles.ts')
const { forgetImageUrl, stickerUrlFor } = await import('../relay/chatMedia.ts')
const { openCacheStaging, sweepStaleSaveDirs } = await import('./staging.ts')

const blob = (text = 'hello') => ({ kind: 'blob' as const, blob: new Blob([text]) })
const press = (name: string) => page.getByRole('button', { name }).click()
/** At once, for what goes by itself. */
const pressNow = (name: string) => (page.getByRole('button', { name }).element() as HTMLElement).click()
const textAt = (path: string) => phone.disk.file(path)?.text()
const cached = () => phone.disk.list(phone.disk.within('CACHE', '')!).map(({ name }) => name)

// Tests compare the whole cache and exact file names, so leftovers would fail them: an a.pdf still
// among the downloads would turn the next one into a (1).pdf.
beforeEach(async () => {
  phone.setOption('installer', 'there')
  for (const name of cached()) await phone.disk.remove(phone.disk.within('CACHE', name)!)
  await phone.disk.remove('/media')
})

// Has to come first: the sweep runs once and its promise is kept, so after another save the old
// folder would stay. The folder save-notes is old enough to go but has no UUID in its name; the
// new one has a UUID but is in use.
test('the first save clears away what earlier runs have left in the cache, and nothing else', async () => {
  const old = `save-${crypto.randomUUID()}`
  const path = (name: string) => phone.disk.within('CACHE', name)!
  for (const name of [old, 'save-notes']) await phone.disk.makeFolder(path(name))
  // An hour back, well past the two seconds before the app's start that the sweep still spares.
  for (const name of [old, 'save-notes']) phone.disk.get(path(name))!.changedAt -= 3_600_000
  const staging = openCacheStaging('a.txt')
  await staging.append(btoa('a'))
  await sweepStaleSaveDirs()
  expect(cached().sort()).toEqual(['save-notes', staging.path.split('/')[0]].sort())
})

test('a picture goes among the photos and leaves no copy behind', async () => {
  const result = await saveToDevice(blob('picture'), { name: '../../夏天.PNG' })
  expect(result).toMatchObject({ where: 'album', name: '夏天.PNG', shownPath: '相册/Pemberlo' })
  expect(await textAt('/media/Pictures/Pemberlo/夏天.PNG')).toBe('picture')
  expect(cached()).toEqual([])
  await expect.element(page.getByRole('status')).toHaveTextContent('已保存到相册')
})

test('a document goes to the downloads, where it can be opened and shared', async () => {
  await saveToDevice(blob(), { name: 'a.pdf' })
  const second = await saveToDevice(blob('other'), { name: 'a.pdf' })
  expect(second).toMatchObject({ where: 'downloads', name: 'a (1).pdf', shownPath: '下载/Pemberlo' })
  expect(await textAt('/media/Download/Pemberlo/a.pdf')).toBe('hello')
  pressNow('打开')
  await expect.element(page.getByRole('heading')).toHaveTextContent('Opened in another app')
  await press('Back to the app')
  await saveToDevice(blob(), { name: 'b.pdf' })
  pressNow('分享')
  await expect.element(page.getByText(/^b\.pdf, 5 bytes$/)).toBeVisible()
  await press('Cancel')
  await expect.element(page.getByRole('status')).not.toBeInTheDocument()
})

test('a package opens the installer, and without one the share sheet', async () => {
  expect(await saveToDevice(blob(), { name: 'app.APK' })).toMatchObject({ where: 'installer' })
  await press('Install')
  phone.setOption('installer', 'none')
  // Not awaited yet: the save ends when the sheet is closed, which the next line does.
  const saved = saveToDevice(blob(), { name: 'app.apk' })
  await press('Cancel')
  expect(await saved).toMatchObject({ where: 'sheet', note: 'installer-failed', dismissed: true })
  await expect.element(page.getByRole('status')).toHaveTextContent('文件没有保存')
})

test('a file that can’t be saved while another is shared tells why', async () => {
  phone.setOption('installer', 'none')
  const shared = shareFile(blob(), { name: 'a.txt' })
  // The first sheet must be up before the second file asks for one. Without an installer the
  // package needs the sheet too, and is refused instead of waiting its turn.
  await expect.element(page.getByRole('button', { name: 'Cancel' })).toBeVisible()
  await expect(saveToDevice(blob(), { name: 'app.apk' })).rejects.toThrow('正在处理另一项分享，请稍后重试')
  await press('Cancel')
  await shared
})

test('what came behind other apps is handed over at the return, one file after the other', async () => {
  phone.putAway(true)
  const files = ['a.txt', 'b.txt'].map((name) => saveFileFromBase64(btoa(name), name))
  // One folder, not two: the second file is staged when the first sheet is out of the way.
  await expect.poll(cached).toHaveLength(1)
  // Time for a sheet that opened too early to be taken for dismissed, which would fail the checks
  // below.
  await new Promise((resolve) => setTimeout(resolve, 300))
  phone.putAway(false)
  for (const name of ['a.txt', 'b.txt']) {
    await expect.element(page.getByText(`${name}, 5 bytes`)).toBeVisible()
    await press('Send to another app')
  }
  await Promise.all(files)
  phone.putAway(true)
  const app = saveToDevice(blob(), { name: 'app.apk' })
  await new Promise((resolve) => setTimeout(resolve, 300))
  phone.putAway(false)
  await press('Install')
  await app
})

test('a stopped save leaves nothing behind', async () => {
  let asked = 0
  // Answers false twice and true from the third question on, so the save is under way when it is
  // stopped.
  const saved = saveToDevice(blob(), { name: 'a.pdf', shouldAbort: () => ++asked > 2 })
  await expect(saved).rejects.toMatchObject({ name: 'AbortError' })
  expect(cached()).toEqual([])
})

test('a full phone is told in words for its user', async () => {
  const full = vi.spyOn(phone.disk, 'append').mockRejectedValue(new Refusal('write failed: ENOSPC'))
  await expect(saveToDevice(blob(), { name: 'a.pdf' })).rejects.toThrow('手机存储空间不足,清理后再试')
  full.mockRestore()
})

test('two files of one name are shared apart, and a dismissed sheet is no failure', async () => {
  const shared = shareFile(blob('one'), { name: 'same.txt' })
  await press('Cancel')
  await shared
  // The path in the name is dropped, so both copies are called same.txt and their folders alone
  // keep them apart.
  const other = saveFileFromBase64(btoa('two'), '../same.txt')
  await press('Send to another app')
  await other
  const files = cached().map((folder) => textAt(phone.disk.within('CACHE', `${folder}/same.txt`)!))
  expect((await Promise.all(files)).sort()).toEqual(['one', 'two'])
})

test('a photo that was saved is shared without the place where it was taken', async () => {
  const photo = await (await fetch(sunset)).blob()
  const staging = openCacheStaging('a.jpg')
  await staging.append(await blobToBase64(photo))
  const { path } = await staging.finish()
  const file = (name: string) => phone.disk.file(phone.disk.within('CACHE', name)!)
  // Sharing a cached photo fetches it by its address, which the played disk has to answer here.
  const request = vi.spyOn(window, 'fetch').mockResolvedValue(new Response(file(path)))
  const shared = shareFile({ kind: 'cache', path }, { name: 'a.jpg' })
  await press('Send to another app')
  await shared
  request.mockRestore()
  const texts = await Promise.all(cached().map((folder) => file(`${folder}/a.jpg`)?.text()))
  // The staged original keeps its GPS data; the second copy, made for the other app, has none.
  expect(texts.map((text) => text?.includes('GPS')).sort()).toEqual([false, true])
})

test('a sticker comes from the relay once; one that has gone from there leaves nothing', async () => {
  const ctl = { httpAuth: () => ({ base: 'https://relay.example.org', token: 'x' }) }
  const realFetch = window.fetch.bind(window)
  const asked: string[] = []
  const isThere = { wink: true, gone: false }
  vi.spyOn(window, 'fetch').mockImplementation(async (input, init) => {
    // Addresses of cached files are answered from the played disk, those of the relay from
    // isThere, and the rest go to the real fetch.
    const [, kept] = /_capacitor_file_(.+)$/.exec(String(input)) ?? []
    if (kept) return new Response(phone.disk.file(decodeURIComponent(kept)))
    const [, id] = /relay\.example\.org\/app\/im\/file\/(\w+)$/.exec(String(input)) ?? []
    if (!id) return realFetch(input, init)
    asked.push(id)
    return new Response('GIF89a;', { status: isThere[id as 'wink'] ? 200 : 410 })
  })
  for (const id of ['wink', 'gone', 'wink']) {
    // Drops the address kept in memory, so the second wink has to come from the phone itself; the
    // list in asked shows that the relay wasn't called again.
    forgetImageUrl(id)
    const url = await stickerUrlFor(ctl, id)
    expect(url && (await (await realFetch(url)).text())).toBe(id === 'gone' ? null : 'GIF89a;')
  }
  expect(asked).toEqual(['wink', 'gone'])
  vi.restoreAllMocks()
})
