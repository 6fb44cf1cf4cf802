/*
 * Drives AppUpdate with a clock moved by hand and stubs for the relay, the installer and the
 * phone. Subscribing starts its first look for a release; the tests then change the relay's
 * answer, let time pass or bring the connection up, and read what is offered or said. After each
 * such step, settled lets the pending answers come in before anything is checked.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { AppUpdate, type AppUpdateParts, formatDownloadSize, newerRelease } from './AppUpdate.ts'

beforeEach(() => setLocale('zh'))

/**
 * Null stands for no answer from the relay, while an empty object is an answer that names no
 * release.
 */
type Told = Record<string, unknown> | null
const newest: Told = { version: '3.4.0', url: 'https://relay.example/app.apk' }

function setUp({ platform = 'android' as 'android' | 'ios', told = newest } = {}) {
  const clock = new ManualClock()
  // Both are replaced by the real listeners when AppUpdate subscribes to these parts, so they do
  // nothing before that.
  let setActive = (_: boolean) => {}
  let statusChanged = () => {}
  const ctl = {
    status: 'connecting' as AppUpdateParts['ctl']['status'],
    checkAppUpdate: vi.fn(async () => told),
    // The base matters for packages: one that comes over plain http is accepted only from this
    // same origin.
    httpAuth: () => ({ base: 'http://192.168.1.20:6868', token: 't' }),
    onPrimaryChanged: () => () => {},
    onStatus: (listener: (status: 'online') => void) => {
      statusChanged = () => listener('online')
      return () => {}
    },
  }
  const install = vi.fn<AppUpdateParts['install']>(async () => {})
  const open = vi.fn()
  // The tests get this spy as told. What they get as tell changes the relay's answer instead.
  const tell = vi.fn()
  const update = new AppUpdate({
    ctl,
    clock,
    platform,
    readVersion: async () => '3.3.1',
    onAppActiveChange: (listener) => {
      setActive = listener
      return () => {}
    },
    install,
    open,
    tell,
  })
  // The first listener sets off whileHeard, which reads the version and looks for a release.
  update.subscribe(() => {})
  return {
    update,
    ctl,
    install,
    open,
    told: tell,
    // Gives a version only while the question is open and the release is newer than the installed
    // one.
    offered: () => update.offer.snapshot().now && newerRelease(update.snapshot())?.version,
    // Does what a user can do, so a forced release stays in place.
    putOff: () => update.mayWait() && update.offer.clear(),
    tell: (info: Told) => {
      told = info
    },
    // The status is set before the listener is called, because AppUpdate reads it from ctl and not
    // from the argument.
    goOnline: () => {
      Object.assign(ctl, { status: 'online' })
      statusChanged()
      return settled()
    },
    // Going inactive notes the time and coming back compares it. From 30 seconds on, the release
    // is offered again; after a shorter absence there is just a plain look, if the last was at
    // least 15 seconds ago.
    leaveFor: async (ms: number) => {
      setActive(false)
      await clock.advance(ms)
      setActive(true)
      await settled()
    },
  }
}

test('an optional release is offered once, and again to whoever was away', async () => {
  const { putOff, offered, leaveFor } = setUp()
  await settled()
  expect(offered()).toBe('3.4.0')
  putOff()
  // 16 seconds are enough for another look but not for a long absence, so the version already
  // offered isn't offered again.
  await leaveFor(16_000)
  expect(offered()).toBeUndefined()
  await leaveFor(30_000)
  expect(offered()).toBe('3.4.0')
})

test('a forced one stays until it is installed', async () => {
  const { putOff, offered, tell, leaveFor } = setUp()
  await settled()
  putOff()
  tell({ version: '3.4.0', force: true })
  // A plain look is enough here: the version is the same, but being forced by now it is offered
  // once more.
  await leaveFor(16_000)
  putOff()
  expect(offered()).toBe('3.4.0')
})

test('a phone that was offline looks again as soon as it is online', async () => {
  const { ctl, tell, offered, goOnline } = setUp({ told: null })
  await settled()
  expect(offered()).toBeUndefined()
  tell({ version: '3.4.0' })
  await goOnline()
  expect(offered()).toBe('3.4.0')
  // It already counts as online, so a second report brings no third request.
  await goOnline()
  expect(ctl.checkAppUpdate).toHaveBeenCalledTimes(2)
})

// 3.10.0 must count as newer than 3.3.1, which a comparison as plain text would get wrong.
test.each([
  ['a newer one', { version: '3.10.0' }, '发现新版本 v3.10.0'],
  ['a newer one that is forced', { version: '3.10.0', force: true }, '发现新版本 v3.10.0（强制更新）'],
  ['the same one', { version: '3.3.1' }, '已是最新版本。'],
  ['no release at all', {}, '已是最新版本（后台未配置更新）。'],
  ['no answer', null, '网络不太好,稍后再试'],
])('asked for news, %s is told', async (_, info, message) => {
  const { update, tell } = setUp()
  await settled()
  tell(info)
  await update.check()
  expect(update.snapshot().message).toBe(message)
})

