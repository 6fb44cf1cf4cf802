import { describe, expect, test, vi } from 'vitest'
import { systemClock } from '#platform/clock.ts'
import { ManualClock } from '#platform/manualClock.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { mailAccountsOf } from '../../../sandbox/services/mail/accountList.ts'
import type { MailAccountDirectory } from './MailAccountDirectory.ts'
import { createMailAccountDirectory, mailDirectoryOf } from './mailDirectoryOf.ts'
import type { RenewedSignIn } from './renewedSignIns.ts'

const phone = testPhone(startSandbox)

const order = (action: string, fields: object = {}) => phone.sandbox.control({ action, ...fields })

const directoryOf = (ctl: MultiNodeController) => mailDirectoryOf(ctl)!

/** Somebody with two phones. */
async function twoPhones() {
  const account = phone.newAccount()
  const [ctl, other] = [await phone.signIn(account), await phone.signIn(account)]
  return { ctl, name: account.username!, here: directoryOf(ctl), there: directoryOf(other) }
}

const failure = (promise: Promise<unknown>) =>
  promise.then(
    () => 'done',
    (error) => error.code,
  )

/** A phone whose first request to a path meets with something on its way. */
function directoryBehind(
  ctl: MultiNodeController,
  path: string,
  trouble: (ask: () => Promise<Response>) => Promise<Response>,
) {
  let isMet = false
  const request: typeof fetch = async (input, init) => {
    const ask = () => fetch(input, init)
    if (isMet || init?.method === 'GET' || !String(input).includes(path)) return ask()
    isMet = true
    return trouble(ask)
  }
  return createMailAccountDirectory(ctl.mailAccess!, { fetch: request, clock: systemClock })
}

const ann = { email: ' Ann@163.com ', label: ' Work ', providerHint: '163', credential: 'sandboxmailcode1' }
const servers = {
  imap: { host: 'imap.juniper-mail.cn', port: 993, encryption: 'tls', username: 'ann' },
  smtp: { host: 'smtp.juniper-mail.cn', port: 465, encryption: 'tls', username: 'ann' },
  imapPassword: 'one',
  smtpPassword: 'two',
} as const

