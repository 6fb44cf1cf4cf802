/*
 * Plays whole visits to a drive against the sandbox relay, from the list through the selection and
 * the actions to the notice on the desk. `open()` gives the parts of one visit to the own drive,
 * `open(conv)` those of a group's. Time moves only by `clock.advance`. `answerNext` swaps the
 * answer to the next matching request, and its `done` tells how often the relay carries that
 * request out all the same. So a test can tell a request that never arrived from one whose answer
 * got lost.
 */
import { expect, test, vi } from 'vitest'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { SharedPhotos } from '../uploads/SharedPhotos.ts'
import { driveOwner } from './testDrive.ts'

const relay = testPhone(startSandbox)
/**
 * It has no status, unlike the refusals with 413 or 404 further down, so it leaves open whether
 * the relay did anything.
 */
const lost = { error: '网络错误' }

test('a folder that a search has found opens by itself, one step below the root', async () => {
  const { asked, open } = await driveOwner(relay)
  const { clock, folder, listing, names } = open()
  await listing.loadDriveListing()
  // Puts a folder into the path first, so that the end of the test can show that the found folder
  // replaces it and isn't appended to it.
  listing.openFolder(folder('合同'))
  listing.type('门店')
  listing.search(' 门店')
  // The pause is 300 ms: after 299 nothing is searched for, and one more sets the trimmed query.
  // `found` stays empty until the answer, as the rows in sight are still those of the folder.
  await clock.advance(299)
  expect(listing.snapshot().query).toBe('')
  await clock.advance(1)
  expect(listing.snapshot()).toMatchObject({ query: '门店', found: '' })
  await vi.waitFor(() => expect(names()).toEqual(['门店照片/', '门店租约/', '五月门店月报.docx']))
  expect(listing.snapshot().found).toBe('门店')

  listing.openFolder(folder('门店照片'))
  await vi.waitFor(() => expect(names()).toHaveLength(6))
  expect(asked().at(-1)).toMatch(/\?folder=[\w-]+$/)
  expect(listing.snapshot()).toMatchObject({ path: [{ name: '门店照片' }], query: '', searchText: '' })
  // The first step cuts the path from one folder to none, the second finds nothing left to leave.
  expect([listing.goBack(), listing.goBack()]).toEqual([true, false])
})

test('the root of the last visit is there at once, and what comes for a place that was left is dropped', async () => {
  const { ask, open, real, store } = await driveOwner(relay)
  const first = open()
  await first.listing.loadDriveListing()
  expect(store.keys()).toHaveLength(1)

  const { folder, listing, names } = open()
  // The second visit shares the store with the first and hasn't asked for anything yet, so names
  // and trash count come from the saved copy.
  expect(names()).toEqual(first.names())
  expect(listing.snapshot()).toMatchObject({ isKnown: true, trashCount: 4 })
  let answer = () => {}
  // Holds back the next question, which is the one for the folder. It has to be in place before
  // `openFolder`, since that asks at once.
  ask.mockImplementationOnce(async (...question) => {
    await new Promise<void>((resolve) => {
      answer = resolve
    })
    return real.ask(...question)
  })
  listing.openFolder(folder('会议记录'))
  const late = ask.mock.results.at(-1)!.value
  expect(names()).toEqual([])
  // Going back asks for a first page again and so raises the generation. The folder's answer, let
  // through on the next line, belongs to an older one and must not fill the root.
  listing.cutPath(0)
  answer()
  await late
  await vi.waitFor(() => expect(listing.files.snapshot().isLoading).toBe(false))
  expect(names()).toEqual(first.names())
})

test('further pages come one at a time, and a failed one can be asked for again', async () => {
  const { answerNext, open } = await driveOwner(relay)
  const { folder, listing, names } = open()
  await listing.loadDriveListing()
  listing.openFolder(folder('会议记录'))
  await vi.waitFor(() => expect(names()).toHaveLength(40))
  // The first page brought 40 files, so the second is asked for with `offset=40`. Its failure
  // keeps the rows and leaves `more` true, or there would be nothing to try again.
  answerNext('GET', 'offset=40', lost)
  await listing.files.loadMore()
  expect(listing.files.snapshot()).toMatchObject({ error: '网络错误', more: true })
  // Both ask for the same second page at the same moment. The folder holds 52 files: 40 from the
  // first page and 12 from this one.
  await Promise.all([listing.files.retry(), listing.files.loadMore()])
  expect(new Set(names()).size).toBe(52)
  expect(listing.files.snapshot()).toMatchObject({ error: '', more: false })
})

