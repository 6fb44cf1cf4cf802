/*
 * Runs the folder browser, transfers, listing helpers and quick paths, mostly through a real
 * Controller that talks to a sandbox relay. Before each test a new account gets a Windows
 * computer, and the shared `ctl` is replaced; `link` and `folderOn` use whatever `ctl` holds when
 * they run, so they belong inside a test. Tests about lost or reordered answers wrap or replace
 * the command function, which lets them choose exactly what the folder or transfer gets to hear.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { Controller } from '#relay/controller.ts'
import { UnconfirmedError } from '#relay/errors.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { entryPath, pathBaseName, readDirectoryListing } from './listing.ts'
import { quickPathsMax, readQuickPaths, writeQuickPaths } from './quickPaths.ts'
import { RemoteFolder } from './RemoteFolder.ts'
import { Transfers } from './Transfers.ts'

const phones = testPhone(startSandbox)
let ctl: Controller
const windows = 'pc-windows'

// The computer is registered before the controller enters the account, and the wait at the end
// holds each test back until the list of hosts has arrived.
beforeEach(async () => {
  const account = phones.newAccount()
  const computer = { device: windows, name: 'Office', version: '3.2.0', platform: 'win32' }
  phones.sandbox.control({ action: 'computer', account: account.username, ...computer })
  ctl = new Controller(phones)
  await phones.enter(ctl, account)
  await vi.waitFor(() => expect(ctl.hosts).not.toEqual([]))
})

/** The controller of one relay region, as `computerOf` sees the whole. */
const link = () => ({
  ...testReach().ctl,
  command: ctl.command.bind(ctl),
  commandBinary: ctl.commandBinary.bind(ctl),
  supportsBinaryTransfer: ctl.supportsBinaryTransfer.bind(ctl),
})

/**
 * `ctl` is looked up with each command and not when the folder is made, so the folder speaks
 * through the controller of the running test.
 */
const folderOn = (host: string) =>
  new RemoteFolder((method, params) => ctl.command(method, params, undefined, host))

/**
 * Gives undefined, not an empty list, as long as no listing has been read.
 */
const shown = (folder: RemoteFolder) => folder.snapshot().listing?.entries.map(({ name }) => name)

test('one walks from the drives of a Windows computer into its folders, and makes and deletes one', async () => {
  const folder = folderOn(windows)
  await folder.open('@drives')
  expect(shown(folder)).toEqual(['C:\\', 'D:\\'])
  expect(folder.target).toBe('')
  // Slashes and a trailing separator may go in, but the snapshot takes the computer's own
  // spelling: `C:/Users/demo/` comes back as `C:\Users\demo`.
  await folder.open('C:/Users/demo/')
  const { listing, path } = folder.snapshot()
  expect([path, listing?.parent]).toEqual(['C:\\Users\\demo', 'C:\\Users'])

  // The blanks around the name are cut off before the folder is made, as the returned path shows.
  const made = await folder.make(' 发票 ')
  expect(made).toBe('C:\\Users\\demo\\发票')
  // The folder is opened again before its entries are checked. After the delete below nothing is
  // opened, so `delete` itself has to bring the listing up to date. `listing` dates from before
  // the folder was made, which does no harm, as `entryPath` reads only its path.
  await folder.open(path)
  expect(shown(folder)).toContain('发票')
  await folder.delete(entryPath(listing!, '发票'), 'permanent')
  expect(shown(folder)).not.toContain('发票')
})

test('what a computer has done without a word shows in its folder', async () => {
  const folder = new RemoteFolder(async (method, params) => {
    const answer = await ctl.command(method, params, undefined, windows)
    // The command has already run on the computer by now; only its answer is thrown away. Listings
    // still come through, so the folder can find out what really happened.
    if (method !== 'fs.list') throw new UnconfirmedError('电脑端无响应')
    return answer
  })
  await folder.open('C:\\Users\\demo')
  // An unconfirmed answer doesn't count as a failure here: the path is returned as if the computer
  // had confirmed it, and no error is left at the end.
  expect(await folder.make('合同')).toBe('C:\\Users\\demo\\合同')
  await folder.delete('C:\\Users\\demo\\合同', 'permanent')
  expect(shown(folder)).not.toContain('合同')
  expect(folder.snapshot().error).toBeUndefined()
})

test('an old computer says that it deletes nothing, and its folder stays in sight', async () => {
  const folder = folderOn('pc-laptop')
  await folder.open('')
  // Noted before the delete, so that the last check shows that a refusal neither empties nor
  // changes the list.
  const before = shown(folder)
  await folder.delete('C:\\Users\\demo\\Documents', 'trash')
  const text = '这台电脑的 Pemberlo 还不支持删除文件,先把它更新到最新'
  // `isUnread` is false because the delete failed and not the reading: the listing on screen still
  // holds.
  expect(folder.snapshot().error).toEqual({ text, isUnread: false })
  expect(shown(folder)).toEqual(before)
})

