/*
 * Checks the picker's options from preset to wording: what a selection refuses and what the user
 * reads about it, how loose options are completed, and the checks on size and format before
 * sending. Most picking tests go through a real `SelectionStore` built from a preset, so presets,
 * limits and texts are covered together. The expected texts are Chinese, which is why the locale
 * is set before anything runs.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'
import { countSuffix, selectionCap } from './limits.ts'
import {
  adjustOptionsForPlatform,
  normalizePickerOptions,
  type PickerEntry,
  pickerPreset,
} from './pickerOptions.ts'
import { SelectionStore } from './SelectionStore.ts'
import { checkImageBatch, checkVideoExport } from './sizeChecks.ts'
import { failureBadge, limitText, thumbFailureText } from './texts.ts'

beforeAll(() => setLocale('zh'))

const photo = (id: string): LibraryItem => ({ id, kind: 'image' })
const video = (id: string, more: Partial<LibraryItem> = {}): LibraryItem => ({ id, kind: 'video', ...more })

/**
 * `staged` stands for items that the caller already holds, so a store can start out partly or
 * wholly full.
 */
const storeFor = (entry: PickerEntry, staged = 0) =>
  new SelectionStore(normalizePickerOptions(pickerPreset(entry, { staged })))

/** What is said of the last of the items when all are picked in turn. */
function refusalOf(store: SelectionStore, items: readonly LibraryItem[]) {
  const reasons = items.map((item) => store.add(item))
  const last = reasons.pop()
  // Every item before the last must have been accepted; otherwise a row could pass with a refusal
  // that came too early.
  expect(reasons.filter(Boolean)).toEqual([])
  return last && limitText(last, store.options.fullHint)
}

/**
 * Ids are built from the name of the function, such as photo-0 and video-0, so lists of both kinds
 * can be joined without clashes.
 */
const several = (count: number, make: (id: string) => LibraryItem) =>
  Array.from({ length: count }, (_, at) => make(`${make.name}-${at}`))

describe('picking', () => {
  // The third column is picked in turn and the text belongs to its last item. With 4 staged of 5,
  // one picture fits and the second doesn't; with 9 staged nothing fits, and the text still names
  // 5. An unknown video type passes where .mkv is refused. In the last row both the number and the
  // size are exceeded, and the number is what gets told.
  test.each<[PickerEntry, number, LibraryItem[], string | undefined]>([
    ['ai', 4, [photo('a')], undefined],
    ['ai', 4, [photo('a'), photo('b')], '一条消息最多 5 张图片,请分批发送'],
    ['ai', 9, [photo('a')], '一条消息最多 5 张图片,请分批发送'],
    ['ask', 0, several(3, photo), '一个回答最多 2 张图片'],
    ['ai', 0, [video('a')], '这里只能选图片'],
    ['aiVideo', 0, [photo('a')], '这里只能选视频'],
    ['aiVideo', 0, [video('a', { mime: 'video/x-matroska' })], '这个视频格式(.mkv)AI 看不了'],
    ['aiVideo', 0, [video('a', { mime: 'video/strange' })], undefined],
    ['moments', 1, [video('a')], '已选了图片,视频要单独发一条动态'],
    ['moments', 0, [photo('b'), video('a')], '已选了图片,视频要单独发一条动态'],
    ['moments', 0, [video('a'), photo('b')], '一条动态只能发一段视频'],
    ['im', 0, [...several(5, video), photo('a')], undefined],
    ['im', 0, several(6, video), '视频一次最多 5 个'],
    ['im', 0, [video('a', { size: 4 * 1024 ** 3 })], '这个视频有 4 GB,单个最多 3 GB'],
    ['im', 0, [...several(5, video), video('a', { size: 4 * 1024 ** 3 })], '视频一次最多 5 个'],
  ])('from "%s" with %d staged: %j', (entry, staged, items, text) =>
    expect(refusalOf(storeFor(entry, staged), items)).toBe(text),
  )

  test('cells know their place, and that nothing more fits', () => {
    const store = storeFor('ask')
    const [a, b, c] = several(3, photo) as [LibraryItem, LibraryItem, LibraryItem]
    for (const item of [a, b]) store.add(item)
    const marks = () =>
      [a, b, c].map((item) => `${store.placeOf(item.id)}${store.isBarred(item) ? ' barred' : ''}`)
    // 'ask' takes two pictures, so the third is barred, but the picked ones aren't, even though
    // the selection is full.
    expect(marks()).toEqual(['1', '2', '0 barred'])
    const before = store.snapshot()
    expect(store.remove([c.id])).toBe(0)
    // Removing what isn't picked must keep the very same state object, so no change is made for
    // nothing.
    expect(store.snapshot()).toBe(before)
    expect(store.remove([a.id])).toBe(1)
    // Places close up: b moves from 2 to 1 when a goes, and c can be picked again.
    expect(marks()).toEqual(['0', '1', '0'])
  })

  // An empty selection has no suffix. For 'moments' the picked video makes the cap 1, whereas 'im'
  // and 'aiVideo' have no cap that is worth showing.
  test.each<[PickerEntry, LibraryItem[], string]>([
    ['ai', [], ''],
    ['ai', several(2, photo), '(2/5)'],
    ['im', several(2, photo), '(2)'],
    ['moments', [video('a')], '(1/1)'],
    ['aiVideo', several(3, video), '(3)'],
  ])('the button of "%s" counts %j as %s', (entry, items, label) => {
    const store = storeFor(entry)
    for (const item of items) store.add(item)
    const state = store.snapshot()
    expect(countSuffix(state.order.length, selectionCap(state, store.options))).toBe(label)
  })
})