test('whoever has read on in a folder stays there when something is deleted', async () => {
  const { open } = await driveOwner(relay)
  const { actions, folder, listing, names } = open()
  await listing.loadDriveListing()
  listing.openFolder(folder('会议记录'))
  await vi.waitFor(() => expect(names()).toHaveLength(40))
  await listing.files.loadMore()
  const read = names()
  // Row 45 lies on the second page. A reload that stopped after the first would throw the reader
  // back to 40 rows, while here the other 51 stay in their order.
  await actions.deleteDriveFile(listing.files.snapshot().rows[45]!)
  expect(names()).toEqual(read.toSpliced(45, 1))
})

test('the trash has no further pages, whatever the relay says', async () => {
  const { ask, open, real } = await driveOwner(relay)
  const { listing, names } = open()
  // The real trash is passed on with `hasMore` set. `DriveListing` offers a next page in the files
  // tab alone, because the trash would give the same rows again.
  ask.mockImplementationOnce(async (...question) => {
    const answer = await real.ask(...question)
    return answer?.ok ? { ok: { ...answer.ok, hasMore: true } } : answer
  })
  listing.openTab('trash')
  await vi.waitFor(() => expect(names()).toContain('四月草稿.md'))
  expect(listing.files.snapshot().more).toBe(false)
})

test('what has gone leaves a list that lags behind its news', async () => {
  const { ask, open, push, real } = await driveOwner(relay)
  const { clock, listing, names } = open()
  const stop = listing.subscribe(() => {})
  await vi.waitFor(() => expect(names().length).toBeGreaterThan(0))
  await clock.advance(1000)
  const before = names()
  // Taken before the deletion and given out after it, this plays a relay whose list hasn't caught
  // up with its own news.
  const old = await real.ask('GET', '/app/drive', { as: 'oa' })
  const [file] = listing.files.snapshot().rows
  await real.ask('DELETE', `/app/drive/file/${file!.id}`, { as: 'oa' })
  ask.mockImplementationOnce(async () => old)
  push({ conv: '' })
  await clock.advance(1000)
  expect(names()).toEqual(before)
  // The look right after the news got the old list. A later one, without further news, has to
  // bring the right one.
  await clock.advance(4000)
  await vi.waitFor(() => expect(names()).toHaveLength(before.length - 1))
  stop()
})

test('news are heard from the own drive, or from the group that is shown', async () => {
  const { ask, conv, open, push } = await driveOwner(relay)
  const [own, group] = [open(), open(conv)]
  const stops = [own.listing.subscribe(() => {}), group.listing.subscribe(() => {})]
  const paths = async () => {
    await Promise.all([own.clock.advance(500), group.clock.advance(500)])
    // The product is above zero when both lists have rows, so one wait covers the two.
    await vi.waitFor(() => expect(own.names().length * group.names().length).toBeGreaterThan(0))
    await Promise.all([own.clock.advance(500), group.clock.advance(500)])
    const asked = ask.mock.calls.map(([, path]) => decodeURIComponent(path))
    // Forgets the questions so far, so that the next call returns just what the news in between
    // have caused.
    ask.mockClear()
    return asked
  }
  expect(await paths()).toHaveLength(2)
  // An empty `conv` means the own drive: the listing turns it into `undefined` before it compares.
  // The id `another` below fits neither listing, so nobody asks.
  push({ conv: '' })
  expect(await paths()).toEqual(['/app/drive'])
  push({ conv })
  expect(await paths()).toEqual([`/app/drive/group/${conv}`])
  push({ conv: 'another' })
  expect(await paths()).toEqual([])
  for (const stop of stops) stop()
})