test('a file goes to a computer and comes back the same; one that lies there is replaced only if wanted', async () => {
  // Stands in for handing the file to the browser. `download` takes the blob from the latest call,
  // so it must be awaited before its text is compared.
  const save = vi.fn(async (_: unknown, { name }: { name: string }) => ({ where: 'browser' as const, name }))
  const transfers = new Transfers(link(), windows, { save })
  const upload = (name: string, text: string) => transfers.upload(new File([text], name), 'D:\\in\\box')
  const download = async () => {
    await transfers.download('D:\\in\\box\\a.txt')
    return (save.mock.lastCall![0] as { blob: Blob }).blob.text()
  }
  // 9,000,000 bytes of plain letters, compared in full after the way there and back.
  const long = 'abc'.repeat(3_000_000)
  expect(await upload('a.txt', long)).toBe(true)
  expect(transfers.snapshot().toast?.text).toBe('已上传到电脑：D:\\in\\box')
  expect(await download()).toBe(long)

  // The order matters: the refusal comes first and must leave the long text in place, then the
  // consent replaces it with `new`.
  for (const may of [false, true]) {
    // Not awaited yet, since the upload stays open until the question is answered. `A.txt` meets
    // `a.txt` because case doesn't tell names apart on this computer, and the question names the
    // file that lies there.
    const second = upload('A.txt', 'new')
    const asked = () => transfers.replacing.snapshot().now
    await vi.waitFor(() => expect(asked()?.what.name).toBe('a.txt'))
    if (may) asked()?.what.agree()
    else asked()?.close()
    // A declined upload gives undefined and not false, hence `may || undefined`.
    expect(await second).toBe(may || undefined)
    expect(await download()).toBe(may ? 'new' : long)
  }
})

test('a file whose last answer got lost has arrived if it lies there', async () => {
  const reach = link()
  const losing = {
    ...reach,
    async commandBinary(...args: Parameters<typeof reach.commandBinary>) {
      // The piece is delivered first and the error thrown afterwards, so the computer has the
      // bytes while the sender hears nothing.
      await reach.commandBinary(...args)
      throw new UnconfirmedError('电脑端无响应')
    },
  }
  const transfers = new Transfers(losing, windows)
  expect(await transfers.upload(new File(['a'], 'a.txt'), 'D:\\in')).toBe(true)
  // With 5 << 20 = 5,242,880 bytes the same loss is a failure: the upload gives undefined and the
  // toast says why, whereas the single byte above counted as arrived.
  expect(await transfers.upload(new File(['a'.repeat(5 << 20)], 'b.txt'), 'D:\\in')).toBeUndefined()
  expect(transfers.snapshot().toast?.text).toBe('上传失败：电脑端无响应')
})

test('one transfer runs at a time, one that fails says so, and one that was left stops', async () => {
  const save = vi.fn()
  const transfers = new Transfers(link(), windows, { save, clock: new ManualClock() })
  const leave = transfers.start()
  // Left running on purpose, so that the upload in the next line begins while the download is
  // under way. That upload is dropped and not queued: the toast still tells of the download, and
  // `C:\` holds no `b.txt` at the end.
  const failing = transfers.download('C:\\missing')
  await transfers.upload(new File(['a'], 'b.txt'), 'C:\\')
  await failing
  expect(transfers.snapshot().toast?.text).toMatch(/^下载失败：/)
  // 2 ** 31 + 1 = 2,147,483,649 bytes, one more than 2 GiB. The object has no content to read, so
  // the refusal has to come from the size alone.
  const huge = { name: 'a', size: 2 ** 31 + 1 } as File
  await transfers.upload(huge, 'C:\\')
  expect(transfers.snapshot().toast?.text).toBe('文件过大（>2GB）')

  const left = transfers.download('C:\\Users\\demo\\Documents\\budget.csv')
  // Leaving comes while the download is still open. Its promise must settle all the same, or the
  // next line would hang, and nothing may be saved.
  leave()
  await left
  expect(save).not.toHaveBeenCalled()
  const folder = folderOn(windows)
  await folder.open('C:\\')
  expect(shown(folder)).toEqual(['Users'])
})

test('how a transfer ended while the phone was put away is there for whoever returns', async () => {
  // One object plays both `document` and `window`, so the event below reaches a listener on either
  // of them.
  const page = Object.assign(new EventTarget(), { visibilityState: 'hidden' })
  vi.stubGlobal('document', page)
  vi.stubGlobal('window', page)
  const clock = new ManualClock()
  const transfers = new Transfers(link(), windows, { clock })
  await transfers.download('C:\\missing')
  // A minute passes while the page is hidden and the toast is still there; once the page is
  // visible, another minute takes it away.
  await clock.advance(60_000)
  expect(transfers.snapshot().toast?.text).toMatch(/^下载失败：/)
  // Set before the event is sent, so that whoever reads the visibility on hearing it finds the new
  // value.
  page.visibilityState = 'visible'
  page.dispatchEvent(new Event('visibilitychange'))
  await clock.advance(60_000)
  expect(transfers.snapshot().toast).toBeUndefined()
})

