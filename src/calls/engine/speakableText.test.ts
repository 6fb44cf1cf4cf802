import { expect, test } from 'vitest'
import { workTime } from '#shared/testWorkTime.ts'
import { isSpeakable, speakableText } from './speakableText.ts'

test.each([
  '处理了 3 个文件',
  '查看状态码 200 的请求',
  '修复乱码编码 UTF',
  '整理 keyboard 的说明',
  '在看输入框的样式',
  '打开 Design Review',
  '2024-05-06 的会议',
  '第 12 页,共 34 页',
])('%s may be said', (text) => expect(speakableText(text)).toBe(text))

test.each([
  ['a secret by its name', ['你的密码', '查驗證碼', '銀行卡', 'PIN 码', '登陆名', '帳号']],
  ['a code that is read out', ['你的码是 A', '这个码:7']],
  ['a credential in another language', ['看 password 文档', '找 apiKey', '看 Kennwort 一栏']],
  ['a secret within a name', ['读 seedWords', '看 SEEDWords', '改 user_pin']],
  ['what somebody types', ['登录 Alice', '输入 admin', '请 sign  in 再看']],
  ['identifiers', ['装 v2 版', '看 a1-b2']],
  ['a number in groups', ['拨 138 0013 8000 吧', '念 12 34 56', '一三八0零幺三', '号 12 3456 7890']],
  ['a telephone number', ['打１３８００１３８０００', '021 654', '+ 8', '分机是多少 123', '400-820']],
  ['digits of another script', ['三五七九二一', '壹贰叁肆伍陆', '①②③④', '编号٣']],
  ['an address on the net', ['连 10.0.0.1', '连 10 点 0 点 0 点 1', '看 example。com', '看 example 点 com']],
  ['a file', ['处理了 report.docx', '看 src/main', '看 src∕main', '看 C∶盘:']],
  [
    'code',
    ['用 git status 看看', 'echo 一下', '跑 Get-Item', '加 --force', '设 %PATH%', 'SELECT All 行', 'a“好”'],
  ],
  ['system commands', ['用 Net Use', '看 settings -a']],
  ['letters that look like others', ['看 сore', 'a\u0131 看']],
  ['a hardware address', ['找 aa-bb-cc-dd']],
  ['what is too long', ['长'.repeat(81)]],
  ['nothing', ['', ' \u200b\n']],
])('%s stays unsaid', (_, texts) => {
  expect(texts.filter((text) => speakableText(text))).toEqual([])
})

test('without Chinese only where that is allowed', () => {
  expect(speakableText('Weather Forecast')).toBe('')
  expect(speakableText('weather in spring', 30, true)).toBe('weather in spring')
  expect(speakableText('weather b2', 30, true)).toBe('')
  expect(speakableText({ text: '好' })).toBe('')
})

test('a phrase is cleaned and cut, but said as it was written', () => {
  expect(speakableText('整\u200b理，\n资料！')).toBe('整理， 资料！')
  expect(speakableText('长'.repeat(61))).toBe(`${'长'.repeat(59)}…`)
  expect(speakableText('第３页')).toBe('第３页')
})

test('a text without end is refused at once', () => {
  const started = workTime()
  expect(isSpeakable('a1 。'.repeat(20_000))).toBe(false)
  expect(workTime() - started).toBeLessThan(1000)
})
