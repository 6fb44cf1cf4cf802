import { beforeEach, expect, test, vi } from 'vitest'
import type { PreviewProxyPlugin } from '#platform/plugins/previewProxy.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { parsePreviewTarget } from './previewTarget.ts'
import { startPreviewBrowser } from './startPreviewBrowser.ts'
import { startPreviewProxy } from './startPreviewProxy.ts'
import { WebPreview } from './WebPreview.ts'

/** What the phone was told, and a way to let its proxy say something. */
const native = vi.hoisted(() => ({
  told: [] as [string, Record<string, unknown>][],
  listeners: new Map<string, (event: object) => void>(),
  answers: {} as Record<string, () => unknown>,
}))

vi.mock('#platform/native.ts', async (original) => ({ ...(await original<object>()), isNativeApp: true }))
vi.mock('#platform/plugins/previewProxy.ts', () => {
  const operation = (name: string) => async (request: Record<string, unknown>) => {
    native.told.push([name, request])
    return native.answers[name]?.()
  }
  const addListener = async (name: string, listener: (event: object) => void) => {
    native.listeners.set(name, listener)
    return { remove: async () => void native.listeners.delete(name) }
  }
  const plugin = new Proxy(
    {},
    { get: (_, name: string) => (name === 'addListener' ? addListener : operation(name)) },
  )
  return { previewProxyPlugin: () => plugin as PreviewProxyPlugin }
})

const phone = testPhone(startSandbox)
const host = 'pc-studio'
const notes = parsePreviewTarget('3000')!
const emit = (name: string, event: object) => native.listeners.get(name)!(event)
const told = (name: string) => native.told.filter(([operation]) => operation === name).map(([, it]) => it)
const decoded = (base64: unknown) => Buffer.from(String(base64), 'base64').toString()

beforeEach(() => {
  native.told.length = 0
  native.listeners.clear()
  native.answers = {
    start: () => ({ port: 4000, guard: 'g' }),
    startForwardProxy: () => ({ port: 4100 }),
  }
})

test('the computer fetches what a page asks the phone for, and its socket stays open', async () => {
  const handle = await startPreviewProxy(await phone.signIn(), host, notes)
  expect(handle.url).toBe('http://127.0.0.1:4000/?__tovrguard=g')
  const page = { method: 'GET', url: handle.url, headers: { referer: handle.url, cookie: 'tovrguard=g' } }
  emit('http', { ...page, reqId: 'r1' })
  await expect.poll(() => told('respond')).toHaveLength(1)
  expect(told('respond')[0]).toMatchObject({ reqId: 'r1', status: 200, statusText: 'OK' })
  expect(decoded(told('respond')[0]!.bodyBase64)).toContain('Visit 1')

  const form = { method: 'POST', url: 'http://127.0.0.1:4000/notes', bodyBase64: btoa('note=milk') }
  emit('http', { reqId: 'r2', headers: { 'content-type': 'application/x-www-form-urlencoded' }, ...form })
  await expect.poll(() => told('respond')).toHaveLength(2)
  const moved = { status: 303, headers: { location: 'http://127.0.0.1:4000/' } }
  expect(told('respond')[1]).toMatchObject(moved)
  emit('http', { ...page, reqId: 'r3' })
  await expect.poll(() => decoded(told('respond')[2]?.bodyBase64)).toMatch(/milk.*Visit 2/s)

  emit('wsopen', { wsId: 'w1', url: 'ws://127.0.0.1:4000/live', protocols: [] })
  emit('wsframe', { wsId: 'w1', text: 'ring' })
  emit('wsframe', { wsId: 'w1', text: 'ring' })
  await expect.poll(() => told('wsDeliver').map(({ text }) => text)).toEqual(['rang 1', 'rang 2'])

  emit('wsopen', { wsId: 'w2', url: 'ws://127.0.0.1:4000/nowhere' })
  await expect.poll(() => told('wsClose')).toEqual([{ wsId: 'w2', code: 1011, reason: 'tunnel open failed' }])
  await handle.stop()
  expect([told('stop').length, native.listeners.size]).toEqual([1, 0])
})

test('a page leaves no worker behind that could read the next one', async () => {
  const handle = await startPreviewProxy(await phone.signIn(), host, notes)
  const headers = { 'Service-Worker': 'script' }
  emit('http', { reqId: 'r1', method: 'GET', url: 'http://127.0.0.1:4000/', headers })
  await expect.poll(() => told('respondError')).toMatchObject([{ reqId: 'r1', status: 502 }])
  expect(told('respond')).toEqual([])
  await handle.stop()
})

test('what the computer can’t reach is a gateway error', async () => {
  const handle = await startPreviewProxy(await phone.signIn(), host, parsePreviewTarget('10.0.0.9')!)
  emit('http', { reqId: 'r1', method: 'GET', url: handle.url, headers: {} })
  await expect
    .poll(() => told('respondError'))
    .toEqual([{ reqId: 'r1', status: 502, message: 'connect ECONNREFUSED 10.0.0.9:80' }])
  await handle.stop()
})

