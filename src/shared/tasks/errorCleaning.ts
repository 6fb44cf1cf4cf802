/** Stands for an error that says nothing. */
export const taskErrorPlaceholder = '任务未正常完成，未提供可显示的原因'

const depthLimit = 8
const nestedErrorLimit = 32

/** The text of an error value, without stack traces and credentials. */
export function redactedErrorText(value: unknown): string {
  const text = withoutStackTrace(flatten(value, 0, new Set()))
  return text ? withoutCredentials(text) : taskErrorPlaceholder
}

/** An error, its cause and the errors inside it; a cycle is told once. */
function flatten(value: unknown, depth: number, seen: Set<unknown>): string {
  if (value === undefined || value === null || depth > depthLimit) return ''
  if (typeof value !== 'object') return String(value)
  if (seen.has(value)) return ''
  seen.add(value)
  const error = value as Record<string, unknown>
  const cause = flatten(error.cause, depth + 1, seen)
  const errors = Array.isArray(error.errors) ? error.errors : []
  const omitted = errors.length - nestedErrorLimit
  return [
    headOf(error),
    cause && `Caused by: ${cause}`,
    ...errors.slice(0, nestedErrorLimit).map((nested) => flatten(nested, depth + 1, seen)),
    omitted > 0 && `[${omitted} additional errors omitted]`,
  ]
    .filter(Boolean)
    .join('\n')
}

function headOf({ userMessage, message, code }: Record<string, unknown>): string {
  const isForPeople = typeof userMessage === 'string' && userMessage.trim() !== ''
  const head = isForPeople ? userMessage : typeof message === 'string' ? message : ''
  const name = typeof code === 'string' ? code.trim() : ''
  return name && !head.includes(name) ? [head, name].filter(Boolean).join(' · ') : head
}

const stackLine = /^\s+at\s+(?!\s)(?:.*\(|file:|https?:|\/|\S+:\d+:\d+|async |new )/

const withoutStackTrace = (text: string) =>
  text
    .split(/\r?\n/)
    .filter((line) => !stackLine.test(line))
    .join('\n')
    .trim()

const omission = '[credential omitted]'
/** Takes the place of an omission while the text is cleaned, so that no rule reads the words of another. */
const mark = '\0'

const names = 'api[_-]?key|access[_-]?token|refresh[_-]?token|token|password|passwd|secret|密钥|密码|令牌'
const parameter =
  /(signature=|\b(?:OSSAccessKeyId|X-(?:Amz|Goog)-[\w-]{0,64}|api[_-]?key|key|token|access_token|secret|password)=)[^&#\s]+/gi
const namedValue = new RegExp(
  String.raw`((?:${names})["']?\s*[:=：]\s*)(?=\S)("[^"\r\n]*"?|'[^'\r\n]*'?|[^\r\n,;&]+)`,
  'gi',
)
/** What follows a name is sometimes a complaint about the value and not the value. */
const complaint =
  /^(?:authentication failed|permission denied|invalid credentials|not found|too short|too long|is required|must contain)\b/i
const privateKey = /-----BEGIN [A-Z ]*PRIVATE KEY-----.*?(?:-----END [A-Z ]*PRIVATE KEY-----|$)/gis
const authorization = /\b(?:Bearer|Basic)\s+[A-Za-z0-9+/_=.:~-]+/gi
const accessToken = /\b(?:sk|ghp|gho|github_pat|xox[abprs])[-_][A-Za-z0-9_-]{12,}/g
/** Three segments joined by dots, the first of which holds JSON. */
const webToken = /(^|[^\w-])(?=[\w-]+\.[\w-]+\.[\w-])([\w-]*?)eyJ[\w-]*\.[\w-]+\.[\w-]+/g
const header = /((?:proxy-authorization|authorization|set-cookie|cookie)["']?\s*[:=][ \t]*)[^\r\n]+/gi
const urlUser = /(\/\/)[^\s/?#:@]*:[^\s/?#]*@/g
const bareUser =
  /(^|[\s("'=])[^\s("'=:@/]+:(?!\/\/)\S{1,256}@(?=[A-Za-z0-9-][A-Za-z0-9.-]*(?::\d+)?(?:[/?#\s]|$))/g

function withoutCredentials(text: string): string {
  return text
    .replaceAll(mark, '')
    .replaceAll(omission, mark)
    .replace(parameter, `$1${mark}`)
    .replace(namedValue, (whole, name: string, value: string, at: number, line: string) => {
      // In an address the value has gone already; what follows it is the reason.
      const isGone = value.startsWith(mark) && /[?&][\w-]*$/.test(line.slice(Math.max(0, at - 40), at))
      return isGone || complaint.test(value) ? whole : name + mark
    })
    .replace(privateKey, '[private key omitted]')
    .replace(authorization, mark)
    .replace(accessToken, mark)
    .replace(webToken, `$1$2${mark}`)
    .replace(header, `$1${mark}`)
    .replace(urlUser, `$1${mark}@`)
    .replace(bareUser, `$1${mark}@`)
    .replaceAll(mark, omission)
}
