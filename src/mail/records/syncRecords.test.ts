/*
 * Runs the parsers of the account sync on sound and broken records, mostly as tables in which each
 * row changes one thing about a record that is accepted. Some parsers throw and others return
 * undefined, so a helper brings both to the one word "refused". Beyond plain acceptance, the tests
 * pin down what survives a round trip: members this app can't read come back when an account is
 * saved, and a sealed profile opens only for its own account.
 */
import { describe, expect, test } from 'vitest'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { parseMailAccountIcon } from './accountIcon.ts'
import {
  type MailAccountConfig,
  parseMailAccountAck,
  parseMailAccountConfig,
  parseMailAccountList,
  parseMailAccountMutation,
} from './accountRecords.ts'
import { parseCredentialEnvelope } from './credentialEnvelope.ts'
import {
  type AccountCipher,
  isManualProfileOnlyId,
  openManualProfile,
  parseManualMailServers,
  parseManualProfileEntry,
  sealManualProfile,
} from './manualProfile.ts'
import {
  mailOAuthCompleteRequest,
  parseMailCredentialBundle,
  parseMailOAuthCredential,
  parseMailOAuthStart,
  serializeAccountCredential,
} from './oauthRecords.ts'
import { isSafeAuthUrl, MailAccountSyncProtocolError, normalizeEmail } from './syncChecks.ts'

/**
 * It has to be in small letters, with a version digit from 1 to 8 and one of 8, 9, a or b opening
 * the fourth group. Other tests put it in capitals to have it refused.
 */
const id = '123e4567-e89b-12d3-a456-426614174000'
/**
 * Zero bytes are enough, as the envelope check looks at the length and the form of the base64 and
 * not at its content.
 */
const base64Of = (bytes: number) => bytesToBase64(new Uint8Array(bytes))
const envelope = { v: 1, alg: 'A256GCM', iv: base64Of(12), ciphertext: base64Of(16) }

/** What becomes of a record when a check takes it, or "refused". */
function attempt(check: () => unknown) {
  // Only the protocol error counts as a refusal. Any other error, such as a TypeError from a
  // careless parser, fails the test here.
  try {
    return check() ?? 'refused'
  } catch (error) {
    expect(error).toBeInstanceOf(MailAccountSyncProtocolError)
    return 'refused'
  }
}

// The last address has 309 + 12 = 321 characters, one more than allowed.
test.each([
  [' Ann@Example.ORG ', 'ann@example.org'],
  ['ann@example', undefined],
  ['ann@@example.org', undefined],
  ['ann b@example.org', undefined],
  [`${'a'.repeat(309)}@example.org`, undefined],
])('the address %j is %s', (text, email) => expect(normalizeEmail(text)).toBe(email))

// Plain http passes only for this machine. The last two fail for a user name in the address and
// for the blank in front.
test.each([
  ['https://login.example.org/x', true],
  ['http://login.example.org/x', false],
  ['http://127.0.0.1:8080/x', true],
  ['http://[::1]/x', true],
  ['https://ann@login.example.org/', false],
  [' https://login.example.org/', false],
])('%s is a safe page to sign in: %s', (url, safe) => expect(isSafeAuthUrl(url)).toBe(safe))

describe('an encrypted secret', () => {
  // Each row replaces or adds one member of the sound envelope. The greatest ciphertext, 196,608
  // bytes, is accepted and one byte more is not; 15 bytes can't hold the 16 of the tag. An iv of
  // 18 bytes has 24 characters, just within the limit on the text, so it is the decoded length
  // that refuses it. The broken base64 also has 24 characters, a multiple of four, and fails for
  // its third equals sign.
  test.each([
    ['as agreed', {}, envelope],
    [
      'of the greatest length',
      { ciphertext: base64Of(196_608) },
      { ...envelope, ciphertext: base64Of(196_608) },
    ],
    ['too long', { ciphertext: base64Of(196_609) }, 'refused'],
    ['without its tag', { ciphertext: base64Of(15) }, 'refused'],
    ['with a longer start', { iv: base64Of(18) }, 'refused'],
    ['with a text for the version', { v: '1' }, 'refused'],
    ['with a fifth member', { more: 1 }, 'refused'],
    ['in broken base64', { ciphertext: `${'A'.repeat(21)}===` }, 'refused'],
  ])('%s', (_, changes, result) =>
    expect(attempt(() => parseCredentialEnvelope({ ...envelope, ...changes }))).toEqual(result),
  )
})

