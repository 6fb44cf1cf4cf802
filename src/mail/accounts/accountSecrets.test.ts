import { expect, test } from 'vitest'
import { importE2eKey } from '#relay/socket/cipher.ts'
import { accountCipher, oauthEnvelope, openOAuthEnvelope } from './AccountSecrets.ts'
import { openAccountCredential, sealAccountCredential } from './credentialSeal.ts'

const cipherOf = async (byte: number) => {
  const key = await importE2eKey(new Uint8Array(32).fill(byte))
  return accountCipher({ key: () => key })
}
const ann = { id: '0b7c1d52-6a0e-4c3b-9f7e-2f1f5f0c9a11', email: 'ann@b.cn' }
const signIn = JSON.stringify({
  ...{ kind: 'tovra.mail.oauth.v1', provider: 'gmail', accessToken: 'a', refreshToken: 'r' },
  ...{ expiresAt: 1, clientId: 'c', updatedAt: 1 },
})

test.each([
  ['its mailbox', { email: 'Ann@b.cn ' }, 1, 'secret'],
  ['another account', { id: '0b7c1d52-6a0e-4c3b-9f7e-2f1f5f0c9a12' }, 1, undefined],
  ['another address', { email: 'eve@b.cn' }, 1, undefined],
  ['another key', {}, 2, undefined],
])('a sealed password opens for %s: %s', async (_, mailbox, byte, expected) => {
  const envelope = await sealAccountCredential(await cipherOf(1), ann, 'secret')
  const opening = openAccountCredential(await cipherOf(byte), { ...ann, ...mailbox }, envelope)
  if (expected) expect(await opening).toBe(expected)
  else await expect(opening).rejects.toMatchObject({ code: 'mail_account_credential_unavailable' })
})

test.each([
  ['as it was sealed', {}, true],
  ['under the name of another account', { accountId: 'other' }, false],
  ['under another address', { email: 'eve@b.cn' }, false],
])('a sign-in from the relay %s is taken: %s', async (_, changes, isTaken) => {
  const cipher = await cipherOf(1)
  const { credentialEnvelope } = await oauthEnvelope(cipher, ann.id, ann.email, signIn)
  const opening = openOAuthEnvelope(cipher, JSON.stringify({ ...JSON.parse(credentialEnvelope), ...changes }))
  if (isTaken) expect((await opening).secret).toBe(signIn)
  else await expect(opening).rejects.toMatchObject({ code: 'mail_oauth_credential_invalid' })
})
