import { expect, test } from 'vitest'
import { hostFileLink } from '#shared/files/hostFileLink.ts'
import { pictureUrl, replyHref } from './parsing/allowedUrls.ts'
import { itmsServicesUrl, splitItmsServices } from './parsing/itmsServices.ts'
import { parseReply } from './parsing/parse.ts'

const install = (manifest: string, more = '') =>
  `itms-services://?action=download-manifest&url=${encodeURIComponent(manifest)}${more}`
const valid = install('https://example.org/app.plist')

test.each([
  ['a valid link', valid, true],
  ['a scheme in capitals', valid.replace('itms', 'ITMS'), true],
  ['a third parameter', install('https://example.org/app.plist', '&x=1'), false],
  ['a manifest without encryption', install('http://example.org/app.plist'), false],
  ['another file', install('https://example.org/app.ipa'), false],
  ['a user in the address', install('https://me:pw@example.org/app.plist'), false],
  ['half an escape', `${valid}%2`, false],
  ['a host', valid.replace('://?', '://host?'), false],
])('installing: %s', (_, url, isValid) => expect(itmsServicesUrl(url)).toBe(isValid ? url : null))

test('an install link in a text ends before the punctuation, a broken one is kept from being linked', () => {
  const broken = install('http://example.org/app.plist')
  expect(splitItmsServices(`装 ${valid}。或 ${broken}!`)).toEqual([
    { text: '装 ' },
    { text: valid, href: valid },
    { text: '。或 ' },
    { text: broken, protected: true },
    { text: '!' },
  ])
  expect(splitItmsServices('nothing')).toEqual([{ text: 'nothing' }])
})

test('no part of a broken install link becomes a link to the web', () => {
  const links = (text: string) =>
    JSON.stringify(parseReply(text).children).match(/"type":"link","url":"[^"]*"/g)
  const plain = 'itms-services://?action=download-manifest&url=https://example.org/app.plist'
  expect(links(`get ${plain}, now`)).toEqual([`"type":"link","url":"${plain}"`])
  expect(links(`get ${plain}&x=1 now`)).toBeNull()
})

test.each([
  ['/Users/me/plan.md', { path: '/Users/me/plan.md', name: 'plan.md', kind: 'markdown' }],
  ['C:\\tmp\\a.xlsx', { path: 'C:\\tmp\\a.xlsx', name: 'a.xlsx', kind: 'sheet' }],
  ['C:%5Ctmp%5Ca.xlsx', { path: 'C:\\tmp\\a.xlsx', name: 'a.xlsx', kind: 'sheet' }],
  ['file:///C:/tmp/b.docx', { path: 'C:/tmp/b.docx', name: 'b.docx', kind: 'word' }],
  ['file://localhost/tmp/x.csv', { path: '/tmp/x.csv', name: 'x.csv', kind: 'csv' }],
  ['/tmp/page.html', { path: '/tmp/page.html', name: 'page.html', kind: 'html' }],
  ['file://elsewhere/tmp/x.csv', undefined],
  ['//server/x.pdf', undefined],
  ['/tmp/x.pdf?a=1', undefined],
  ['/tmp/a%00.pdf', undefined],
  ['/tmp/a.zip', undefined],
])('%s on the computer', (href, file) => expect(hostFileLink(href)).toEqual(file))

test.each([
  ['https://example.org', true],
  ['mailto:a@example.org', true],
  ['docs/a.md', true],
  ['#top', true],
  ['/tmp/a.pdf', true],
  ['javascript:alert(1)', false],
  ['  JavaScript:alert(1)', false],
  ['data:text/html,x', false],
  ['vbscript:x', false],
  ['javascript:fetch("https://example.org")', false],
  ['javascript:x//mailto:a@example.org', false],
])('%s may be followed: %s', (url, isKept) => expect(replyHref(url)).toBe(isKept ? url : ''))

test.each([
  ['https://example.org/a.png', true],
  ['//example.org/a.png', true],
  ['a.png', true],
  ['/home/me/a.png', true],
  ['C:\\me\\a.png', true],
  ['javascript:alert(1)', false],
  ['data:image/svg+xml,x', false],
  ['mailto:a@example.org?x=/', false],
])('%s is a picture: %s', (url, isKept) => expect(pictureUrl(url)).toBe(isKept ? url : ''))
