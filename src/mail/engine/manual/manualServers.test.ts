import { describe, expect, test, vi } from 'vitest'
import { testPhone } from '#relay/testPhone.ts'
import { base64ToBytes, bytesToBase64 } from '#shared/text/base64.ts'
import { startSandbox } from '../../../../sandbox/server.ts'
import { MailAccountSyncClientError } from '../../accounts/errors.ts'
import { mailDirectoryOf } from '../../accounts/mailDirectoryOf.ts'
import type { ManualMailServers } from '../../records/manualProfile.ts'
import { testMail } from '../testMail.ts'

const phone = testPhone(startSandbox)
const email = 'ann@juniper-mail.cn'
const write = 'PUT /account/mail-accounts/:id/manual-profile'

/**
 * Only the IMAP password differs between calls, which is enough to tell whose servers have won.
 */
const serversWith = (imapPassword: string): ManualMailServers => ({
  imap: { host: 'imap.juniper-mail.cn', port: 993, encryption: 'tls', username: 'ann' },
  smtp: { host: 'smtp.juniper-mail.cn', port: 465, encryption: 'tls', username: 'ann' },
  imapPassword,
  smtpPassword: 'two',
})

interface Handed {
  exportKey: string
  useLegacy: boolean
  profile: ManualMailServers | null
}

/**
 * Plays the phone's side of the sealing: the 12 bytes of the IV come first and the ciphertext
 * follows, which is how `openOutboxEdit` splits them.
 */
async function sealed(servers: ManualMailServers, exportKey: string) {
  const key = await crypto.subtle.importKey('raw', base64ToBytes(exportKey), 'AES-GCM', false, ['encrypt'])
  const iv = crypto.getRandomValues(new Uint8Array(12))
  const text = new TextEncoder().encode(JSON.stringify(servers))
  const ciphertext = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, text)
  return bytesToBase64(new Uint8Array([...iv, ...new Uint8Array(ciphertext)]))
}

async function accountWithForm() {
  const ctl = await phone.signIn()
  const directory = mailDirectoryOf(ctl)!
  const { id } = await directory.upsert({ email, credential: 'sandboxmailcode1' })
  const mail = testMail(() => directory)
  const list = () => mail.backend.command('mail.accounts', {})
  await list()
  const handed: Handed[] = []
  /** What the user enters next in the phone's form. */
  const enter = (servers: ManualMailServers) => {
    mail.plugin.configureManual = async (request) => {
      // The ticket is redeemed with the same scope and account id that it was issued for.
      const given = mail.handOffs.take(request.importTicket!, request.scope, request.id!) as Handed
      // A copy is kept, so that later changes to the handed object can't alter what the tests
      // compare.
      handed.push(structuredClone(given))
      return { id, sealed: await sealed(servers, given.exportKey) } as never
    }
  }
  const configure = (version?: number, label = '') =>
    mail.backend.configureManual({ id, email, label }, version)
  // "away" rejects a single write before it reaches the relay. Any other value lets the sandbox
  // hinder two requests, where the write takes effect but its answer is lost.
  const trouble = (relay: string) => {
    const silence = new MailAccountSyncClientError('mail_account_sync_unavailable', 'silence')
    if (relay === 'away') vi.spyOn(directory, 'writeManualProfile').mockRejectedValueOnce(silence)
    else phone.sandbox.control({ action: 'hinder', account: ctl.username, request: write, times: 2 })
  }
  return { ...mail, configure, directory, enter, handed, id, list, trouble }
}