test('loose options become whole ones', () => {
  // Deliberately poor numbers: a fraction is cut down, 2.7 to 2, and NaN becomes 0, which allows
  // no pictures.
  const given = {
    entry: 'x',
    kinds: 'image',
    confirm: '',
    fullHint: '',
    maxVideo: 2.7,
    maxImage: Number.NaN,
  } as const
  expect(normalizePickerOptions(given)).toMatchObject({
    maxImage: 0,
    maxVideo: 2,
    original: 'hide',
    prepare: 'after-close',
  })
  // `single` overrules both numbers, even the 0 that NaN would have become, and moves the
  // preparing into the page.
  expect(normalizePickerOptions({ ...given, single: true })).toMatchObject({
    maxImage: 1,
    maxVideo: 1,
    prepare: 'in-page',
  })
})

test('a phone that converts videos takes those of any container', () => {
  const options = pickerPreset('aiVideo')
  expect(options.videoLimit?.containers).toContain('.mov')
  // No list of containers means that none is refused, because `checkPickLimits` only looks at a
  // list with entries.
  expect(adjustOptionsForPlatform(options, 'android').videoLimit?.containers).toBeUndefined()
  const plain = { ...options, videoQuality: undefined }
  // Without a video quality Android has nothing to adjust and hands back the same object, while
  // iOS drops the containers even then.
  expect(adjustOptionsForPlatform(plain, 'android')).toBe(plain)
  expect(adjustOptionsForPlatform(plain, 'ios').videoLimit?.containers).toBeUndefined()
})