describe('the mail accounts', () => {
  test('are the same on all devices, with their passwords', async () => {
    const { here, there } = await twoPhones()
    const changes = vi.fn()
    there.subscribe(changes)
    const { id } = await here.upsert(ann)
    expect(await there.list()).toEqual([{ id, email: 'ann@163.com', label: 'Work', providerHint: '163' }])
    expect(await there.credential(id)).toBe('sandboxmailcode1')
    expect(await there.edit(id, { label: '', password: 'sandboxmailcode2' })).toEqual({
      id,
      email: 'ann@163.com',
      providerHint: '163',
    })
    expect(await failure(here.upsert({ ...ann, email: 'ANN@163.com' }))).toBe('mail_account_duplicate')
    expect(await here.credential(id)).toBe('sandboxmailcode2')
    await here.remove(id)
    await there.refresh()
    expect(await there.list()).toEqual([])
    expect(await failure(there.upsert({ ...ann, id }))).toBe('mail_account_tombstoned')
    expect(changes).toHaveBeenCalledTimes(3)
  })

  test('tell nobody of a list that says the same', async () => {
    const { here } = await twoPhones()
    const changes = vi.fn()
    here.subscribe(changes)
    await here.refresh()
    // The relay answers whoever knows nothing with the whole list, each time.
    await here.refresh()
    expect(changes).not.toHaveBeenCalled()
  })

  test('hold a mailbox once, though the answers to its creation got lost', async () => {
    const { here, there, name } = await twoPhones()
    const request = 'PUT /account/mail-accounts/:id'
    order('hinder', { account: name, request, times: 2 })
    expect(await failure(here.upsert(ann))).toBe('mail_account_sync_unavailable')
    const { id } = await here.upsert(ann)
    expect((await there.list()).map((account) => account.id)).toEqual([id])
  })

  test('hold it once, too, when a gateway answered in place of the relay', async () => {
    const { ctl, there } = await twoPhones()
    const here = directoryBehind(ctl, '/account/mail-accounts/', async (ask) => {
      await ask()
      return new Response('Bad gateway', { status: 502 })
    })
    expect(await failure(here.upsert(ann))).toBe('mail_account_sync_failed')
    const { id } = await here.upsert(ann)
    expect((await there.list()).map((account) => account.id)).toEqual([id])
  })

  test('take a new password where the old one can’t be opened any more', async () => {
    const { here, name } = await twoPhones()
    const { id } = await here.upsert(ann)
    const kept = mailAccountsOf(phone.sandbox.world.accounts.get(name)!)
    const { config, credentialEnvelope } = kept.accounts.get(id)!
    const foreign = { ...credentialEnvelope!, iv: btoa('another one!') }
    kept.write(id, 1, { config, credentialEnvelope: foreign })
    await here.refresh()
    expect(await failure(here.credential(id))).toBe('mail_account_credential_unavailable')
    expect(await here.authInfo(id)).toEqual({ authMethod: 'password', isLost: true })
    expect(await failure(here.oauthStart('gmail', id))).toBe('done')
    await here.edit(id, { password: 'sandboxmailcode3' })
    expect(await here.credential(id)).toBe('sandboxmailcode3')
  })

  test('keep a provider that only newer apps know until somebody chooses another', async () => {
    const { here, name } = await twoPhones()
    const { id } = await here.upsert(ann)
    const kept = mailAccountsOf(phone.sandbox.world.accounts.get(name)!)
    const { credentialEnvelope } = kept.accounts.get(id)!
    const config = { email: 'ann@163.com', providerHint: 'Exchange (on premises)' }
    kept.write(id, 1, { config, credentialEnvelope })
    // The phone's plug-in gets the account as it is shown, and knows no other members.
    const shown = await here.edit(id, { label: 'Post', providerHint: 'auto' })
    expect(shown).toEqual({ id, email: 'ann@163.com', label: 'Post' })
    expect(kept.accounts.get(id)?.config).toEqual({ ...config, label: 'Post' })
    await here.edit(id, { providerHint: 'qq' })
    expect(kept.accounts.get(id)?.config).toEqual({ ...config, label: 'Post', providerHint: 'qq' })
  })

  test('are nobody’s after a sign-out', async () => {
    const { ctl, here } = await twoPhones()
    await here.upsert(ann)
    ctl.close()
    expect(mailDirectoryOf(ctl)).toBeUndefined()
    expect(await failure(here.refresh())).toBe('unauthorized')
  })

  test.each([
    ['http://relay.example.org', 'mail_account_insecure_transport'],
    ['https://ann:secret@relay.example.org', 'mail_account_sync_unavailable'],
    ['nowhere', 'mail_account_sync_unavailable'],
  ])('are asked for only where nobody listens, not at %s', async (base, code) => {
    const request = vi.fn<typeof fetch>()
    const access = { httpAuth: () => ({ base, token: 't' }), key: () => undefined }
    const directory = createMailAccountDirectory(access, { fetch: request, clock: systemClock })
    expect(await failure(directory.list())).toBe(code)
    expect(await failure(directory.oauthStart('gmail'))).toBe('mail_oauth_invalid_base')
    expect(request).not.toHaveBeenCalled()
  })

  test('don’t go back to an older list', async () => {
    const config = { email: 'ann@b.cn' }
    const credentialEnvelope = { v: 1, alg: 'A256GCM', iv: 'A'.repeat(16), ciphertext: 'A'.repeat(24) }
    const id = '0b7c1d52-6a0e-4c3b-9f7e-2f1f5f0c9a11'
    const account = { id, version: 1, revision: 3, config, credentialEnvelope, deleted: false }
    const lists = [
      { revision: 3, accounts: [account], reset: true },
      { revision: 2, accounts: [], reset: false },
      { revision: 4, accounts: [{ ...account, config: { email: 'eve@b.cn' } }], reset: false },
    ]
    const access = {
      httpAuth: () => ({ base: 'https://relay.example.org', token: 't' }),
      key: () => undefined,
    }
    const request: typeof fetch = async () => Response.json(lists.shift())
    const directory = createMailAccountDirectory(access, { fetch: request, clock: systemClock })
    expect(await directory.list()).toEqual([{ id, ...config }])
    expect(await failure(directory.refresh())).toBe('mail_account_invalid_response')
    expect(await failure(directory.refresh())).toBe('mail_account_invalid_response')
    expect(await directory.list()).toEqual([{ id, ...config }])
  })

  test('give up a relay that doesn’t answer', async () => {
    const clock = new ManualClock()
    const silent = vi.fn(
      (_: unknown, init?: RequestInit) =>
        new Promise<Response>((_resolve, reject) =>
          init?.signal?.addEventListener('abort', () => reject(init.signal?.reason)),
        ),
    )
    const access = {
      httpAuth: () => ({ base: 'https://relay.example.org', token: 't' }),
      key: () => undefined,
    }
    const directory = createMailAccountDirectory(access, { fetch: silent as typeof fetch, clock })
    const saving = failure(directory.upsert(ann))
    await clock.advance(20_000)
    expect(await saving).toBe('mail_account_sync_unavailable')
    expect(silent).toHaveBeenCalledOnce()
  })
})

