/*
 * Has a person enter mail servers in a sheet of the system and encrypts a profile into base64
 * text. The form starts from the former profile or, without one, from a guess based on the email
 * address.
 */
import { fromBase64, toBase64 } from '../bytes.ts'
import type { Phone } from '../Phone.ts'
import type { Profile, Server } from './mailServers.ts'

const emptyProfile = (email: string): Profile => {
  const domain = email.split('@')[1] ?? ''
  const server = (kind: string, port: number): Server => ({
    host: `${kind}.${domain}`,
    port,
    encryption: 'tls',
    username: email,
  })
  return { imap: server('imap', 993), smtp: server('smtp', 465), imapPassword: '', smtpPassword: '' }
}

/** The form of the system in which a person enters servers; nothing when it was cancelled. */
export async function askForServers(
  phone: Phone,
  email: string,
  former: Profile | undefined,
): Promise<Profile | undefined> {
  const { imap, smtp, imapPassword, smtpPassword } = former ?? emptyProfile(email)
  // The sheet's answer is only the pressed button. The input is read from these same objects
  // afterwards, so they must be handed over themselves, not as copies.
  const fields = {
    imapHost: { label: 'IMAP server', value: imap.host },
    imapPort: { label: 'IMAP port', value: String(imap.port) },
    imapEncryption: { label: 'IMAP encryption', value: imap.encryption as string },
    imapUser: { label: 'IMAP user name', value: imap.username },
    imapPassword: { label: 'IMAP password', value: imapPassword, isSecret: true },
    smtpHost: { label: 'SMTP server', value: smtp.host },
    smtpPort: { label: 'SMTP port', value: String(smtp.port) },
    smtpEncryption: { label: 'SMTP encryption', value: smtp.encryption as string },
    smtpUser: { label: 'SMTP user name', value: smtp.username },
    smtpPassword: { label: 'SMTP password', value: smtpPassword, isSecret: true },
  }
  const pressed = await phone.ask({
    title: 'Mail servers',
    lines: [email],
    fields: Object.values(fields),
    buttons: ['Save', 'Cancel'],
  })
  if (pressed !== 'Save') return undefined
  // Blanks around host and user name are cut off, but passwords stay as typed, since a blank may
  // belong to them.
  const server = (kind: 'imap' | 'smtp'): Server => ({
    host: fields[`${kind}Host`].value.trim(),
    port: Number(fields[`${kind}Port`].value),
    encryption: fields[`${kind}Encryption`].value as Server['encryption'],
    username: fields[`${kind}User`].value.trim(),
  })
  // An SMTP password left empty means that the IMAP one serves for both.
  return {
    imap: server('imap'),
    smtp: server('smtp'),
    imapPassword: fields.imapPassword.value,
    smtpPassword: fields.smtpPassword.value || fields.imapPassword.value,
  }
}

/** Encrypts the servers with the key that the app has handed over for this once. */
export async function sealServers(profile: Profile, exportKey: string) {
  // AES takes keys of 16, 24 or 32 bytes; any other length makes the import fail.
  const key = await crypto.subtle.importKey('raw', fromBase64(exportKey), 'AES-GCM', false, ['encrypt'])
  // AES-GCM must never use an iv twice with the same key, so each sealing draws a new one.
  const iv = crypto.getRandomValues(new Uint8Array(12))
  const text = new TextEncoder().encode(JSON.stringify(profile))
  // The iv stands in front because decryption needs it. A profile of 100 bytes gives 12 + 100 + 16
  // bytes with the tag, which is 172 characters of base64.
  return toBase64(new Blob([iv, await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, text)]))
}