// Without an answer, check changes the message and leaves the known release alone.
test('a release that was found outlives a check without an answer', async () => {
  const { update, tell } = setUp()
  await settled()
  tell(null)
  await update.check()
  expect(update.snapshot().release?.version).toBe('3.4.0')
})

test('a release that appears later isn’t offered as if there were none', async () => {
  const { update, offered, tell, leaveFor } = setUp({ told: { version: '3.3.1' } })
  await settled()
  await update.check()
  expect(update.snapshot().message).toBe('已是最新版本。')
  tell(newest)
  // The look finds another version than the one the message spoke of, so the message is cleared
  // before the offer opens.
  await leaveFor(30_000)
  expect(offered()).toBe('3.4.0')
  expect(update.snapshot().message).toBeUndefined()
})

test('a download tells how far it is, once at a time, and may be tried again', async () => {
  const { update, install } = setUp()
  await settled()
  // Runs within doUpdate, whose catch also gets a failing expect from here; that would show as a
  // different message below.
  install.mockImplementationOnce(async (_, onProgress) => {
    onProgress(1_572_864, 31_666_995)
    // Returns at once since a download is set, which is why install is called twice in all and not
    // three times.
    void update.doUpdate()
    expect(update.snapshot().download).toMatchObject({ received: 1_572_864, total: 31_666_995 })
    throw new Error('disk full')
  })
  await update.doUpdate()
  expect(update.snapshot()).toMatchObject({ message: '更新失败:disk full', download: undefined })
  await update.doUpdate()
  expect(install).toHaveBeenCalledTimes(2)
  expect(update.snapshot().message).toBe('下载完成,请在系统安装界面确认安装。')
})

test.each([
  ['an optional release lets go of the user', false, true, undefined],
  ['a forced one asks them to stay', true, false, '正在下载安装包…（请留在此页）'],
])('while it is downloaded, %s', async (_, force, mayWait, message) => {
  const { update, install, tell } = setUp()
  await settled()
  tell({ ...newest, force })
  await update.check()
  // A promise that never settles holds the download in progress, so doUpdate can't be awaited
  // here.
  install.mockReturnValue(new Promise(() => {}))
  void update.doUpdate()
  expect([update.mayWait(), update.snapshot().message]).toEqual([mayWait, message])
})

test('a download that fails out of sight is told of, once', async () => {
  const { update, install, told } = setUp()
  await settled()
  install.mockRejectedValue(new Error('disk full'))
  // While somebody watches, the failure is left to the message in the view. After leave the count
  // is back at 0, and the second failure is also told.
  const leave = update.watch()
  await update.doUpdate()
  expect(told).not.toHaveBeenCalled()
  leave()
  await update.doUpdate()
  expect(told.mock.calls).toEqual([['更新失败:disk full']])
})

// The last address is neither https nor of the relay's origin, so the release is left without a
// package. It has no homepage either, and the update ends with a message.
test.each([
  ['https://anywhere.example/app.apk', true],
  ['http://192.168.1.20:6868/download/app.apk', true],
  ['http://anywhere.example/app.apk', false],
])('a package from %s is installed: %s', async (url, isInstalled) => {
  const { update, install, tell } = setUp()
  await settled()
  tell({ version: '3.4.0', force: true, url })
  await update.check()
  await update.doUpdate()
  expect(install).toHaveBeenCalledTimes(Number(isInstalled))
  if (!isInstalled) expect(update.snapshot().message).toBe('更新失败:没有可用的安装包地址')
})

test('a release without a package leads to its page, unless that is no web page', async () => {
  const { update, open, tell } = setUp()
  await settled()
  tell({ version: '3.4.0', homepage: 'https://example.org/app' })
  await update.check()
  await update.doUpdate()
  // This address is dropped when the release is read, so there is nothing to open and the one call
  // stays the first.
  tell({ version: '3.4.0', homepage: 'javascript:alert(1)' })
  await update.check()
  await update.doUpdate()
  expect(open.mock.calls).toEqual([['https://example.org/app']])
})

// Both ways to the relay are covered: the subscription in setUp stops before its first look, and
// check returns at once.
test('only Android looks for releases', async () => {
  const { update, ctl } = setUp({ platform: 'ios' })
  await update.check()
  expect(ctl.checkAppUpdate).not.toHaveBeenCalled()
})

// 1,572,864 bytes are 1536 KiB, which is 1024 or more and so is shown as 1.5MB. A negative count
// is raised to 0.
test.each([
  [-5, '0KB'],
  [524_288, '512KB'],
  [1_572_864, '1.5MB'],
])('%d bytes are %s', (bytes, text) => expect(formatDownloadSize(bytes)).toBe(text))
