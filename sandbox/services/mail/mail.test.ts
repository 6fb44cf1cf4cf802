/*
 * Plays an app and its mail providers against one running sandbox, with requests for the mailbox
 * service and control orders that reach behind it. The orders set up troubles and look into
 * folders, so that a test sees both what the caller was told and what really happened to the mail.
 * Because the tests share one sandbox, mails and troubles left by one are still there for the
 * next.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { request } from '../../testRequest.ts'
import { postOfficeOf, serversOf, usualPassword } from './post/PostOffice.ts'

let sandbox: Sandbox
beforeAll(async () => {
  sandbox = await startSandbox()
})
afterAll(async () => {
  expect(sandbox.faults()).toEqual([])
  await sandbox.close()
})

/**
 * Typed as never, the result fits whatever type a caller expects without a cast there.
 */
const order = (action: string, fields: object) => sandbox.control({ action, ...fields }) as never
/**
 * The login is spread after the usual password, so a case such as secret 'wrong' replaces it.
 */
const ask = (login: object, command: string, params = {}): { answer: never; refused?: string } =>
  order('mailServer', { login: { secret: usualPassword, ...login }, command, params })
const mailsIn = (email: string, folder = 'INBOX') =>
  (order('mailsIn', { email, folder }) as { mails: { subject: string }[] }).mails

const own = 'demo@juniper-mail.cn'
const server = { ...serversOf(own).imap, username: own }

test.each([
  ['UNREACHABLE', { email: own, server: { ...server, port: 143 } }],
  ['TLS_UNSUPPORTED', { email: own, server: { ...server, encryption: 'none' } }],
  ['MAIL_DNS_UNAVAILABLE', { email: own, server: { ...server, host: 'mail.juniper-mail.cn' } }],
  ['MAIL_DNS_UNAVAILABLE', { email: own }],
  ['AUTH_FAILED', { email: own, server, secret: 'wrong' }],
  [undefined, { email: own, server }],
  [undefined, { email: 'demo@163.com' }],
])('a mail server answers %s to %j', (refused, login) => {
  expect(ask(login, 'folders').refused).toBe(refused)
})

test('a mail arrives once with each recipient, also when its sender never hears of it', () => {
  // With no count given, the trouble is spent after one send.
  order('mailTrouble', { email: 'demo@163.com', code: 'lost', command: 'send' })
  // Emma stands in both lists, once in capitals, and a full-width comma parts the recipients; she
  // must still get a single copy.
  const draft = { to: 'emma@163.com，yuan@163.com', cc: 'EMMA@163.com', subject: 'Tea?', body: 'At four.' }
  expect(ask({ email: 'demo@163.com' }, 'send', draft).refused).toBe('lost')
  expect(mailsIn('emma@163.com').filter(({ subject }) => subject === 'Tea?')).toHaveLength(1)
  expect(mailsIn('yuan@163.com')[0]).toMatchObject({ subject: 'Tea?', from: 'demo@163.com', unread: true })
})

test('Microsoft’s service opens a mailbox to whoever was allowed to read it', async () => {
  const { accessToken } = postOfficeOf(sandbox.world).allow('demo@outlook.com', 'outlook')
  const graph = (path: string, method = 'GET', body?: object, token = accessToken) =>
    request(sandbox.url, method, `/sandbox/graph/v1.0/me/${path}`, body, {
      authorization: `Bearer ${token}`,
      prefer: 'IdType="ImmutableId"',
    })
  const page = 'mailFolders/inbox/messages?$top=50&$orderby=receivedDateTime%20desc&$select=id'
  const { value, '@odata.nextLink': next } = (await graph(page)).body
  expect(value).toHaveLength(50)
  // The link names the real host, while graph() puts the sandbox's own base before each path, so
  // that prefix has to go.
  const rest = await graph(next.replace('https://graph.microsoft.com/v1.0/me/', ''))
  expect(rest.body.value[0].id).not.toBe(value[0].id)
  expect((await graph(page, 'GET', undefined, 'other')).status).toBe(401)
  // Without a command it strikes the next request whatever that is, and is then used up.
  order('mailTrouble', { email: 'demo@outlook.com', code: '429' })
  expect((await graph(page)).status).toBe(429)
  const message = {
    subject: 'Hello',
    body: { contentType: 'Text', content: 'there' },
    toRecipients: [{ emailAddress: { address: 'ming@163.com' } }],
    ccRecipients: [],
  }
  const draft = (await graph('messages', 'POST', message)).body.id
  expect(mailsIn('demo@outlook.com', 'Drafts')[0]!.subject).toBe('Hello')
  const send = async () => (await graph(`messages/${draft}/send`, 'POST')).status
  // Elements are awaited from left to right: the first send moves the draft to Sent, so the second
  // finds it there and gets 400.
  expect([await send(), await send()]).toEqual([202, 400])
  expect(mailsIn('ming@163.com').filter(({ subject }) => subject === 'Hello')).toHaveLength(1)
  expect(mailsIn('demo@outlook.com', 'Sent')[0]!.subject).toBe('Hello')
  expect((await graph(`messages/${draft}?$select=isDraft`)).body.isDraft).toBe(false)
})