test('what can’t be deleted of a selection stays selected and is named, though the list has moved on', async () => {
  const { answerNext, open } = await driveOwner(relay)
  const { actions, clock, desk, file, listing, names, selection } = open()
  await listing.loadDriveListing()
  const chosen = ['宝石山.png', '销售额.xlsx', 'Emma 的图标.zip'].map(file)
  selection.begin()
  for (const one of chosen) selection.toggle(one)
  // Empties the list under the selection. The deletion still works, because the selection holds
  // the files themselves and doesn't look them up in the list.
  listing.files.edit(() => [])
  answerNext('DELETE', chosen[1]!.id, lost)
  await actions.deleteSelectedDriveFiles()
  expect(selection.snapshot()).toMatchObject({ isSelecting: true, files: [{ name: '销售额.xlsx' }] })
  // A passing notice goes after 4 seconds in sight. This one names a failure and must still be
  // there after a minute.
  await clock.advance(60_000)
  expect(desk.snapshot().notice).toBe('销售额.xlsx: 网络错误')
  expect(names()).not.toContain('宝石山.png')

  // Only the file that failed is still selected, so this run deals with that one alone and then
  // ends the selection.
  await actions.deleteSelectedDriveFiles()
  expect(selection.snapshot()).toMatchObject({ isSelecting: false, files: [] })
  expect(desk.snapshot().notice).toBe('')
})

test('whoever ends the selection stops what is done with it, and is told how far it went', async () => {
  const { ask, open, real } = await driveOwner(relay)
  const { actions, desk, file, listing, names, selection } = open()
  await listing.loadDriveListing()
  const chosen = ['宝石山.png', '销售额.xlsx', 'Emma 的图标.zip'].map(file)
  selection.begin()
  for (const one of chosen) selection.toggle(one)
  ask.mockImplementation((method, ...question) => {
    // Three files are selected just at the first deletion. The old selection ends there and a new
    // one with a single file begins, so the condition doesn't hold again.
    if (method === 'DELETE' && selection.snapshot().files.length === 3) {
      selection.end()
      selection.begin()
      selection.toggle(chosen[2]!)
    }
    return real.ask(method, ...question)
  })
  await actions.deleteSelectedDriveFiles()
  // The first deletion was already on its way and counts as done; the other two are not begun. The
  // work notices the end by a counter that `begin` leaves alone, so the new selection can't pass
  // for the old one.
  expect(desk.snapshot().notice).toBe('已停止:删除了 1 个文件,还有 2 个没有删除')
  expect(selection.snapshot()).toMatchObject({ isSelecting: true, isBusy: false, files: [chosen[2]] })
  expect(names()).toEqual(expect.arrayContaining(['销售额.xlsx', 'Emma 的图标.zip']))
})

test('of three files for a group the refused one is named', async () => {
  const { answerNext, conv, open } = await driveOwner(relay)
  const { actions, desk, file, listing, selection } = open()
  await listing.loadDriveListing()
  const chosen = ['五月门店月报.docx', '销售额.xlsx', 'Emma 的图标.zip'].map(file)
  selection.begin()
  for (const one of chosen) selection.toggle(one)
  answerNext('POST', chosen[0]!.id, { error: '群空间不足', status: 413 })
  await actions.shareSelection(conv)
  expect(desk.snapshot().notice).toBe('五月门店月报.docx: 群空间不足')
  // Two files went through the first time and left the selection, so the second try shares one and
  // says so.
  await actions.shareSelection(conv)
  expect(desk.snapshot().notice).toBe('已分享 1 个文件到群')
  expect(selection.snapshot().isSelecting).toBe(false)
})

test('no file waits for a photo that goes to a group by way of the phone', async () => {
  const { asked, conv, open } = await driveOwner(relay)
  const { actions, file, listing, selection } = open()
  await listing.loadDriveListing()
  const [photo, sheet] = ['宝石山.png', '销售额.xlsx'].map(file)
  selection.begin()
  for (const one of [photo!, sheet!]) selection.toggle(one)
  await actions.shareSelection(conv)
  // The photo was chosen first, yet the first request that names either file has to be the one for
  // the table.
  const first = asked().find((request) => request.includes(photo!.id) || request.includes(sheet!.id))
  expect(first).toBe(`POST /app/drive/file/${sheet!.id}/share`)
})

