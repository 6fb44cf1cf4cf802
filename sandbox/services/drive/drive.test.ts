/*
 * Tests the drive from outside, as a phone would use it, against a running sandbox. One sandbox
 * and one connected phone serve all the tests, so files, terms and the clock carry over from one
 * to the next, and the order matters: the trash test takes a file that the upload tests left
 * behind. Orders given through sandbox.control set up what a phone can't bring about itself.
 */
import { createHash, randomBytes } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { demo } from '../../core/order.ts'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

let sandbox: Sandbox
let phone: Awaited<ReturnType<typeof TestPhone.connect>>

beforeAll(async () => {
  sandbox = await startSandbox()
  phone = await TestPhone.connect(sandbox)
})

afterAll(async () => {
  // Checked after all tests, so a fault inside the sandbox fails the run even where no single
  // answer showed it.
  expect(sandbox.faults()).toEqual([])
  phone.close()
  await sandbox.close()
})

const drive = async (query = '') => (await phone.ask('GET', `/app/drive${query}`)).body
const names = (rows: { name: string }[]) => rows.map(({ name }) => name)

/**
 * Announces a file by size and hash before any bytes are sent. Fields in more override the
 * defaults, such as the name.
 */
const offer = (bytes: Buffer, more: object = {}) => {
  const sha256 = createHash('sha256').update(bytes).digest('hex')
  const body = { name: 'a.bin', size: bytes.length, sha256, ...more }
  return phone.ask('POST', '/app/drive/upload/init', body)
}

test('the demo account finds a drive in use, and reads a file without its token', async () => {
  // A connection of its own, as the shared phone belongs to another account.
  const own = await TestPhone.connect(sandbox, demo)
  const { files, folders, quota, trashCount } = (await own.ask('GET', '/app/drive')).body
  expect(names(files)).toContain('湖滨店开业全程.mp4')
  expect(trashCount).toBe(4)
  expect(quota.used).toBeLessThan(quota.limit)
  const minutes = folders.find(({ name }: { name: string }) => name === '会议记录')
  const page = (await own.ask('GET', `/app/drive?folder=${minutes.id}`)).body
  const rest = (await own.ask('GET', `/app/drive?folder=${minutes.id}&offset=${page.files.length}`)).body
  // The first page says that there is more, the second that there isn't, and together they hold
  // all 52 files.
  expect([page.hasMore, rest.hasMore, page.files.length + rest.files.length]).toEqual([true, false, 52])

  const picture = files.find(({ image }: { image: boolean }) => image)
  const { url } = (await own.ask('GET', `/app/drive/file/${picture.id}/url?thumb=1`)).body
  // A plain fetch without the phone's sign-in: the address alone has to open the file.
  const signed = await fetch(url)
  // The whole picture comes back, even though a thumbnail was asked for.
  expect((await signed.arrayBuffer()).byteLength).toBe(picture.size)
  own.close()
})

test('a file arrives in chunks, goes on after a break, and is known afterwards', async () => {
  // Chunks of 1000 bytes cut the 2500 into three: 1000, 1000 and 500.
  sandbox.control({ action: 'driveTerms', account: phone.account, chunkBytes: 1000 })
  const bytes = randomBytes(2500)
  const send = (uploadId: string, seq: number) => {
    const chunk = bytes.subarray(seq * 1000, (seq + 1) * 1000)
    return phone.ask('POST', `/app/drive/upload/bin?uploadId=${uploadId}&seq=${seq}`, chunk)
  }
  const first = (await offer(bytes)).body
  // The middle chunk goes first, which shows that binary chunks may arrive in any order.
  await send(first.uploadId, 1)
  // Offering the same bytes again stands for a phone that comes back after a break. Chunk 1 is
  // still counted, so only 0 and 2 are missing.
  const { uploadId } = (await offer(bytes)).body
  const missing = async () =>
    (await phone.ask('GET', `/app/drive/upload/bin-status?uploadId=${uploadId}`)).body.missing
  expect(await missing()).toEqual([0, 2])
  const complete = () => phone.ask('POST', '/app/drive/upload/complete', { uploadId: `${uploadId}` })
  // Too early: two chunks haven't arrived.
  expect((await complete()).status).toBe(409)
  await send(uploadId, 0)
  await send(uploadId, 2)
  expect((await complete()).status).toBe(200)
  // Completing twice succeeds both times, so a phone that lost the first answer can simply ask
  // again.
  expect((await complete()).status).toBe(200)
  // Size and hash are known by now, so another name for the same bytes needs no upload.
  expect((await offer(bytes, { name: 'b.bin' })).body).toEqual({ instant: true })
  expect(names((await drive()).files).sort()).toEqual(['a.bin', 'b.bin'])
})