describe('servers entered by hand', () => {
  test('follow the account, and change only on the version that was read', async () => {
    const { here, there } = await twoPhones()
    const { id } = await here.upsert(ann)
    expect(await here.readManualProfileSnapshot(id)).toEqual({ version: 0, profile: null })
    await here.writeManualProfile(id, servers, 0)
    expect(await there.readManualProfileSnapshot(id)).toEqual({ version: 1, profile: servers })
    expect(await failure(there.writeManualProfile(id, null, 0))).toBe('mail_account_conflict')
    await there.writeManualProfile(id, null, 1)
    expect(await here.readManualProfile(id)).toBeNull()
  })

  test('are known without a network, and written once though the answer got lost', async () => {
    const { here, name } = await twoPhones()
    const { id } = await here.upsert(ann)
    const request = '/account/mail-accounts/:id/manual-profile'
    order('hinder', { account: name, request: `PUT ${request}` })
    await here.writeManualProfile(id, servers)
    order('hinder', { account: name, request: `GET ${request}`, times: 2 })
    expect(await here.readManualProfileSnapshot(id)).toEqual({ version: 1, profile: servers })
    expect(await failure(here.writeManualProfile(id, null))).toBe('mail_account_sync_unavailable')
  })
})

describe('a sign-in with a provider', () => {
  const agree = (authorizeUrl: string, answer: string) => fetch(`${authorizeUrl}&${answer}`)

  async function signIn(directory: MailAccountDirectory, id?: string) {
    const start = await directory.oauthStart('outlook', id)
    expect(await failure(directory.completeOAuth(start.id))).toBe('mail_oauth_pending')
    await agree(start.authorizeUrl, 'as=demo@outlook.com')
    return start
  }

  test('makes an account, also when its answer got lost', async () => {
    const { here, there, name } = await twoPhones()
    const start = await signIn(here)
    order('hinder', { account: name, request: 'POST /mail/oauth/complete' })
    const made = await here.completeOAuth(start.id)
    expect(made).toMatchObject({ id: start.accountId, email: 'demo@outlook.com' })
    expect(await here.completeOAuth(start.id)).toEqual(made)
    expect(await there.authInfo(made.id)).toEqual({ authMethod: 'oauth2', provider: 'outlook' })
    expect(await failure(there.edit(made.id, { password: 'x' }))).toBe('mail_oauth_credential_invalid')
    expect(await there.revokeOAuth(made.id)).toMatchObject({ revoked: false })
  })

  test('that the user refuses makes none', async () => {
    const { here } = await twoPhones()
    const start = await here.oauthStart('gmail')
    await agree(start.authorizeUrl, 'refuse=1')
    expect(await failure(here.completeOAuth(start.id))).toBe('mail_oauth_denied')
    expect(await here.list()).toEqual([])
  })

  describe('that ends soon', () => {
    async function endingSignIn() {
      const phones = await twoPhones()
      order('mailSignIns', { tokenMs: 59_000 })
      const { id } = await phones.here.completeOAuth((await signIn(phones.here)).id)
      const former = JSON.parse((await phones.there.readCredential(id)).secret)
      order('mailSignIns', { tokenMs: 3_600_000 })
      return { ...phones, id, former }
    }
    const stored = async (directory: MailAccountDirectory, id: string) => {
      await directory.refresh()
      return (await directory.readCredential(id)).bundle
    }

    test('is renewed once for all who ask', async () => {
      const { here, there, id, former } = await endingSignIn()
      const [one, other] = await Promise.all([here.credential(id), here.credential(id)])
      expect(one).toBe(other)
      expect(one).not.toBe(former.accessToken)
      await vi.waitFor(async () => expect((await stored(there, id))?.accessToken).toBe(one))
      expect(await here.credential(id)).toBe(one)
    })

    test('waits for a relay that is away, which is no trouble of the sign-in', async () => {
      const { ctl, id, former } = await endingSignIn()
      const directory = directoryBehind(ctl, '/mail/oauth/refresh', () => Promise.reject(new TypeError()))
      expect(await failure(directory.credential(id))).toBe('mail_account_sync_unavailable')
      expect(await directory.credential(id)).not.toBe(former.accessToken)
    })

    test('is renewed again only when the relay has the one before', async () => {
      const { here, there, id, name } = await endingSignIn()
      order('mailSignIns', { tokenMs: 59_000 })
      order('hinder', { account: name, request: 'PUT /account/mail-accounts/:id', ms: 10_000 })
      await here.credential(id)
      const latest = await here.credential(id)
      await vi.waitFor(async () => expect((await stored(there, id))?.accessToken).toBe(latest))
      expect(await failure(here.credential(id))).toBe('done')
    })

    test('is kept until the relay takes it', async () => {
      const { here, there, id, name, former } = await endingSignIn()
      const request = 'PUT /account/mail-accounts/:id'
      order('hinder', { account: name, request, times: 2, error: 'Down' })
      const renewed = await here.credential(id)
      expect((await stored(there, id))?.accessToken).toBe(former.accessToken)
      await vi.waitFor(async () => {
        expect(await here.credential(id)).toBe(renewed)
        expect((await stored(there, id))?.accessToken).toBe(renewed)
      })
    })

    test('is kept by the phone, sealed, when the app is closed before that', async () => {
      const { ctl, id, name } = await endingSignIn()
      const kept = new Map<string, RenewedSignIn>()
      const start = () =>
        createMailAccountDirectory(ctl.mailAccess!, undefined, {
          get: async (key) => kept.get(key),
          set: async (key, value) => void kept.set(key, value),
          delete: async (key) => void kept.delete(key),
        })
      order('hinder', { account: name, request: 'PUT /account/mail-accounts/:id', times: 1, error: 'Down' })
      const renewed = await start().credential(id)
      expect([kept.size, JSON.stringify([...kept])]).toEqual([1, expect.not.stringContaining(renewed)])
      expect(await start().credential(id)).toBe(renewed)
      await vi.waitFor(() => expect(kept.size).toBe(0))
    })

    test('counts no more once the user has signed in anew elsewhere, though the relay never got it', async () => {
      const { here, there, id, name } = await endingSignIn()
      order('hinder', { account: name, request: 'PUT /account/mail-accounts/:id', times: 9, error: 'Down' })
      await here.credential(id)
      await there.completeOAuth((await signIn(there, id)).id)
      await here.refresh()
      const { secret } = await there.readCredential(id)
      expect(await here.credential(id)).toBe(JSON.parse(secret).accessToken)
    })

    test('doesn’t take the place of a newer one from another device', async () => {
      const { here, there, id, name } = await endingSignIn()
      order('hinder', { account: name, request: 'POST /mail/oauth/refresh', ms: 20_000 })
      const renewing = here.credential(id)
      const newer = await there.completeOAuth((await signIn(there, id)).id)
      const { secret } = await there.readCredential(newer.id)
      await renewing
      await new Promise((resolve) => setTimeout(resolve, 100))
      await there.refresh()
      expect((await there.readCredential(id)).secret).toBe(secret)
      expect(await here.credential(id)).toBe(JSON.parse(secret).accessToken)
    })
  })
})
