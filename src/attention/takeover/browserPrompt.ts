/*
 * Derives from a request what a person is shown about it: the site, a title, option labels and a
 * one-line brief. Nothing is remembered between calls, and fixed wording goes through the caller's
 * translate function.
 */
import type { Translate } from '#shared/text/translate.ts'
import type { QuestionOption, QuestionRequest } from '../answer/asks.ts'

/**
 * The whole line has to match, so an address with more words behind it names no site.
 */
const siteLine = /^(?:site|站点[ \t]*\/[ \t]*site)[ \t]*[:：][ \t]*(https?:\/\/\S+)[ \t]*$/i

function originOf(url: string) {
  try {
    const { protocol, origin } = new URL(url)
    return protocol === 'https:' || protocol === 'http:' ? origin : ''
  } catch {
    return ''
  }
}

/** The site that a request is about. Of two that a question names one may be forged, so neither counts. */
export function browserRequestOrigin({ browserTakeover, question = '' }: QuestionRequest) {
  if (browserTakeover?.url) return originOf(browserTakeover.url)
  // Matching lines are counted before their addresses are parsed, so the same address on two lines
  // gives '' too. The empty array makes flatMap drop the other lines.
  const sites = question.split(/\r?\n/).flatMap((line) => siteLine.exec(line)?.[1] ?? [])
  return sites.length === 1 ? originOf(sites[0]!) : ''
}

export const asksMailAuthCode = ({ secret, question }: QuestionRequest) =>
  secret === true && question?.includes('邮箱授权码') === true

export const browserAskTitle = ({ secret }: QuestionRequest, tr: Translate) =>
  tr(secret ? '需要私密输入' : '需要你操作浏览器')

const knownOptions = new Map([
  ['handled', '我已在电脑上处理'],
  ['reroute', '换条路'],
  ['no-secret', '不提供'],
])

export function browserAskOptionLabel({ value, label }: QuestionOption, tr: Translate) {
  const known = knownOptions.get(value)
  return known ? tr(known) : label
}

const opening = /^(?:Pemberlo 需要一个只有你知道的值才能继续|AI 卡住了，需要你搭把手)[:：]\s*/

/** What the question comes down to. */
export const browserAskBrief = ({ question = '' }: QuestionRequest) =>
  question.split(/\r?\n/, 1)[0]!.replace(opening, '')