describe('the account list', () => {
  // The icon of null counts as no icon, so it appears neither in the cleaned config nor among the
  // unreadable members.
  const config = { email: 'Ann@Example.org', label: ' Work ', providerHint: 'Gmail', icon: null }
  const account = { id, version: 1, revision: 0, config, credentialEnvelope: envelope, deleted: false }

  test('is cleaned', () => {
    const list = parseMailAccountList({ revision: 3, accounts: [account], reset: true })
    expect(list.accounts[0]?.config).toEqual({
      email: 'ann@example.org',
      label: 'Work',
      providerHint: 'gmail',
    })
  })

  // The extra member shows that a list from a newer server is still read.
  const listed = (...accounts: unknown[]) =>
    parseMailAccountList({ revision: 3, accounts, reset: false, later: 1 }).accounts

  // The broken account stands beside a sound one. A length of 1 shows that one bad row is dropped
  // without taking the list with it.
  test.each([
    ['without a secret', { credentialEnvelope: null }],
    ['with an id in capitals', { id: id.toUpperCase() }],
    ['of version 0', { version: 0 }],
    ['with a bad address', { config: { email: 'ann' } }],
  ])('goes without an account %s', (_, changes) =>
    expect(listed({ ...account, ...changes }, account)).toHaveLength(1),
  )

  // Here the list itself is wrong, and it is refused as a whole.
  test.each([{ accounts: null }, { revision: -1 }, { reset: undefined }])('is none with %j', (changes) =>
    expect(attempt(() => parseMailAccountList({ revision: 3, accounts: [], reset: true, ...changes }))).toBe(
      'refused',
    ),
  )

  // These members can't be read, so they are set aside on reading and merged back on saving. The
  // first row has a member that is itself called "more", which must not get mixed up with the
  // field that holds the set-aside ones. The label of 201 characters is one over the limit.
  test.each([
    ['a member from the future', { signature: { text: 'Ann' }, more: 1 }],
    ['an icon of a kind from the future', { icon: { kind: 'emoji', text: 'A' } }],
    ['a label that is no text', { label: { zh: '工作', en: 'Work' } }],
    ['a longer label', { label: 'W'.repeat(201) }],
    ['a provider in words', { providerHint: 'Exchange (on premises)' }],
  ])('gives back %s when the account is saved', (_, later) => {
    const clean = { email: 'ann@example.org', label: 'Work', providerHint: 'gmail' }
    // The extra member beside the config belongs to the row and isn't kept; only those inside the
    // config are.
    const [read] = listed({ ...account, later: 1, config: { ...config, ...later } })
    if (!read || read.deleted) throw new Error('No account')
    const save = (changes: Partial<MailAccountConfig>) =>
      parseMailAccountMutation({
        ...{ baseVersion: 1, mutationId: id, deleted: false },
        config: { ...read.config, ...changes },
        credentialEnvelope: read.credentialEnvelope,
      })
    expect(save({}).config).toEqual({ ...clean, ...later })
    // A new icon wins over an unreadable one from before, because the checked members are spread
    // after the set-aside ones. The other unreadable members stay.
    const icon = { kind: 'provider', id: 'qq' } as const
    expect(save({ icon }).config).toEqual({ ...clean, ...later, icon })
  })

  test('keeps an account whose secret only newer apps can open, and never saves such a secret', () => {
    // Reading asks only that the secret is a record, so version 2 gets through. Saving checks it
    // fully and refuses. The cast is there because the types don't allow such a change.
    const [read] = listed({ ...account, credentialEnvelope: { ...envelope, v: 2 } })
    const change = { ...read, baseVersion: 1, mutationId: id } as never
    expect(read).toMatchObject({ config: { email: 'ann@example.org' } })
    expect(attempt(() => parseMailAccountMutation(change))).toBe('refused')
  })

  test('an answer to a change may have revision 0, never version 0', () => {
    // A revision may be 0, while the version of a stored account starts at 1.
    const ack = { ok: true, id, version: 1, revision: 0 }
    expect(parseMailAccountAck({ ...ack, later: 1 })).toEqual(ack)
    expect(attempt(() => parseMailAccountAck({ ...ack, version: 0 }))).toBe('refused')
  })
})