test('an old relay takes base64 in order and says where it stands', async () => {
  sandbox.control({ action: 'driveTerms', account: phone.account, binary: false })
  // Seven bytes more than one chunk of 3 << 20, so that a short second chunk follows a full one.
  const bytes = randomBytes((3 << 20) + 7)
  const { bin, uploadId } = (await offer(bytes, { name: 'old.bin' })).body
  expect(bin).toBeUndefined()
  const send = (seq: number) => {
    const chunk = bytes.subarray(seq * (3 << 20), (seq + 1) * (3 << 20)).toString('base64')
    return phone.ask('POST', '/app/drive/upload/chunk', { uploadId: `${uploadId}`, seq, bytes: chunk })
  }
  await send(0)
  // Chunk 0 for the second time is out of order here. The refusal names the next chunk and the
  // bytes received, from which a phone can go on.
  expect(await send(0)).toMatchObject({ status: 409, body: { code: 'gap', nextSeq: 1, received: 3 << 20 } })
  await send(1)
  const done = await phone.ask('POST', '/app/drive/upload/complete', { uploadId: `${uploadId}` })
  expect(done.status).toBe(200)
})

test('what is deleted waits in the trash with all that it holds', async () => {
  const { id } = (await phone.ask('POST', '/app/drive/folders', { name: '旧的' })).body
  const [file] = (await drive()).files
  await phone.ask('POST', `/app/drive/file/${file.id}`, { folder: id })
  await phone.ask('DELETE', `/app/drive/folders/${id}`)
  // The file wasn't deleted itself, but it lies in a deleted folder, and so the search doesn't
  // find it.
  expect(names((await drive(`?q=${file.name}`)).files)).toEqual([])
  const trash = (await phone.ask('GET', '/app/drive/trash')).body
  // The trash lists what was deleted, not what lies inside it, so the folder appears without its
  // file.
  expect([names(trash.folders), trash.files]).toEqual([['旧的'], []])
  await phone.ask('POST', `/app/drive/folders/${id}/restore`)
  expect(names((await drive(`?folder=${id}`)).files)).toEqual([file.name])

  await phone.ask('DELETE', `/app/drive/folders/${id}`)
  // Seven days is exactly how long the trash keeps things. The folder was deleted a moment before,
  // so its time is up and the next look at the drive removes it.
  sandbox.world.clock.ahead = 7 * 86_400_000
  expect((await drive()).trashCount).toBe(0)
  // The clock belongs to the shared sandbox and has to be back for the tests that follow.
  sandbox.world.clock.ahead = 0
})

test('a group shares files, which only their owners and its admins change', async () => {
  const { conv } = sandbox.control({ action: 'busyDrive', account: phone.account }) as { conv: string }
  const group = `/app/drive/group/${encodeURIComponent(conv)}`
  const list = async () => (await phone.ask('GET', group)).body
  const { files, manage, quota } = await list()
  expect(manage).toBe(false)
  expect(quota.used).toBeGreaterThan(0)
  const others = files.find(({ addedBy }: { addedBy: string }) => addedBy === 'lin' || addedBy === 'Lin')
  // The account neither added this file nor manages the group.
  expect((await phone.ask('DELETE', `${group}/file/${others.id}`)).status).toBe(403)
  const save = async () => (await phone.ask('POST', `${group}/file/${others.id}/save`)).body
  // The second save finds the copy that the first one made, and says so instead of adding another.
  expect([await save(), await save()]).toEqual([{}, { duplicate: true }])

  const photos = (await drive()).folders.find(({ name }: { name: string }) => name === '门店照片')
  const share = (id: string) => phone.ask('POST', `/app/drive/file/${id}/share`, { conv })
  // Starts listening before the share, or the event could pass unheard.
  const told = phone.next('drive')
  expect((await share(photos.id)).body).toEqual({ files: 6 })
  expect(await told).toMatchObject({ event: 'changed', conv })
  const shared = (await list()).folders.find(({ name }: { name: string }) => name === '门店照片')
  expect(shared).toMatchObject({ origin: 'share', addedBy: phone.account })
  // Whoever shared a folder may take it out again, though manage is false for them.
  expect((await phone.ask('DELETE', `${group}/folder/${shared.id}`)).status).toBe(204)

  sandbox.control({
    action: 'hinder',
    account: phone.account,
    request: 'POST /app/drive/file/:id/share',
    error: '群空间不足',
  })
  // The hindrance holds for one request: the same share goes through right afterwards.
  expect(await share(photos.id)).toMatchObject({ status: 403, body: { error: '群空间不足' } })
  expect((await share(photos.id)).status).toBe(200)
})
