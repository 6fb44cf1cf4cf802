import { PhraseTree } from '../text/phraseTree.ts'
import { collapseEmptyLines, isBlank } from '../text/whitespace.ts'

const hidden = '•••'
const markerOpening = '[mail-credential:'

/** Computers add it for the assistant when they couldn't keep a secret. */
const credentialHintSentence =
  '(系统提示:授权码已收到并从消息中隐去,但宿主暂时无法安全保存,邮箱尚未添加完成 —— 请如实告知用户现在无法安全保存这条授权码,重启后需要重新提供;不要说已保存成功。)'

const secretLabels = [
  '应用专用密码',
  String.raw`App\s*专用密码`,
  '客户端专用密码',
  '客户端授权密码',
  '客户端密码',
  '应用密码',
  '邮箱密码',
  '邮件密码',
  '授权码',
  '授权密码',
  String.raw`(?:IMAP|SMTP)\s*(?:密码|password)`,
  String.raw`app\s*password`,
  String.raw`app[-\s]*specific\s*password`,
  String.raw`application\s*password`,
]
const addressLabels = ['邮箱', '邮件地址', '邮件账号', '邮箱账号', String.raw`e?mail(?:[ \t]*address)?`]

const note = String.raw`(?:（[^（）\n]{1,12}）)?`
const gap = String.raw`[ \t\n]*`
const separators = [
  `${gap}[:：=＝]${gap}`,
  `${gap}(?:是|为|is)${gap}(?:[:：=＝]${gap})?`,
  `(?:错了|不对|失效了?|过期了?|记错了)?${gap}(?:[，,]${gap})?(?:换成|改成|改为|换|重新发)[ \\t\\n]+`,
  String.raw`[ \t\n]+`,
  `(?=[A-Z0-9"'「“（])`,
]
// No mail system takes longer addresses, and the search stays short.
const address = String.raw`[A-Z0-9._%+-]{1,254}@[A-Z0-9.-]{1,253}\.[A-Z]{2,}`

const quotePairs = ['""', "''", '「」', '“”', '『』', '（）']
const secretValues = [
  ...quotePairs.map(([open, close]) => `${open}[^${open}${close}\\n]{8,64}${close}`),
  String.raw`[A-Z]{4}(?:[ \t]+[A-Z]{4}){3}`,
  String.raw`[^\s,;、.，；。．！？）)」』"'“”「『（:=：＝…]{8,64}`,
]

const labelled = (labels: readonly string[], value: string) =>
  new RegExp(`(?:${labels.join('|')})${note}(?:${separators.join('|')})(${value})`, 'gi')

const labelledSecret = labelled(secretLabels, secretValues.join('|'))
const labelledAddress = labelled(addressLabels, address)
const anyAddress = new RegExp(`(?:^|[^A-Z0-9._%+-])(${address})`, 'i')

/** Whether the text could be the password of a mailbox: no word, no number and nothing hidden already. */
export function isPlausibleSecret(candidate: string): boolean {
  const secret = candidate.replace(/\s+/g, '')
  if (candidate.includes('•') || /\[mail-credential:[^[\]]*\]/.test(candidate)) return false
  if (!/^[!-~]{8,64}$/.test(secret)) return false
  return /^[A-Za-z]+$/.test(secret) ? secret.length === 16 : /[A-Za-z]/.test(secret)
}

function secretIn(match: string): string | undefined {
  const isQuoted = match.length > 2 && quotePairs.includes(match[0]! + match.at(-1)!)
  const value = isQuoted ? match.slice(1, -1) : match
  if (isPlausibleSecret(value)) return value
  // Chinese words may follow the password without a gap.
  const wordsAt = value.slice(8).search(/[^!-~]/)
  const start = value.slice(0, wordsAt + 8)
  return wordsAt >= 0 && isPlausibleSecret(start) ? start : undefined
}

