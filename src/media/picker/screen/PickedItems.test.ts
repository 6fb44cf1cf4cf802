/*
 * Checks what PickedItems does with an item after it is picked, in both of its ways of working:
 * with the 'ai' entry it reads the picture at once, with 'im' it only has it prefetched. setUp
 * puts a fake handle and plugin around it that note their calls in one list, in order. The tests
 * then compare the selection, the item states, the messages and that list.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { settled } from '#platform/manualClock.ts'
import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'
import type { FileRead, PickedMedia } from '../handles/PickedMedia.ts'
import type { MediaLibrarySession } from '../library/MediaLibrarySession.ts'
import { normalizePickerOptions, type PickerEntry, pickerPreset } from '../options/pickerOptions.ts'
import { SelectionStore } from '../options/SelectionStore.ts'
import { PickedItems } from './PickedItems.ts'

// The messages are compared as Chinese text, so the locale has to be fixed first.
beforeEach(() => setLocale('zh'))

const photo: LibraryItem = { id: 'a', kind: 'image' }
/**
 * PickedItems only stores the session and passes it on, so an empty object will do.
 */
const session = {} as MediaLibrarySession
const interrupted: FileRead = { ok: false, reason: 'read_failed', detail: 'interrupted' }
const whole: FileRead = { ok: true, file: new File([], 'a.jpg') }

/**
 * Each readFile call takes the next entry of `reads`; once they are used up, reading succeeds with
 * `whole`.
 */
function setUp(entry: PickerEntry, reads: FileRead[] = []) {
  const calls: string[] = []
  // An async function runs synchronously up to its first await, so the name is noted during the
  // call itself and can be checked without waiting.
  const note = (name: string) => async () => void calls.push(name)
  const tell = vi.fn()
  const makeHandle = () =>
    ({
      readFile: async () => reads.shift() ?? whole,
      onProgress: () => () => {},
      cancel: note('cancel'),
      release: note('release'),
    }) as unknown as PickedMedia
  const picked = new PickedItems(new SelectionStore(normalizePickerOptions(pickerPreset(entry))), {
    deps: {
      plugin: { prefetch: note('prefetch'), cancelExport: note('cancelExport') } as never,
      platform: 'ios',
    },
    makeHandle,
    tell,
  })
  return { picked, calls, tell }
}

describe('a picture that is read in the picker', () => {
  test('is let go of when that fails', async () => {
    const { picked, tell } = setUp('ai', [interrupted])
    picked.toggle(photo, session)
    await settled()
    // The failure outlasts the pick: dropping the item clears its state, and only then is the
    // failure set.
    expect([picked.selection.has('a'), picked.states.get('a')]).toEqual([false, { fail: 'read_failed' }])
    expect(tell).toHaveBeenCalledWith('读取被系统打断了(可能是切到了后台),再试一次')
  })

  test('is freed when it is no longer wanted, and given away otherwise', async () => {
    const { picked, calls } = setUp('ai')
    picked.toggle(photo, session)
    // This comes before the first read has ended. The item is still selected, so the toggle drops
    // it, and the late result is ignored because its handle is no longer the prepared one.
    picked.toggle(photo, session)
    expect(calls).toEqual(['cancel', 'release'])
    picked.toggle(photo, session)
    await settled()
    expect(picked.handOver()).toHaveLength(1)
    // handOver has emptied the prepared handles, so dropping finds none to cancel or release, and
    // the count stays at the 2 calls from before.
    picked.dropAll()
    expect(calls).toHaveLength(2)
  })
})

test('what is read later comes from the cloud meanwhile, or is let go of', () => {
  const { picked, calls, tell } = setUp('im')
  picked.toggle(photo, session)
  picked.prefetching({ id: 'a', fraction: 0.5 })
  picked.prefetching({ id: 'other', fraction: 0.5 })
  expect([picked.states.get('a'), picked.states.get('other')]).toEqual([
    { phase: 'cloud', fraction: 0.5 },
    undefined,
  ])
  // A cancelled prefetch keeps the item picked; a different failure, as below, lets go of it.
  picked.prefetched({ id: 'a', ok: false, reason: 'cancelled' })
  expect(picked.selection.has('a')).toBe(true)
  picked.prefetched({ id: 'a', ok: false, reason: 'cloud_no_space' })
  expect(picked.selection.has('a')).toBe(false)
  expect(tell).toHaveBeenCalledWith('手机存储空间不足,这张没能从 iCloud 下载下来;清理后点一下重试')
  // The single cancelExport comes from dropping the item after the second end, and only because
  // the platform is 'ios'.
  expect(calls).toEqual(['prefetch', 'cancelExport'])
})
