/*
 * Runs AccountForm against a mocked directory and backend, with a ManualClock so that a sign-in of
 * many minutes passes at once. openForm builds the parts, opens the form and hands back the mocks
 * beside it. A test then replaces single answers, calls the form as the sheet would, and checks
 * the snapshot and what the mocks were called with.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { MailOAuthClientError } from '../accounts/errors.ts'
import type { MailAuthInfo, ManualProfileSnapshot } from '../accounts/MailAccountDirectory.ts'
import { MailDirectError } from '../engine/MailDirectError.ts'
import type { MailAccountRow } from '../engine/mailRecords.ts'
import { account } from '../engine/testBackend.ts'
import { AccountForm, type FormParts, isForServers } from './AccountForm.ts'

/**
 * The answer of upsert, edit and oauthComplete alike, so onSaved is expected with 'ann' whichever
 * way an account came about.
 */
const stored = { id: 'ann', email: 'ann@163.com' }

/**
 * Without a row the form adds an account; with one it starts at once to learn about it from the
 * directory.
 */
function openForm(row?: MailAccountRow, canEnterServers = false) {
  const clock = new ManualClock()
  const leavePage = vi.fn()
  // Version 3 with no profile means that no servers are entered by hand; at version 0 the row's
  // manual flag would still count.
  const directory = {
    upsert: vi.fn(async () => stored),
    edit: vi.fn(async () => stored),
    authInfo: vi.fn(async (): Promise<MailAuthInfo> => ({ authMethod: 'password' })),
    readManualProfileSnapshot: vi.fn(
      async (): Promise<ManualProfileSnapshot> => ({ version: 3, profile: null }),
    ),
  }
  // The past expiresAt loses against the clock's now plus 15 minutes, so the form goes on asking
  // for that long.
  const backend = {
    oauthStart: vi.fn(async () => ({
      ...{ id: 'session', accountId: 'ann', authorizeUrl: 'https://mail.example' },
      // By a clock that is fast it is over before it begins.
      expiresAt: clock.now() - 5000,
    })),
    oauthComplete: vi.fn(async () => stored),
    oauthRevoke: vi.fn(),
    configureManual: vi.fn(async () => ({ id: 'ann' })),
    restoreDiscovery: vi.fn(async () => {}),
    cancel: vi.fn(),
  }
  // With satisfies the parts are checked but keep their mock types, which the tests need for
  // mockReturnValueOnce and the like.
  const parts = {
    ...{ clock, backend, canEnterServers },
    directory: () => directory,
    visit: vi.fn(async () => leavePage),
    isListed: vi.fn(() => true),
    onSaved: vi.fn(),
    onChanged: vi.fn(),
    pickIcon: vi.fn(),
  } satisfies FormParts
  const form = new AccountForm(parts, row)
  // form.open runs while this object is built, so authInfo has already been called once for a row
  // before the test can change its answer.
  return { ...parts, accounts: directory, close: form.open(), form, leavePage }
}

// The first address fails because there is no dot after the @; the second is valid and gets as far
// as the missing password.
test.each([
  ['no address', '请输入有效的邮箱地址。', { email: 'ann@local', credential: 'code' }],
  ['no password', '请输入邮箱授权码。', { email: 'ann@163.com' }],
])('with %s nothing is saved', async (_, error, fields) => {
  const { accounts, form } = openForm()
  form.write(fields)
  await form.save()
  expect(form.snapshot().error).toBe(error)
  expect(accounts.upsert).not.toHaveBeenCalled()
})

