/*
 * Runs the handling of message files against a sandbox relay: opening and cancelling downloads,
 * hiding a message and copying a file to the drive. Each test signs in a new account, and
 * `message` puts a file at the relay and builds the row that refers to it. What would be
 * downloaded lands in `saved`, and what the user is told is read through `noticed`. The `hinder`
 * orders spoil an answer, to show what happens when the outcome of a request is unclear.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { endGeneration } from '#relay/http/signIn.ts'
import { testPhone } from '#relay/testPhone.ts'
import { parseFileBody } from '#shared/im/fileBodies.ts'
import { startSandbox } from '../../../../sandbox/server.ts'
import { relayFilesOf } from '../../../../sandbox/services/files/relayFiles.ts'
import type { Messaging } from '../Messaging.ts'
import { signInTo } from '../testSignIn.ts'
import { copyToDrive } from './files/copyToDrive.ts'
import { hideMessage } from './hideMessage.ts'

/**
 * `vi.mock` is lifted above the other statements, so the array that its factory uses is lifted
 * with it.
 */
const saved = vi.hoisted(() => [] as [Blob, string][])
vi.mock('#platform/browserFiles.ts', () => ({
  downloadBlob: (blob: Blob, name: string) => saved.push([blob, name]),
}))

const phones = testPhone(startSandbox, { speed: 1 })
let messaging: Messaging
beforeEach(async () => {
  // Emptied in place, because the mock keeps pushing to this same array.
  saved.length = 0
  const { close, messaging: signedIn } = await signInTo(phones, phones.newAccount())
  messaging = signedIn
  // Vitest runs a function returned from `beforeEach` after the test, which closes this sign-in.
  return close
})

const noticed = () => messaging.notice.snapshot().text

function message(name: string, more: object = {}) {
  const { id: fileId } = relayFilesOf(phones.sandbox.world).keep(name, Buffer.from(name))
  const body = JSON.stringify({ fileId, name, size: name.length })
  return { seq: 1, id: 'message-1', sender: 'lin', type: 'file', at: 1, body, ...more }
}

test('a file is handed over once, however often it is tapped', async () => {
  const file = message('合同.pdf')
  const { openMessageFile } = messaging.files
  // The second tap comes before the first download has ended, so it must not start another.
  await Promise.all([openMessageFile(file), openMessageFile(file)])
  expect(saved.map(([, name]) => name)).toEqual(['合同.pdf'])
  expect(await saved[0]![0].text()).toBe('合同.pdf')
  expect(messaging.sending.transfers.snapshot().running.size).toBe(0)
})

test.each<[string, object, string]>([
  ['has expired', { mediaExpiresAt: 1 }, '文件已过期'],
  ['is still being sent', { body: '{"fileId":"local:1","name":"a.pdf"}' }, '还在发送中'],
  ['isn’t at the relay any more', { body: '{"fileId":"f-0","name":"a.pdf"}' }, '下载失败: 文件不存在'],
])('a file that %s is said to be so', async (_, more, text) => {
  await messaging.files.openMessageFile(message('a.pdf', more))
  expect([noticed(), saved]).toEqual([text, []])
})

test.each([
  ['the user says so', (fileId: string) => messaging.sending.transfers.cancel(fileId)],
  ['somebody signs out', endGeneration],
])('a download ends when %s', async (_, end) => {
  const file = message('film.mov')
  const opening = messaging.files.openMessageFile(file)
  // Called without awaiting the opening first, so that it meets a download still under way.
  end(JSON.parse(file.body).fileId)
  await opening
  expect([noticed(), saved]).toEqual(['已取消下载', []])
})

test('a message is deleted for this account, or is said not to be', async () => {
  const account = messaging.signIn.me
  const order = { action: 'message', account, from: 'lin', text: '1' }
  const { conv } = phones.sandbox.control(order) as { conv: string }
  await messaging.threads.catchUp(conv)
  const [row] = messaging.threads.of(conv).snapshot().rows
  // It is deleted, but the answer gets lost.
  phones.sandbox.control({ action: 'hinder', account, request: 'POST /app/im/hide' })
  // The first answer is lost, so this passes only because the request is made again and a message
  // already deleted counts as done.
  expect(await hideMessage(messaging, conv, row!)).toHaveProperty('ok')
  expect(messaging.threads.of(conv).snapshot().rows).toEqual([])
  // No such conversation exists. `silent` leaves the error to the caller, which is why the notice
  // stays empty below.
  expect(await hideMessage(messaging, 'g:none', row!, { silent: true })).toMatchObject({
    error: '会话不存在',
  })
  expect(noticed()).toBe('')
})

test('a file is copied to the drive once, though the answer gets lost', async () => {
  const { me: account } = messaging.signIn
  const { control } = phones.sandbox
  const shown = control({ action: 'show', account, from: 'lin', what: 'file' })
  const { conv, seqs } = shown as { conv: string; seqs: number[] }
  await messaging.threads.catchUp(conv)
  const [row] = messaging.threads.of(conv).snapshot().rows
  const asked = vi.spyOn(messaging.signIn, 'ask')
  const copy = () => copyToDrive(messaging.signIn, { conv, seq: seqs[0]! }, parseFileBody(row!.body)!)
  control({ action: 'hinder', account, request: 'POST /app/drive/chat-file', error: '太忙' })
  // A plain refusal is certain, so it is returned without looking into the drive.
  expect(await copy()).toMatchObject({ error: '太忙' })
  control({ action: 'hinder', account, request: 'POST /app/drive/chat-file' })
  // Here the answer is lost after the copy was made. `copyToDrive` then searches the drive for the
  // same name and size and reports that file instead of posting again.
  expect(await copy()).toMatchObject({ ok: { file: {} } })
  // One for each call of `copy`; a third would mean a second copy in the drive.
  expect(asked.mock.calls.filter(([method]) => method === 'POST')).toHaveLength(2)
})