test('whoever dismisses the card of a photo that can’t leave for a group still shares the others', async () => {
  const { conv, open } = await driveOwner(relay)
  const { actions, desk, file, folder, listing, names, selection } = open()
  await listing.loadDriveListing()
  listing.openFolder(folder('门店照片'))
  await vi.waitFor(() => expect(names()).toHaveLength(6))
  selection.begin()
  for (const shop of ['湖滨', '武林', '西溪']) selection.toggle(file(`${shop}店门头.png`))
  const share = vi.spyOn(SharedPhotos.prototype, 'share').mockResolvedValue({ ok: {} })
  // The single answers are used up before the standing one: shared, dismissed, shared. A dismissed
  // card gives `undefined`, which is no failure: the notice counts two files, names none, and the
  // selection ends.
  share.mockResolvedValueOnce({ ok: {} }).mockResolvedValueOnce(undefined)
  await actions.shareSelection(conv)
  share.mockRestore()
  expect(desk.snapshot().notice).toBe('已分享 2 个文件到群')
  expect(selection.snapshot().isSelecting).toBe(false)
})

test('a folder is made and shared once, though the first answer got lost', async () => {
  const { answerNext, conv, open } = await driveOwner(relay)
  const { actions, desk, folder, listing, names } = open()
  await listing.loadDriveListing()
  answerNext('POST', '/folders', lost, { done: 1 })
  expect(await actions.submitDriveNameDialog(' 旅行 ')).toBeUndefined()
  expect(await actions.submitDriveNameDialog('旅行')).toBeUndefined()
  // Two submissions make two folders, as the drive allows a name twice. A third would mean that
  // the lost answer led to the same folder being made again.
  await vi.waitFor(() => expect(names().filter((name) => name === '旅行/')).toHaveLength(2))

  const group = open(conv)
  answerNext('POST', '/share', lost, { done: 1 })
  await actions.shareDriveItemToGroup(folder('门店照片'), conv)
  await group.listing.loadDriveListing()
  expect(group.names().filter((name) => name === '门店照片/')).toHaveLength(1)
  await actions.shareDriveItemToGroup(folder('合同'), conv)
  expect(desk.snapshot().notice).toBe('整个文件夹已分享到群文件 (1 个文件)')
})

test('a file that was copied although the answer got lost is said to be there', async () => {
  const { answerNext, conv, open } = await driveOwner(relay)
  const [own, group] = [open(), open(conv)]
  await Promise.all([own.listing.loadDriveListing(), group.listing.loadDriveListing()])
  await group.actions.saveToOwnDrive(group.file('保险单.pdf'))
  expect(group.desk.snapshot().notice).toBe('已转存到我的云盘')
  answerNext('POST', '/save', lost, { done: 1 })
  // The copy was made before the answer got lost. All that can be told afterwards is that the file
  // is there, so the notice says this and doesn't claim a fresh copy.
  await group.actions.saveToOwnDrive(group.file('集合地点.png'))
  expect(group.desk.snapshot().notice).toBe('我的云盘里已有这个文件')
  answerNext('POST', '/share', lost, { done: 1 })
  await own.actions.shareDriveItemToGroup(own.file('销售额.xlsx'), conv)
  expect(own.desk.snapshot().notice).toBe('群里已有同名同内容的文件')
})

test.each([
  ['a film', '湖滨店开业全程.mp4', 1],
  ['a folder with photos', '门店照片', 1],
  ['a folder with papers', '会议记录', 0],
  ['a table', '销售额.xlsx', 0],
])('whoever shares %s hears first if the group may see where it was taken', async (_, name, questions) => {
  const { asked, conv, open } = await driveOwner(relay)
  const { actions, confirm, file, folder, listing } = open()
  await listing.loadDriveListing()
  confirm.mockResolvedValue(false)
  await actions.shareDriveItemToGroup(folder(name) ?? file(name), conv)
  expect(confirm).toHaveBeenCalledTimes(questions)
  // The question is answered with no, so where one is asked no share request may go out (1 - 1 =
  // 0). Where none is asked, one goes out (1 - 0 = 1).
  expect(asked().filter((request) => request.endsWith('/share'))).toHaveLength(1 - questions)
})