test('a browser window’s connections begin at the computer, in their order', async () => {
  const onNav = vi.fn()
  const handle = await startPreviewBrowser(await phone.signIn(), host, notes, { onNav })
  expect(told('setProxy')[0]).toMatchObject({
    port: 4100,
    bypass: ['cn.relay.invalid', 'localhost', '127.0.0.1', '::1'],
  })
  emit('tcpopen', { tcpId: 't1', host: '127.0.0.1', port: 3000 })
  for (const part of ['GET / HTTP/1.1\r\n', 'Host: localhost:3000\r\n', '\r\n'])
    emit('tcpdata', { tcpId: 't1', dataBase64: btoa(part) })
  await expect
    .poll(() =>
      told('tcpDeliver')
        .map((it) => decoded(it.dataBase64))
        .join(''),
    )
    .toContain('notes-app')
  emit('tcpclose', { tcpId: 't1' })

  emit('browsernav', { url: 'http://127.0.0.1:3000/archive', title: 'notes' })
  expect(onNav).toHaveBeenCalledWith('http://127.0.0.1:3000/archive', 'notes')
  await handle.reopen?.()
  expect(told('openBrowser').map(({ url }) => url)).toEqual([
    'http://127.0.0.1:3000/',
    'http://127.0.0.1:3000/archive',
  ])
  await handle.stop()
})

test('a window that can’t open leaves nothing behind', async () => {
  native.answers.openBrowser = () => Promise.reject(new Error('no window'))
  const start = startPreviewBrowser(await phone.signIn(), host, notes)
  await expect(start).rejects.toThrow('no window')
  expect(native.told.slice(-3).map(([name]) => name)).toEqual([
    'closeBrowser',
    'clearProxy',
    'stopForwardProxy',
  ])
  expect(native.listeners.size).toBe(0)
})

test('only the page that was asked for last is shown, and leaving ends it', async () => {
  vi.stubGlobal('document', new EventTarget())
  vi.stubGlobal('window', new EventTarget())
  const preview = new WebPreview(await phone.signIn(), host, 'preview', 3000)
  const leave = preview.begin()
  preview.type('10.0.0.9/a')
  preview.submit()
  preview.type('0')
  await expect.poll(() => preview.snapshot().stage).toBe('live')
  expect(preview.snapshot()).toMatchObject({ address: '0', handle: { target: { label: '10.0.0.9/a' } } })
  expect(told('start').length - told('stop').length).toBe(1)

  preview.go()
  expect(preview.snapshot()).toMatchObject({ stage: 'live', slip: expect.stringContaining('5173') })
  expect(preview.snapshot().handle).toBeDefined()
  preview.openPort(3000)
  leave()
  await expect.poll(() => told('start').length - told('stop').length).toBe(0)
  expect(preview.snapshot().handle).toBeUndefined()
})

test('whoever leaves while the phone still opens a page leaves no tunnel behind', async () => {
  vi.stubGlobal('document', new EventTarget())
  vi.stubGlobal('window', new EventTarget())
  const preview = new WebPreview(await phone.signIn(), host, 'preview', 3000)
  let start = () => {}
  native.answers.start = () =>
    new Promise((resolve) => {
      start = () => resolve({ port: 4000, guard: 'g' })
    })
  const leave = preview.begin()
  await expect.poll(() => told('start')).toHaveLength(1)
  leave()
  start()
  await expect.poll(() => told('stop')).toHaveLength(1)
  expect(preview.snapshot().handle).toBeUndefined()
})

test('a secure page is reloaded as it is, and stays secure when its window went on', async () => {
  const ctl = await phone.signIn()
  const preview = new WebPreview(ctl, host, 'preview')
  await preview.open(parsePreviewTarget('https://10.0.0.9/a#part')!)
  preview.go()
  expect(preview.snapshot()).toMatchObject({ address: '10.0.0.9/a', loads: 2 })
  expect(told('start')).toHaveLength(1)
  await preview.close()

  const browser = new WebPreview(ctl, host, 'browser')
  await browser.open(notes)
  emit('browsernav', { url: 'https://10.0.0.9/b' })
  browser.submit()
  await expect.poll(() => told('openBrowser').at(-1)).toEqual({ url: 'https://10.0.0.9/b' })
  await browser.close()
})

test('a new tunnel waits until the one that the user closed has ended', async () => {
  const preview = new WebPreview(await phone.signIn(), host, 'browser')
  await preview.open(notes)
  let ended = () => {}
  native.answers.stopForwardProxy = () => new Promise<void>((resolve) => (ended = resolve))
  void preview.close()
  await expect.poll(() => told('stopForwardProxy')).toHaveLength(1)
  const opened = preview.open(notes)
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(told('startForwardProxy')).toHaveLength(1)
  ended()
  await opened
  expect(told('startForwardProxy')).toHaveLength(2)
  native.answers.stopForwardProxy = () => {}
  await preview.close()
})