test('a password is gone from the form after each try, and a second tap saves nothing more', async () => {
  const { accounts, form, onSaved } = openForm()
  accounts.upsert.mockRejectedValueOnce(new Error('这个邮箱已经在账号里'))
  form.write({ email: ' ann@163.com ', credential: 'code' })
  // The first save sets isBusy before it awaits anything, so the second finds the form taken and
  // returns.
  await Promise.all([form.save(), form.save()])
  expect(accounts.upsert).toHaveBeenCalledOnce()
  // The spaces are still there because the address is trimmed for the request, not in the field.
  expect(form.snapshot()).toMatchObject({
    ...{ credential: '', error: '这个邮箱已经在账号里', isBusy: false, email: ' ann@163.com ' },
  })
  form.write({ credential: 'code' })
  await form.save()
  expect(accounts.upsert).toHaveBeenLastCalledWith({
    ...{ email: 'ann@163.com', label: '', providerHint: 'auto', credential: 'code' },
  })
  expect(onSaved).toHaveBeenCalledWith('ann')
})

test('an account that was removed elsewhere is not written again; another keeps a password left blank', async () => {
  const { accounts, form, isListed } = openForm(account('ann'))
  // Only the first save finds the account gone, and it returns before edit is reached.
  isListed.mockReturnValueOnce(false)
  await form.save()
  expect(form.snapshot().error).toContain('已被移除')
  form.write({ label: 'Work ' })
  await form.save()
  // A single call proves that the first try wrote nothing, and the blank password isn't among the
  // fields.
  expect(accounts.edit.mock.calls).toEqual([['ann', { label: 'Work', providerHint: 'auto' }]])
})

test('lost questions leave the sign-in page open until the account is there', async () => {
  const { accounts, backend, clock, form, leavePage, onSaved } = openForm()
  // The first two pass by their codes, the third by its status of 503, since its code isn't one of
  // those that count as passing.
  const lost = [
    new MailOAuthClientError('mail_oauth_pending', '', 409),
    new MailOAuthClientError('mail_oauth_network', ''),
    new MailOAuthClientError('mail_oauth_http', '', 503),
  ]
  for (const error of lost) backend.oauthComplete.mockRejectedValueOnce(error)
  const icon = { kind: 'provider', id: 'qq' } as const
  form.write({ label: 'Work ', icon })
  // A name that can't be saved must not undo the sign-in: the failure becomes the third argument
  // of onSaved.
  accounts.edit.mockRejectedValueOnce(new Error('gone'))
  const done = form.authorize('outlook')
  // The form asks at 0, 1000 and 2000 ms and loses all three; the fourth question, at 3000 ms,
  // falls into the next advance and succeeds.
  await clock.advance(2500)
  expect(form.snapshot()).toMatchObject({ isWaiting: true, isBusy: false, error: '' })
  expect(leavePage).not.toHaveBeenCalled()
  await clock.advance(1000)
  await done
  expect(leavePage).toHaveBeenCalledOnce()
  expect(accounts.edit).toHaveBeenCalledExactlyOnceWith('ann', { label: 'Work', icon })
  expect(onSaved).toHaveBeenCalledWith('ann', false, expect.stringContaining('名称和图标没有保存'))
})

test.each([
  ['refused', new MailDirectError('mail_oauth_denied', 'refused'), 'refused'],
  [
    'left alone for too long',
    new MailOAuthClientError('mail_oauth_pending', ''),
    '网页授权已过期，请重新发起。',
  ],
])('a sign-in that is %s closes its page and says why', async (_, error, text) => {
  const { backend, clock, form, leavePage } = openForm()
  backend.oauthComplete.mockRejectedValue(error)
  const done = form.authorize('outlook')
  // A refusal ends the wait at the first question. A pending answer is asked again each second
  // until 15 minutes are over, so 16 are enough to reach the expiry.
  await clock.advance(16 * 60_000)
  await done
  expect(leavePage).toHaveBeenCalledOnce()
  expect(form.snapshot()).toMatchObject({ isWaiting: false, error: text })
})

