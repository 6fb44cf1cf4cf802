/*
 * Puts what another program needs to reach a colleague into words: four fields, which the sheet
 * lists one by one, and a single text for copying that is built from the same fields plus a
 * command for each kind of shell. Labels and hints stay in their source language here and are
 * translated where they are shown. The addresses are those that the test question uses.
 */
import type { Locale } from '#i18n/locale.ts'
import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'
import { apiBaseUrl, apiCallUrl } from './probeColleagueApi.ts'

interface ApiAccessFacts {
  name: string
  model: string
  secret: string
}

/** What a program has to be told, with where it belongs. */
export const apiKeyFields = ({ model, secret }: Omit<ApiAccessFacts, 'name'>) => [
  {
    label: 'Base URL',
    hint: '填在软件的「API 地址 / Base URL」那一栏；软件要是自己会补 /v1，填不带 /v1 的也行',
    value: apiBaseUrl,
  },
  { label: '调用 URL', hint: '完整请求地址（POST），支持 stream: true 流式输出', value: apiCallUrl },
  { label: '模型名', hint: 'model 参数填这个（也可以留空）；改名、换模型都不影响', value: model },
  { label: 'API Key', hint: '直接粘贴到软件的 API Key 栏，不用加 Bearer', value: secret },
]

/** What a program has to be told, with an example for each kind of terminal, for whoever sets it up. */
export function apiKeyCopyText({ name, model, secret }: ApiAccessFacts, tr: Translate): string {
  // Without a name another sentence is taken, so that no empty 「」 is left in the heading.
  const heading = name
    ? fillPlaceholders(tr('AI 同事「{name}」的 API（OpenAI 兼容接口），把下面四项填进你的软件：'), { name })
    : tr('AI 同事的 API（OpenAI 兼容接口），把下面四项填进你的软件：')
  // The number is picked from the string by position, so it has to hold as many signs as there are
  // fields.
  const fields = apiKeyFields({ model, secret }).map(
    ({ hint, label, value }, at) => `${'①②③④'[at]} ${tr(label)} —— ${tr(hint)}\n${value}`,
  )
  // JSON takes care of double quotes and line breaks in the model; single quotes are left to the
  // two functions that put the body into a command.
  const request = (content: string) => JSON.stringify({ model, messages: [{ role: 'user', content }] })
  return [
    heading,
    ...fields,
    `${tr('在终端里试一下（macOS / Linux，bash / zsh）：')}\n${curlLine(secret, request(tr('你好')))}`,
    `${tr('Windows 用 PowerShell 试一下：')}\n${powerShellLine(secret, request('hello'))}`,
    tr('长回答建议用流式（stream: true）'),
  ].join('\n\n')
}

/**
 * Nothing can be escaped inside single quotes in bash or zsh, so each quote closes the string,
 * adds an escaped one and opens it again: it's becomes it'\''s.
 */
const curlLine = (secret: string, body: string) =>
  `curl ${apiCallUrl} -H 'Authorization: Bearer ${secret}' -H 'Content-Type: application/json' -d '${body.replaceAll("'", String.raw`'\''`)}'`

/**
 * PowerShell writes a single quote inside single quotes by doubling it: it's becomes it''s.
 */
const powerShellLine = (secret: string, body: string) =>
  `(Invoke-RestMethod -Method Post -Uri '${apiCallUrl}' -Headers @{ Authorization = 'Bearer ${secret}' } -ContentType 'application/json; charset=utf-8' -Body '${body.replaceAll("'", "''")}').choices[0].message.content`

/**
 * Expects a time that a Date can hold, as format throws a RangeError for others. The year isn't
 * shown, and the time zone is that of the device.
 */
export const formatApiKeyTime = (ms: number, locale: Locale) =>
  new Intl.DateTimeFormat(locale === 'en' ? 'en-US' : 'zh-CN', {
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
  }).format(ms)