describe('servers entered by hand', () => {
  test('reach the other devices, and the mail servers by a ticket only', async () => {
    const { backend, calls, configure, directory, enter, handOffs, handed, id, plugin } =
      await accountWithForm()
    enter(serversWith('one'))
    expect(await configure(0, 'Work')).toEqual({ id })
    expect(await directory.readManualProfileSnapshot(id)).toEqual({ version: 1, profile: serversWith('one') })
    expect((await directory.list())[0]!.label).toBe('Work')
    // The relay is at version 1 by now, so version 0 is turned down before the form opens. That is
    // why `handed` has only two entries below.
    await expect(configure(0)).rejects.toMatchObject({ code: 'mail_account_conflict' })
    enter(serversWith('other'))
    await configure(1)
    // The first form starts from version 0 with no servers, the second from version 1 with those
    // entered before.
    expect(handed.map(({ useLegacy, profile }) => [useLegacy, profile?.imapPassword])).toEqual([
      [true, undefined],
      [false, 'one'],
    ])
    plugin.answer = ({ importTicket, scope }) => {
      expect(handOffs.take(importTicket!, scope!, id)).toEqual(serversWith('other'))
    }
    await backend.command('mail.sync', { accountId: id })
    expect(calls).toMatchObject([{ account: { deviceProfile: true, authMethod: 'password' } }])
    // The call to the plug-in must not name the mail server; the servers travel only behind the
    // ticket redeemed above.
    expect(JSON.stringify(calls)).not.toContain('imap.')
  })

  // The number is the version at which the relay stands after the failed attempt: 0 if nothing
  // arrived, 1 if only the answer was lost.
  test.each([
    ['was away', 'away', 0],
    ['has them, but could not say so', 'losing answers', 1],
  ])('wait on the phone for a relay that %s', async (_, relay, version) => {
    const { configure, directory, enter, handed, id, list, phone, trouble } = await accountWithForm()
    trouble(relay)
    enter(serversWith('one'))
    expect(await configure(0, 'Work')).toEqual({ id, pending: true })
    // The address itself may be stored in the clear and has the same domain, so the search
    // includes the start of the next JSON field, which only readable servers would show.
    expect(JSON.stringify([...phone.edits.values()])).not.toContain('juniper-mail.cn","port')
    expect((await directory.readManualProfileSnapshot(id)).version).toBe(version)
    // With the relay still at version 0 the waiting edit fits, so a second form opens with its
    // servers. Trouble is set up again because the first one was used up by one write.
    if (!version) {
      trouble(relay)
      await configure(0, 'Work')
      expect(handed[1]!.profile).toEqual(serversWith('one'))
    }
    // Listing the accounts also replays the outbox, and a hindered relay may need more than one
    // round.
    while (phone.edits.size) await list()
    expect(await directory.readManualProfile(id)).toEqual(serversWith('one'))
    expect((await list()).accounts).toMatchObject([{ label: 'Work' }])
    expect((await list()).directoryError).toBeUndefined()
  })

  test('that another device has changed meanwhile are not written over', async () => {
    const { configure, directory, enter, id, list, phone, trouble } = await accountWithForm()
    trouble('away')
    enter(serversWith('one'))
    await configure(0)
    // The other device takes the relay from version 0 to 1 with different servers, so the waiting
    // edit conflicts and can't pass for one already written.
    await directory.writeManualProfile(id, serversWith('theirs'), 0)
    const { directoryError } = await list()
    expect(directoryError).toBe(`${email} · 手动邮箱设置已更新，请重新打开后再保存`)
    expect([phone.edits.size, await directory.readManualProfile(id)]).toEqual([1, serversWith('theirs')])
    await directory.remove(id)
    expect((await list()).directoryError).toBeUndefined()
    // With its account gone, the edit is dropped without being sent, and there is no conflict left
    // to tell of.
    expect(phone.edits.size).toBe(0)
  })

  test('give way to those that the phone finds by itself', async () => {
    const { backend, calls, configure, directory, enter, id, list, phone, plugin, trouble } =
      await accountWithForm()
    // Makes the phone know the account as its own but not as local only, so that restoring
    // discovery has something to undo on both sides.
    const own = { supported: true, accounts: [{ id, email, localOnly: false }] }
    plugin.manualAccounts = async () => own
    expect((await list()).accounts).toMatchObject([{ manual: true }])
    enter(serversWith('one'))
    await configure(0)
    trouble('away')
    enter(serversWith('other'))
    expect(await configure(1)).toEqual({ id, pending: true })
    // The relay is at version 1, so 0 is refused, and the waiting edit must survive the refusal.
    await expect(backend.restoreDiscovery(id, 0)).rejects.toMatchObject({ code: 'mail_account_conflict' })
    expect(phone.edits.size).toBe(1)
    await backend.restoreDiscovery(id, 1)
    expect([phone.edits.size, await directory.readManualProfile(id)]).toEqual([0, null])
    // What this phone had before the servers were shared doesn't come back.
    expect((await list()).accounts[0]).not.toHaveProperty('manual')
    await backend.command('mail.sync', { accountId: id })
    expect(calls[0]!.account).not.toHaveProperty('deviceProfile')
  })

  test('are asked for only where they can be kept', async () => {
    const { backend, configure, id, plugin } = await accountWithForm()
    // Nothing was entered into the form here, which comes back as a cancelled one.
    expect(await configure(0)).toEqual({ cancelled: true })
    await expect(backend.configureManual({ email, label: '' })).rejects.toThrow(
      '邮箱账号已存在，请编辑原账号',
    )
    await expect(backend.configureManual({ id, email: 'x@y.cn', label: '' })).rejects.toThrow(
      '邮箱账号已更改',
    )
    // Without a version only the phone's own servers could be given up, and it has none for this
    // account.
    await expect(backend.restoreDiscovery(id)).rejects.toThrow('此邮箱没有自动发现凭据')
    plugin.manualAccounts = async () => ({ supported: false, accounts: [] })
    // Listing again makes the back end take in the plug-in's new answer.
    await backend.command('mail.accounts', {})
    await expect(configure(0)).rejects.toThrow('本机暂不支持手动服务器设置')
  })
})