describe('the icon of an account', () => {
  // The length is written into the last of its four bytes, so the data must stay under 256 bytes.
  // Four zeros stand in the place of the checksum.
  const chunk = (type: string, data: number[]) => [
    ...[0, 0, 0, data.length],
    ...new TextEncoder().encode(type),
    ...data,
    ...[0, 0, 0, 0],
  ]
  // Width, height, bit depth and colour type, then compression, filter and interlace as zeros: 4 +
  // 4 + 5 = 13 bytes, the length that a header must have.
  const header = (depth = 8, colour = 6, side = 96) => [
    ...[0, 0, 0, side],
    ...[0, 0, 0, side],
    depth,
    colour,
    0,
    0,
    0,
  ]
  const png = (...chunks: number[][]) => Uint8Array.from([137, 80, 78, 71, 13, 10, 26, 10, ...chunks.flat()])
  const end = chunk('IEND', [])
  const icon = (bytes: Uint8Array) => ({
    kind: 'custom',
    dataUrl: `data:image/png;base64,${bytesToBase64(bytes)}`,
  })

  // Each refused row breaks one rule of the walk over the chunks. Colour type 2 allows depths of 8
  // and 16 but not 4; a second header isn't at the first position; the extra zero lies beyond the
  // end chunk; and without an end chunk the loop runs out and answers false.
  test.each([
    ['as agreed', png(chunk('IHDR', header()), chunk('IDAT', [1]), end), true],
    ['of another size', png(chunk('IHDR', header(8, 6, 95)), chunk('IDAT', [1]), end), false],
    ['with a depth that its colours lack', png(chunk('IHDR', header(4, 2)), chunk('IDAT', [1]), end), false],
    ['without a picture', png(chunk('IHDR', header()), end), false],
    [
      'with two headers',
      png(chunk('IHDR', header()), chunk('IHDR', header()), chunk('IDAT', [1]), end),
      false,
    ],
    ['with something behind it', png(chunk('IHDR', header()), chunk('IDAT', [1]), end, [0]), false],
    ['without an end', png(chunk('IHDR', header()), chunk('IDAT', [1])), false],
  ])('is a picture %s', (_, bytes, accepted) =>
    expect(parseMailAccountIcon(icon(bytes))).toEqual(accepted ? icon(bytes) : undefined),
  )

  test('is written in one way only', () => {
    // Two bytes of data make the file 8 + 25 + 14 + 12 = 59 bytes long, which leaves two over
    // after groups of three, so the text ends in a single equals sign. The last byte is zero,
    // hence the "A" before it.
    const { kind, dataUrl } = icon(png(chunk('IHDR', header()), chunk('IDAT', [1, 2]), end))
    expect(dataUrl).toMatch(/A=$/)
    // "B" differs from "A" only in a bit that decoding throws away. The bytes are the same, yet
    // the text is refused.
    expect(parseMailAccountIcon({ kind, dataUrl: dataUrl.replace(/A=$/, 'B=') })).toBeUndefined()
    // An empty record is not the same as no icon: it is refused with a message of its own.
    expect(() => parseMailAccountConfig({ email: 'a@b.cn', icon: {} })).toThrow('邮箱图标格式不正确')
    expect(parseMailAccountIcon({ kind: 'provider', id: 'qq' })).toEqual({ kind: 'provider', id: 'qq' })
    expect(parseMailAccountIcon({ kind: 'provider', id: 'none' })).toBeUndefined()
  })
})

describe('signing in with a provider', () => {
  const oauth = {
    kind: 'tovra.mail.oauth.v1',
    provider: 'outlook',
    accessToken: 'a',
    refreshToken: 'r',
    expiresAt: 1,
    clientId: 'c',
    tenant: 'common',
    updatedAt: 2,
    scope: 'mail',
  }
  // The rows change the Outlook credential above, so its tenant is what makes the Gmail row fail.
  test.each([
    ['all of it', {}, true],
    ['a tenant of Gmail', { provider: 'gmail' }, false],
    ['a tenant with two dots', { tenant: 'a..b' }, false],
    ['a line break in the token', { accessToken: 'a\nb' }, false],
    ['more', { more: 1 }, false],
  ])('the credential with %s', (_, changes, accepted) => {
    const text = JSON.stringify({ ...oauth, ...changes })
    expect(parseMailOAuthCredential(text)).toEqual(accepted ? oauth : undefined)
  })
  // The text opens like JSON but doesn't parse, and that must give undefined rather than an error.
  test('a password is no credential', () => expect(parseMailOAuthCredential('{secret')).toBeUndefined())

  test('a bundle speaks of one account', () => {
    // The address has a capital inside the envelope and others outside. They match once
    // normalized, and the envelope text still comes back letter for letter.
    const credentialEnvelope = JSON.stringify({
      kind: 'tovra.mail.account-credential.v1',
      accountId: 'a',
      email: 'Ann@example.org',
      ciphertext: `${base64Of(12)}.${base64Of(18)}`,
    })
    const bundle = { accountId: 'a', email: 'ANN@example.org', credentialEnvelope }
    expect(parseMailCredentialBundle(bundle)).toEqual({ ...bundle, email: 'ann@example.org' })
    expect(parseMailCredentialBundle({ ...bundle, accountId: 'b' })).toBeUndefined()
    expect(parseMailCredentialBundle({ ...bundle, email: 'bob@example.org' })).toBeUndefined()
    // Serializing, unlike reading the bundle, writes the address in small letters.
    expect(serializeAccountCredential(JSON.parse(credentialEnvelope))).toContain('"email":"ann@example.org"')
    expect(() => serializeAccountCredential(JSON.parse('{}'))).toThrow(
      'Invalid mail account credential envelope',
    )
  })

  test('its start and its end', () => {
    // The start is an answer and may have further members, but it must expire later than 0.
    const start = { id: 's', accountId: 'a', authorizeUrl: 'https://login.example.org/', expiresAt: 5 }
    expect(parseMailOAuthStart({ ...start, later: 1 })).toEqual(start)
    expect(parseMailOAuthStart({ ...start, expiresAt: 0 })).toBeUndefined()
    expect(parseMailOAuthStart({ ...start, authorizeUrl: 'http://login.example.org/' })).toBeUndefined()
    const completion = { sessionId: 's', baseVersion: 0, mutationId: id }
    expect(mailOAuthCompleteRequest(completion)).toEqual(completion)
    expect(mailOAuthCompleteRequest({ ...completion, mutationId: 'm' })).toBeUndefined()
  })
})

