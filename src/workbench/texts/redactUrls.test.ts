import { expect, test } from 'vitest'
import { toResultShare } from '#shared/results/resultShare.ts'
import { workTime } from '#shared/testWorkTime.ts'
import { redactResult, redactUrls } from './redactUrls.ts'
import { restoreUrls } from './restoreUrls.ts'

test.each([
  ['a signature', 'https://s3.cn/f?X-Amz-Signature=ab&x=1 好', 's3.cn 好'],
  ['an access token, without its port', '见 HTTPS://A.cn:8443/f?access_token=ab', '见 a.cn'],
  ['a short name for one', 'https://a.cn/f?v=1&sig=ab', 'a.cn'],
  ['an encoded name of one', 'https://a.cn/f?%74oken=ab', 'a.cn'],
  ['a key of a network that delivers files', 'https://a.cn/f?auth_key=17-0-ab', 'a.cn'],
  ['a key to a service', 'https://a.cn/f?id=1&api_key=ab', 'a.cn'],
  ['a password', 'https://a.cn/f?user=ann&password=ab', 'a.cn'],
  ['a plain "sign"', 'https://a.cn/f?id=1&Sign=ab', 'a.cn'],
  ['a token behind "#"', 'https://a.cn/#access_token=ab&x=1 好', 'a.cn 好'],
  ['one of a page behind "#"', 'https://a.cn/?v=1#/share?sign=ab', 'a.cn'],
  ['a login', 'https://ann:secret@a.cn/f', 'a.cn'],
  ['a login before Chinese words', 'https://ann:secret@a.cn:80，密码见公告', 'a.cn，密码见公告'],
  ['Chinese that goes on right after it', 'https://a.cn/f?token=x，密码见群公告', 'a.cn，密码见群公告'],
  ['a quoted one', '打开“https://a.cn/f?token=x”填写', '打开“a.cn”填写'],
  ['a secret behind Chinese words', 'https://a.cn/f?name=周报&token=x。好', 'a.cn。好'],
  ['a link of Markdown', '[周报](https://a.cn/f_(1)?token=x) 已出', '[周报](a.cn) 已出'],
  ['one of two without a space', 'https://a.cn/f?id=3，https://b.cn/?token=y', 'https://a.cn/f?id=3，b.cn'],
  ['both of two without a space', 'https://a.cn/?sig=x，另见https://b.cn/?sig=y', 'a.cn，另见b.cn'],
  ['an address as its secret', 'https://a.cn/?token=https://b.cn/?sig=y', 'a.cn'],
  ['one that leads elsewhere', 'https://a.cn/r?to=https://b.cn&token=y', 'a.cn'],
  ['nothing of a harmless name', 'https://a.cn/f?design=1', 'https://a.cn/f?design=1'],
  ['nothing of a heading', 'https://a.cn/f#sign', 'https://a.cn/f#sign'],
  ['nothing of a plain address', 'https://a.cn:81/token "x"', 'https://a.cn:81/token "x"'],
  ['nothing of what is no address', 'https://:?token=x', 'https://:?token=x'],
])('hides %s', (_, text, shown) => {
  expect(redactUrls(text)).toBe(shown)
  expect(restoreUrls(shown, text)).toBe(text)
})

test.each([
  ['many addresses in one', 'https://'.repeat(50_000)],
  ['many parameters', `https://a.cn/?${'token=&'.repeat(100_000)}`],
  ['many brackets', `(https://a.cn/?token=${'('.repeat(200_000)}`],
])('takes no long time for %s', (_, text) => {
  const before = workTime()
  expect(redactUrls(text).length).toBeLessThan(10)
  expect(workTime() - before).toBeLessThan(1000)
})

const a = 'https://a.cn/f?token=1'
const b = 'https://a.cn/g?token=2'
test.each([
  ['a word before it is changed', `周报 ${a}，密码`, '月报 a.cn，密码', `月报 ${a}，密码`],
  ['the words around it are', `周报 ${a}，密码`, '这里是 a.cn（新）', `这里是 ${a}（新）`],
  ['one of two is removed', `一 ${a} 二 ${b} 三`, '二 a.cn 三', `二 ${b} 三`],
  ['the host stands elsewhere too', `a.cn 的 ${a} 好`, 'a.cn 的 a.cn 很好', `a.cn 的 ${a} 很好`],
  ['another address is typed in its place', `见 ${a} 吧`, '见 https://a.cn/new 吧', '见 https://a.cn/new 吧'],
  ['all is removed', `见 ${a}`, '', ''],
  ['its line stays and another goes', `报价：${a}\n合同：${b}\n谢`, '合同：a.cn\n谢谢', `合同：${b}\n谢谢`],
  ['the link stands first in that line', `见下\n${a} 报价\n${b} 合同`, '见下\na.cn 合同', `见下\n${b} 合同`],
  ['that line gets a new name too', `报价：${a}\n合同：${b}`, '合同书：a.cn', `合同书：${b}`],
  ['the names stand above', `报价\n${a}\n合同\n${b}\n完`, '报价\na.cn\n完', `报价\n${a}\n完`],
  ['two lines change places', `报价：${a}\n合同：${b}`, '合同：a.cn\n报价：a.cn', `合同：${b}\n报价：${a}`],
  [
    'all lines are alike',
    `- ${a}\n- ${b}\n- ${a}3`,
    '一\n- a.cn\n- a.cn\n- a.cn',
    `一\n- ${a}\n- ${b}\n- ${a}3`,
  ],
  ['a colon precedes it', `下载:${a} 或 ${b}`, '请下载:a.cn 或 a.cn！', `请下载:${a} 或 ${b}！`],
])('an address stays whole where its host stands when %s', (_, original, edited, saved) =>
  expect(restoreUrls(edited, original)).toBe(saved),
)

test.each([
  ['is in no newer version', '新的', `见 ${a}。`],
  ['has a new token by now', `见 ${b}，好`, `见 ${b}。`],
])('words begun over an older version keep its address, which %s', (_, original, saved) =>
  expect(restoreUrls('见 a.cn。', original, `见 ${a}，好`)).toBe(saved),
)

test('a signed link stays in its group when its result is shared', () => {
  const result = { id: 'r1', conv: 'g:1', kind: 'link' as const, title: '', text: a, url: a }
  const share = toResultShare(redactResult(result))
  expect(share).toMatchObject({ title: 'a.cn', text: 'a.cn' })
  expect(share).not.toHaveProperty('url')
})