test('a new name whose answer got lost is told from one that never arrived', async () => {
  const { answerNext, open } = await driveOwner(relay)
  const { actions, file, listing, names } = open()
  await listing.loadDriveListing()
  const [name = ''] = listing.files.snapshot().rows.map(({ name }) => name)
  const rename = () => actions.submitDriveNameDialog('计划.md', file(name))
  // Here the relay doesn't rename anything, so the dialog gets the error to show. The second time
  // it does, and `undefined` tells the dialog that all went well.
  answerNext('POST', '/app/drive/file/', { error: '网络错误' })
  expect(await rename()).toBe('网络错误')
  answerNext('POST', '/app/drive/file/', { error: '网络错误' }, { done: 1 })
  expect(await rename()).toBeUndefined()
  expect(names()).toContain('计划.md')
})

test.each([
  ['deleted', 'DELETE', '已移入回收站(7 天内可恢复)'],
  ['moved', 'POST', '已移动'],
])('a file that was %s although the answer got lost is said to be', async (_, method, success) => {
  const { answerNext, open } = await driveOwner(relay)
  const { actions, desk, file, folder, listing, names } = open()
  await listing.loadDriveListing()
  const [picture, target] = [file('宝石山.png'), folder('合同').id]
  const act = () =>
    method === 'DELETE' ? actions.deleteDriveFile(picture) : actions.moveFile(picture, target)
  // The same answer twice, first with nothing done and then with the file really gone. The notice
  // has to follow what the list shows afterwards, not the answer.
  answerNext(method, '/app/drive/file/', lost)
  await act()
  expect(desk.snapshot().notice).toBe('网络错误')
  answerNext(method, '/app/drive/file/', lost, { done: 1 })
  await act()
  expect(desk.snapshot().notice).toBe(success)
  await vi.waitFor(() => expect(names()).not.toContain('宝石山.png'))
})

test('what may have left a place is looked for there, wherever the user is by then', async () => {
  const { answerNext, open } = await driveOwner(relay)
  const { actions, desk, file, folder, listing, names } = open()
  await listing.loadDriveListing()
  const [picture, target] = [file('宝石山.png'), folder('合同')]
  for (const [done, notice] of [
    [0, '网络错误'],
    [1, '已移入回收站(7 天内可恢复)'],
  ] as const) {
    answerNext('DELETE', picture.id, lost, { done })
    // Not awaited yet: the user walks into another folder while the deletion runs. The picture
    // isn't in that folder either way, so looking there would report a success even when nothing
    // was deleted.
    const deleting = actions.deleteDriveFile(picture)
    listing.openFolder(target)
    await deleting
    expect(desk.snapshot().notice).toBe(notice)
    listing.cutPath(0)
  }

  await listing.loadDriveListing()
  listing.openFolder(folder('会议记录'))
  await vi.waitFor(() => expect(names()).toHaveLength(40))
  await listing.files.loadMore()
  // Nothing is deleted here, and row 45 comes with the page at offset 40. `lookout` reads on as
  // far as the list had been read, 52 rows, and finds it. Stopping after the first 40 would take
  // the file for gone.
  answerNext('DELETE', '/app/drive/file/', lost)
  await actions.deleteDriveFile(listing.files.snapshot().rows[45]!)
  expect(desk.snapshot().notice).toBe('网络错误')
})

test('a search that still finds a file tells that it was moved, though the answer got lost', async () => {
  const { answerNext, open } = await driveOwner(relay)
  const { actions, clock, desk, file, folder, listing, names } = open()
  await listing.loadDriveListing()
  const target = folder('合同').id
  listing.search('宝石')
  await clock.advance(300)
  await vi.waitFor(() => expect(names()).toEqual(['宝石山.png']))
  answerNext('POST', '/app/drive/file/', lost, { done: 1 })
  // The search finds the file before and after the move, so its id alone proves nothing. `lookout`
  // compares the folder too: it was at the root and now has the target's id.
  await actions.moveFile(file('宝石山.png'), target)
  expect(desk.snapshot().notice).toBe('已移动')
})