test('a form that was closed meanwhile ends the sign-in, and takes nothing more', async () => {
  const { backend, clock, close, form, leavePage, onSaved, pickIcon } = openForm()
  let complete = (_: typeof stored) => {}
  backend.oauthComplete.mockReturnValueOnce(new Promise((resolve) => (complete = resolve)))
  const done = form.authorize('outlook')
  // Lets the promises that are due run, so the page is open and oauthComplete is waiting when the
  // form closes.
  await clock.advance(0)
  close()
  // The sign-in is stopped again when authorize ends, but stop has by then replaced the function
  // that leaves the page.
  expect(leavePage).toHaveBeenCalledOnce()
  // The account arrives after the close, so it is dropped and onSaved stays uncalled.
  complete(stored)
  await done
  expect(onSaved).not.toHaveBeenCalled()

  form.open()
  let choose = (_: object) => {}
  pickIcon.mockReturnValueOnce(new Promise((resolve) => (choose = resolve)))
  const chosen = form.chooseIcon()
  // Closing while the picker is open makes its later answer unwanted, so the icon stays undefined.
  close()
  choose({ kind: 'provider', id: 'qq' })
  await chosen
  expect(form.snapshot().icon).toBeUndefined()
})

test('an account whose secret is lost takes a new password or a new sign-in', async () => {
  const { accounts, form } = openForm({ ...account('ann'), email: 'ann@outlook.com' })
  // The first opening has already used the default answer, so this one is for the second open
  // below.
  accounts.authInfo.mockResolvedValueOnce({ authMethod: 'password', isLost: true })
  form.open()
  await vi.waitFor(() => expect(form.snapshot()).toMatchObject({ isLost: true, provider: 'outlook' }))
  form.write({ credential: 'new' })
  await form.save()
  // What is upserted as credential for a new account goes to edit as password.
  expect(accounts.edit).toHaveBeenCalledWith('ann', { label: '', providerHint: 'auto', password: 'new' })
})

test('servers are changed on the version that the form was opened with', async () => {
  const { accounts, backend, form, onSaved } = openForm({ ...account('ann'), directoryManual: true }, true)
  await vi.waitFor(() => expect(form.snapshot().authMethod).toBe('password'))
  // An answer without an id means that nothing was saved, which is neither an error nor a reason
  // to call onSaved.
  backend.configureManual.mockResolvedValueOnce({ cancelled: true } as never)
  await form.enterServers()
  expect(form.snapshot()).toMatchObject({ isBusy: false, error: '' })
  expect(onSaved).not.toHaveBeenCalled()
  backend.configureManual.mockResolvedValueOnce({ id: 'ann', pending: true } as never)
  await form.enterServers()
  // Version 3 was read when the form opened and is used for both tries.
  expect(backend.configureManual).toHaveBeenLastCalledWith({ id: 'ann', email: 'ann@163.com', label: '' }, 3)
  expect(onSaved).toHaveBeenCalledWith('ann', true, undefined)
  form.write({ label: 'Work' })
  await form.restoreServers()
  // The one edit comes from restoreServers, which has to save the new name separately;
  // configureManual takes the name in its own request.
  expect(accounts.edit).toHaveBeenCalledExactlyOnceWith('ann', { label: 'Work' })
})

test.each([
  ['a new one at a provider of its own', undefined, { providerHint: 'custom' }, true],
  ['a new one elsewhere', undefined, {}, false],
  ['one that has such servers', { ...account('ann'), manual: true }, {}, true],
  ['one that signs in in the browser', account('ann'), { authMethod: 'oauth2' as const }, false],
])('the phone asks for the servers of %s', (_, row, changes, expected) => {
  // The snapshot is read before learning has ended, so it holds the constructor's values: the row
  // with manual has hasServers true and gives true although its authMethod is still undefined.
  const { form } = openForm(row, true)
  expect(isForServers(form, { ...form.snapshot(), ...changes })).toBe(expected)
  // A phone that can't enter servers answers false whatever the account is.
  expect(isForServers({ canEnterServers: false }, { ...form.snapshot(), ...changes })).toBe(false)
})
