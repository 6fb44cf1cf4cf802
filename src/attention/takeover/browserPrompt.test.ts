/*
 * Checks which origin a request is attributed to and how its question is cut down to a brief. The
 * tables feed plain questions to the two functions; a separate test adds a takeover address, which
 * then decides alone.
 */
import { expect, test } from 'vitest'
import { browserAskBrief, browserRequestOrigin } from './browserPrompt.ts'

const url = 'https://mail.example.org:8443/signin?next=1'
/**
 * Port 8443 stays because it isn't the default of https; the path and the query fall away.
 */
const origin = 'https://mail.example.org:8443'

test.each<[string, string, string]>([
  ['a line that names it', `验证码\nSite: ${url}`, origin],
  ['in both languages', `验证码\n站点 / SITE : ${url}  `, origin],
  ['two, of which one may be forged', `Site: https://evil.example\nSite: ${url}`, ''],
  ['a line with more on it', `Site: ${url} or another`, ''],
  ['a site that is no page', 'Site: javascript:alert(1)', ''],
  ['none', '验证码', ''],
])('the site of a question: %s', (_, question, site) => {
  expect(browserRequestOrigin({ question, options: [] })).toBe(site)
})

test('a page to take over is the site itself', () => {
  const question = 'Site: https://evil.example'
  const takeover = (url: string) => ({ question, options: [], browserTakeover: { id: 't', url, tabId: '' } })
  expect(browserRequestOrigin(takeover(url))).toBe(origin)
  // An address that is no web page gives '' without falling back to the site in the question.
  expect(browserRequestOrigin(takeover('file:///etc/passwd'))).toBe('')
})

test.each([
  ['Pemberlo 需要一个只有你知道的值才能继续：邮箱验证码\n五分钟内有效', '邮箱验证码'],
  ['AI 卡住了，需要你搭把手: 请登录', '请登录'],
  ['请登录', '请登录'],
])('%s', (question, brief) => expect(browserAskBrief({ question, options: [] })).toBe(brief))