test('of what a browser asks for twice nothing is deleted by a guess', async () => {
  const { answerNext, asked, open } = await driveOwner(relay)
  const { actions, desk, file, listing, names } = open()
  await listing.loadDriveListing()
  // The relay makes the folder twice for one submission. Both stay, since the second might as well
  // be somebody's own.
  answerNext('POST', '/folders', { ok: {} }, { done: 2 })
  await actions.submitDriveNameDialog('旅行')
  await vi.waitFor(() => expect(names().filter((name) => name === '旅行/')).toHaveLength(2))
  expect(asked().filter((request) => request.startsWith('DELETE'))).toEqual([])

  // The deletion is done, but the answer says that there is no such file, as a repeated request
  // would hear. It counts as deleted because it has left the list.
  answerNext('DELETE', '/app/drive/file/', { error: '文件不存在', status: 404 }, { done: 1 })
  await actions.deleteDriveFile(file('宝石山.png'))
  expect(desk.snapshot().notice).toBe('已移入回收站(7 天内可恢复)')

  listing.openTab('trash')
  await vi.waitFor(() => expect(names()).toContain('四月草稿.md'))
  const unknown = { error: '回收站里没有它', status: 404 }
  const draft = file('四月草稿.md')
  // Nothing is restored this time, so the file is still in the trash and the refusal is told. With
  // `done: 1` below the same refusal comes after it has left, and no error is shown.
  answerNext('POST', '/restore', unknown)
  await actions.restoreFile(draft)
  expect(desk.snapshot().notice).toBe('回收站里没有它')
  answerNext('POST', '/restore', unknown, { done: 1 })
  await actions.restoreFile(draft)
  expect(desk.snapshot().notice).toBe('')
  await vi.waitFor(() => expect(names()).not.toContain('四月草稿.md'))
})

test('the own drive deletes without a question, since its trash gives things back', async () => {
  const { open } = await driveOwner(relay)
  const { actions, confirm, desk, file, folder, listing, names, said } = open()
  await listing.loadDriveListing()
  // While somebody listens, the drive counts as in sight and the notice stays on the desk. After
  // `leave()` the visit has ended, and the next notice is also said elsewhere.
  const leave = desk.subscribe(() => {})
  await actions.deleteDriveFile(file('宝石山.png'))
  expect(desk.snapshot().notice).toBe('已移入回收站(7 天内可恢复)')
  expect(said).not.toHaveBeenCalled()
  leave()
  await actions.deleteDriveFile(file('销售额.xlsx'))
  expect(said).toHaveBeenCalledExactlyOnceWith('已移入回收站(7 天内可恢复)')
  expect(confirm).not.toHaveBeenCalled()

  listing.openTab('trash')
  await vi.waitFor(() => expect(names()).toContain('宝石山.png'))
  await actions.restoreFile(file('宝石山.png'))
  await actions.restoreFolder(folder('2024 年活动'))
  // Deleting from the trash is for good and so asks first. A no leaves the draft where it is, and
  // the second try goes through.
  confirm.mockResolvedValueOnce(false)
  await actions.deleteDriveFile(file('四月草稿.md'))
  expect(names()).toContain('四月草稿.md')
  await actions.deleteDriveFile(file('四月草稿.md'))
  // The table deleted above is here too, while the restored picture and the draft are not. Both
  // sides are sorted, as the order doesn't matter here.
  expect(names().sort()).toEqual(['废片 01.mov', '旧灯箱设计.png', '销售额.xlsx'].sort())
  expect(confirm.mock.lastCall?.[0]).toMatchObject({ title: '彻底删除「四月草稿.md」?', danger: true })

  listing.openTab('files')
  await vi.waitFor(() => expect(names()).toEqual(expect.arrayContaining(['宝石山.png', '2024 年活动/'])))
})

test.each(['own', 'group'])(
  'a file moves to another folder and back to the root: %s drive',
  async (which) => {
    const { conv, open } = await driveOwner(relay)
    const { actions, desk, file, folder, listing, names } = open(which === 'own' ? undefined : conv)
    await listing.loadDriveListing()
    const [name, target] =
      which === 'own' ? ['销售额.xlsx', folder('合同')] : ['装备清单.xlsx', folder('路线')]
    await actions.moveFile(file(name), target.id)
    expect(desk.snapshot().notice).toBe('已移动')
    await vi.waitFor(() => expect(names()).not.toContain(name))
    listing.openFolder(target)
    // Waits for the row inside the target, whose `folder` must be the target's id; the next move
    // starts from this fresh row.
    await vi.waitFor(() => expect(file(name).folder).toBe(target.id))
    // No target means the root.
    await actions.moveFile(file(name), undefined)
    listing.cutPath(0)
    await vi.waitFor(() => expect(file(name)).toBeDefined())
  },
)