describe('servers entered by hand', () => {
  // Capitals and blanks at the ends are there to be cleaned away; the expected form follows below.
  const server = { host: ' IMAP.Example-Mail.cn ', port: 993, encryption: 'tls', username: ' ann ' }
  const servers = { imap: server, smtp: server, imapPassword: 'one', smtpPassword: 'two' }
  const clean = { ...server, host: 'imap.example-mail.cn', username: 'ann' }
  // This runs while the tests are collected, so a failure here stops the file before any of them
  // starts.
  const profile = parseManualMailServers(servers)

  // An IPv4 address fails because the last part of a host must be letters. A user name of one
  // blank is empty after trimming.
  test.each([
    ['an address', { host: '10.0.0.1' }],
    ['a name of the local network', { host: 'mail.local' }],
    ['a name for examples', { host: 'mail.example.com' }],
    ['port 0', { port: 0 }],
    ['an unknown encryption', { encryption: 'ssl' }],
    ['no user', { username: ' ' }],
  ])('can’t have %s', (_, changes) =>
    expect(() => parseManualMailServers({ ...servers, imap: { ...server, ...changes } })).toThrow(
      '手动邮箱服务器设置不正确',
    ),
  )

  test('need passwords of one line', () => {
    expect(profile).toEqual({ ...servers, imap: clean, smtp: clean })
    expect(() => parseManualMailServers({ ...servers, smtpPassword: 'a\nb' })).toThrow(
      '收件和发件密码均须有效',
    )
    // What is no record at all gets the general message, before any server or password is looked
    // at.
    expect(() => parseManualMailServers(undefined)).toThrow('邮件账号同步数据格式不正确')
  })

  test('open only with the key and for the account that they were sealed with', async () => {
    const cipherWith = (key: string): AccountCipher => ({
      encrypt: async (text) => `${base64Of(12)}.${btoa(encodeURIComponent(key + text))}`,
      async decrypt(cipherText) {
        const text = decodeURIComponent(atob(cipherText.split('.')[1]!))
        if (!text.startsWith(key)) throw new Error('wrong key')
        return text.slice(key.length)
      },
    })
    // Sealed under an address with a capital and opened with small letters, which works because
    // sealing normalizes it.
    const sealed = await sealManualProfile(cipherWith('k'), id, 'Ann@example.org', profile)
    expect(await openManualProfile(cipherWith('k'), id, 'ann@example.org', sealed)).toEqual(profile)
    const failure = '手动邮箱配置无法解密或账号不匹配'
    // The wrong key fails in decrypting, the wrong address only in the comparison afterwards, and
    // both end in the same message.
    await expect(openManualProfile(cipherWith('x'), id, 'ann@example.org', sealed)).rejects.toThrow(failure)
    await expect(openManualProfile(cipherWith('k'), id, 'bob@example.org', sealed)).rejects.toThrow(failure)
    await expect(sealManualProfile(cipherWith('k'), 'a', 'ann@example.org', profile)).rejects.toThrow()
  })

  test('have an entry with the server', () => {
    // Version 0 without an envelope is a valid entry, whereas an empty envelope is refused.
    const entry = { email: 'Ann@example.org', version: 0, envelope: null }
    expect(parseManualProfileEntry({ ...entry, later: 1 })).toEqual({ ...entry, email: 'ann@example.org' })
    expect(attempt(() => parseManualProfileEntry({ ...entry, envelope: {} }))).toBe('refused')
    expect(isManualProfileOnlyId(`manual-profile-only:${id}`)).toBe(true)
    expect(isManualProfileOnlyId(`manual-profile-only:${id.toUpperCase()}`)).toBe(false)
  })
})