export const findLabelledSecrets = (text: string): string[] =>
  [...text.matchAll(labelledSecret)].flatMap((match) => secretIn(match[1]!) ?? [])

export const findLabelledEmails = (text: string): string[] =>
  [...text.matchAll(labelledAddress)].map((match) => match[1]!.toLowerCase())

interface MailCredentials {
  pairs: { email: string; secret: string }[]
  /** The text with the secrets hidden. */
  text: string
}

/** Finds the passwords of mailboxes; without an address in the text nothing counts as one. */
export function detectMailCredentials(text: string): MailCredentials | undefined {
  if (isBlank(text)) return undefined
  const masked = replaceMarkers(text, (marker) => '\0'.repeat(marker.length))
  const labelledEmails = findLabelledEmails(masked)
  const anyEmail = labelledEmails.length ? undefined : anyAddress.exec(masked)?.[1]
  const emails = anyEmail ? [anyEmail.toLowerCase()] : labelledEmails
  const secrets = findLabelledSecrets(masked)
  if (!emails.length || !secrets.length) return undefined
  return {
    pairs: emails.slice(0, secrets.length).map((email, at) => ({ email, secret: secrets[at]! })),
    text: hideSecrets(text, secrets),
  }
}

/** Hides the passwords of mailboxes before a text is kept on the phone. */
export function redactMailCredentials(text: string): string {
  const found = detectMailCredentials(text)
  return found ? replaceMarkers(found.text, (marker) => (marker.startsWith(hidden) ? hidden : marker)) : text
}

/** Prepares a text from a computer for display: hidden passwords show as bullets. */
export function stripMailCredentialMarkers(text: string): string {
  if (!['•', markerOpening, '(系统提示:'].some((sign) => text.includes(sign))) return text
  const shown = replaceMarkers(text, () => hidden).replaceAll(credentialHintSentence, '')
  if (shown === text) return text
  return collapseEmptyLines(shown)
    .replace(/[ \t]+(\n?)/g, (blanks, lineEnd: string) => lineEnd || blanks)
    .trimEnd()
}

/** Undoes that for a text that was edited meanwhile, if it still has as many bullets as there were passwords. */
export function restoreMailCredentialMarkers(edited: string, original: string): string {
  const markers: string[] = []
  replaceMarkers(original, (marker) => {
    markers.push(marker)
    return marker
  })
  const [start = '', ...parts] = edited.split(hidden)
  return parts.length === markers.length
    ? start + parts.map((part, at) => markers[at]! + part).join('')
    : edited
}

/** Replaces each reference to a hidden password together with up to three bullets before it. */
function replaceMarkers(text: string, replace: (marker: string) => string): string {
  const closing = /[\]\n]/g
  let replaced = ''
  let copied = 0
  let at = text.indexOf(markerOpening)
  while (at >= 0) {
    closing.lastIndex = at + markerOpening.length
    const end = closing.exec(text)
    if (!end) break
    if (end[0] === ']') {
      let start = at
      while (start > copied && at - start < hidden.length && text[start - 1] === '•') start--
      replaced += text.slice(copied, start) + replace(text.slice(start, end.index + 1))
      copied = end.index + 1
    }
    at = text.indexOf(markerOpening, end.index)
  }
  return replaced + text.slice(copied)
}

/** Secrets that overlap disappear as one, so that no piece of either stays. */
function hideSecrets(text: string, secrets: readonly string[]): string {
  const phrases = new PhraseTree(secrets)
  const endOfSecretAt = (at: number) => [...phrases.startingAt(text, at)].at(-1)?.length ?? 0
  let shown = ''
  let copied = 0
  for (let at = 0; at < text.length; at++) {
    let end = at + endOfSecretAt(at)
    if (end === at) continue
    for (let inside = at + 1; inside < end; inside++) end = Math.max(end, inside + endOfSecretAt(inside))
    shown += text.slice(copied, at) + hidden
    copied = end
    at = end - 1
  }
  return shown + text.slice(copied)
}