test('only the newest folder counts, and what is typed meanwhile stays', async () => {
  // Holds the open promise of each folder under its path, so the test decides which answer comes
  // first.
  const answers = new Map<string, (listing: object) => void>()
  const folder = new RemoteFolder(
    (_, params) => new Promise((answer) => answers.set((params as { path: string }).path, answer)),
  )
  folder.begin('/home')
  const first = folder.open('/a')
  const second = folder.open('/b')
  // The newer folder is answered first. The late answer for `/a` must then change neither path nor
  // listing, nor leave `reading` set.
  answers.get('/b')!({ path: '/b', parent: '/', entries: [] })
  await second
  answers.get('/a')!({ path: '/a', parent: '/', entries: [{ name: 'old', dir: false }] })
  await first
  expect(folder.snapshot()).toMatchObject({ path: '/b', reading: undefined, listing: { path: '/b' } })

  // `begin` gives a starting path only; once a folder has been opened it no longer moves the path.
  folder.begin('/late')
  expect(folder.snapshot().path).toBe('/b')
  const third = folder.open('/c')
  // Typed while `/c` is being read: the listing becomes that of `/c`, but the text stays
  // `/c/deep`.
  folder.type('/c/deep')
  answers.get('/c')!({ path: '/c', parent: '/', entries: [] })
  await third
  expect(folder.snapshot()).toMatchObject({ path: '/c/deep', listing: { path: '/c' } })
})

test('what was typed after a folder could not be read stays when it can', async () => {
  // Only the first call fails. The answer for later calls is set further down, before `retry`.
  const list = vi.fn().mockRejectedValueOnce(new Error('电脑端无响应'))
  const folder = new RemoteFolder(list)
  await folder.open('/a')
  folder.type('/b')
  list.mockResolvedValue({ path: '/a', parent: '/', entries: [] })
  folder.retry()
  await vi.waitFor(() => expect(folder.snapshot()).toMatchObject({ path: '/b', listing: { path: '/a' } }))
  // Opening a folder on purpose does replace what was typed, unlike the retry.
  await folder.open('/a')
  expect(folder.snapshot().path).toBe('/a')
})

// A path that begins with a slash takes a slash even if a backslash occurs in a name, as in
// `/odd\name`. `C:\` already ends in its separator and gets no second one, and a drive's name is
// its whole path.
test.each([
  ['/', 'etc', '/etc'],
  ['/home/me', 'a', '/home/me/a'],
  ['/odd\\name', 'a', '/odd\\name/a'],
  ['C:\\', 'Users', 'C:\\Users'],
  ['C:\\Users', 'me', 'C:\\Users\\me'],
  ['@drives', 'D:\\', 'D:\\'],
])('in %s lies %s at %s', (path, name, whole) => expect(entryPath({ path }, name)).toBe(whole))

test('a listing with bad entries keeps the good ones; one without a path is none', () => {
  // The null and the numeric name are dropped, the two entries named `a` become one, and `b`,
  // which doesn't say that it is a folder, counts as a file. As no parent is given, the path
  // stands in for it.
  const entries = [{ name: 'a', dir: true }, null, { name: 3 }, { name: 'a', dir: true }, { name: 'b' }]
  expect(readDirectoryListing({ path: '/', entries })).toEqual({
    path: '/',
    parent: '/',
    entries: [
      { name: 'a', dir: true },
      { name: 'b', dir: false },
    ],
  })
  expect(readDirectoryListing({ entries })).toBeUndefined()
  // A trailing slash doesn't hide the last part, and the root, which has no part to name, gives
  // itself.
  expect(['/a/b/', 'C:\\x', '/'].map(pathBaseName)).toEqual(['b', 'x', '/'])
})

test('thirty favourites are kept for each computer', () => {
  // The host id is encoded in the key: `b/1` is found under `b%2F1`. Entries that aren't text are
  // left out, and a value that can't be parsed reads as an empty list.
  const store = memoryKeyValue({ 'tovra.paths.host.b%2F1': '["/x", 3]', 'tovra.paths.host.c': '{' })
  // One path too many, from `/0` upwards, so the last one has to be cut off.
  const paths = Array.from({ length: quickPathsMax + 1 }, (_, at) => `/${at}`)
  writeQuickPaths('a', paths, store)
  expect(readQuickPaths('a', store)).toEqual(paths.slice(0, quickPathsMax))
  expect([readQuickPaths('b/1', store), readQuickPaths('c', store), readQuickPaths('', store)]).toEqual([
    ['/x'],
    [],
    [],
  ])
})
