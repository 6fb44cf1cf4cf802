import { firstCodePoints } from '#shared/text/codePoints.ts'
import { oneLine } from '#shared/text/whitespace.ts'

const credential = '[credential omitted]'

const redactions: readonly (readonly [RegExp, string])[] = [
  [/-----BEGIN ((?:[A-Z0-9]+ )*PRIVATE KEY)-----[\s\S]*?(?:-----END \1-----|$)/g, '[private key omitted]'],
  [/data:[\w/+.-]*(?:;[\w-]+=[^;,\s]*){0,5};base64,[A-Za-z0-9+/=\s]*/gi, '[media bytes omitted]'],
  [/\b(?:bearer|basic)\s+[\w+/=.:~-]+/gi, credential],
  [/(^|[^A-Za-z0-9])(?:sk|gh[oprsu]|github_pat|glpat|xox[abeoprs]|xapp)[-_][\w-]{12,}/gi, `$1${credential}`],
  [/(^|[^\w-])ey[I-L][\w-]*\.[\w-]+\.[\w-]+/g, `$1${credential}`],
  [/((?:authorization|cookie)\\*["']?[^\S\r\n]*[:=][^\S\r\n]*)[^\r\n]+/gi, `$1${credential}`],
  [
    /((?:api[_-]?key|token|password|passwd|secret|密钥|密码|令牌)\\*["']?[^\S\r\n]*[:=：][^\S\r\n]*)(?!\[credential omitted\])(?:"(?:\\.|[^"\\\r\n])*"|'(?:\\.|[^'\\\r\n])*'|[^\s&,;]+)/gi,
    `$1${credential}`,
  ],
  [/(https?:\/\/)[^\s/@:]+:[^\s/@]+@/gi, `$1${credential}@`],
  [/[\w+/=-]{160,}/g, '[opaque payload omitted]'],
]

/** The text without keys, passwords and long data, so that a log may hold it. */
export const redactCallError = (text: string) =>
  redactions.reduce((left, [secret, instead]) => left.replace(secret, instead), text)

/** More of a message never gets into the line. */
const readChars = 10_000

/** What went wrong, in one short line for a log. */
export function callErrorText(error: unknown): string {
  const text = error instanceof Error ? error.message : String(error ?? '')
  return firstCodePoints(oneLine(redactCallError(text.slice(0, readChars))) || '-', 160)
}