describe('before pictures are sent', () => {
  // Base64 takes 4 characters for 3 bytes, so 3 MiB become 4,194,304 characters. `repeat` cuts off
  // a fraction, so sizes such as 0.9 needn't divide evenly.
  const images = (count: number, mib: number) =>
    Array.from({ length: count }, () => ({ dataBase64: 'A'.repeat((mib * 1024 * 1024 * 4) / 3) }))

  // Five of 0.9 MiB make 4.5 and pass, three of 1.9 make 5.7 and don't. Six tiny ones already fail
  // by their number. Originals follow the limit of 20 that is passed in, so 20 pass and 21 fail.
  test.each<[number, number, boolean, string | undefined]>([
    [5, 0.9, false, undefined],
    [6, 0.01, false, '一条消息最多 5 张图片,请分批发送'],
    [1, 3, false, '图片总大小超过 5MiB，请减少图片或选择标准画质'],
    [3, 1.9, false, '图片总大小超过 5MiB，请减少图片或选择标准画质'],
    [20, 0.01, true, undefined],
    [21, 0.01, true, '一条消息最多 20 张图片,请分批发送'],
    [1, 33, true, '图片总大小超过原图上传上限，请减少图片'],
  ])('%d of %d MiB, originals %s', (count, mib, original, message) => {
    // Wrapped in a function because the check throws instead of returning a text, and `expect` has
    // to make the call itself.
    const check = () => checkImageBatch(images(count, mib), original, 20)
    if (message) expect(check).toThrow(message)
    else expect(check).not.toThrow()
  })
})

describe('a video that the phone has exported', () => {
  // Passes as it stands for standard quality: exactly 1080 by 1920, not empty, with a name and a
  // type that agree. Each row spoils one thing.
  const exported = { url: '', name: 'A.MOV', mime: 'video/quicktime', size: 9, w: 1080, h: 1920 }
  // An original needs the policy 'original-bytes'. For standard quality one pixel too many on the
  // long side is enough to fail, and 1920 by 1088 fails on the short one. A .MOV that claims to be
  // mp4 is refused, although both containers are known.
  test.each([
    [{ videoPolicy: 'original-bytes' }, 'original', undefined],
    [{ videoPolicy: 'standard' }, 'original', '当前版本不支持原始视频字节导出，请升级后重试'],
    [{ videoPolicy: 'standard' }, 'standard', undefined],
    [{ videoPolicy: 'standard', h: 1921 }, 'standard', '标准视频导出未达到 1080p 要求'],
    [{ videoPolicy: 'standard', w: 1920, h: 1088 }, 'standard', '标准视频导出未达到 1080p 要求'],
    [{ size: 0 }, 'standard', '视频导出文件为空或大小无效'],
    [{ name: 'a.mkv', mime: 'video/x-matroska' }, 'standard', '视频导出容器不受支持'],
    [{ mime: 'video/mp4' }, 'standard', '视频导出容器不受支持'],
  ] as const)('%j for %s', (change, wanted, text) =>
    expect(checkVideoExport({ ...exported, ...change }, wanted)).toBe(text),
  )
})

// Only a picture that the probe can read, and that wasn't retried yet, is tried again. After that
// the text names the last error and suggests picking it anyway. A revoked permission in `detail`
// outweighs the reason 'gone', and no probe at all reads like an I/O error.
test.each([
  [undefined, false, '这张读不出来:可能只存在云端(欢太云 / 小米云),或者文件已经损坏', false],
  [{ ok: true }, false, '这张刚才没读出来,正在重试…', true],
  [{ ok: true, lastError: 'EIO' }, true, '这张的缩略图出不来(EIO),可以直接选中发送试试', false],
  [{ ok: false, reason: 'gone' }, false, '这张已经不在相册里了', false],
  [
    { ok: false, reason: 'gone', detail: 'permission_revoked' },
    false,
    '相册权限被收回了,去设置里重新允许后再试',
    false,
  ],
  [
    { ok: false, detail: 'io_error' },
    false,
    '这张读不出来:可能只存在云端(欢太云 / 小米云),或者文件已经损坏',
    false,
  ],
  [{ ok: false, reason: 'no_space' }, false, '手机存储空间不足,清理后再试', false],
])('a broken thumbnail that is probed as %j, retried %s', (probe, retried, text, retry) =>
  expect(thumbFailureText(probe, 'android', retried)).toEqual({ text, retry }),
)

test('what is gone can’t be tried again', () => {
  // Without an `action` the badge offers no retry; a lack of space can be put right, so that one
  // does.
  expect(failureBadge('gone')).toEqual({ title: '已不在相册' })
  expect(failureBadge('cloud_no_space')).toEqual({ title: '下载失败', action: '点按重试' })
})
