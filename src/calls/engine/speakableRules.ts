import { cmdletVerbs, shellCommands } from './shellWords.ts'

/**
 * Whether a clean line holds anything that must not be said aloud. Without allowNonHan, words in Latin letters that
 * read like a command are refused as well.
 */
export function findsSecret(line: string, allowNonHan: boolean): boolean {
  const text = simplified(line)
  return (
    rules.some((rule) => (rule instanceof RegExp ? rule.test(text) : rule(text))) ||
    (!allowNonHan && latinPhrases.some((phrase) => phrase.test(text)))
  )
}

const traditional = '碼鑰記詞驗證動態權鎖錄陸問題號銀賬帳戶憑據護種狀錯誤響應維編為還進輸鍵電話機傳點槓兩貳'
const simple = '码钥记词验证动态权锁录陆问题号银账帐户凭据护种状错误响应维编为还进输键电话机传点杠两贰'

const simplified = (text: string) =>
  text.replace(/\p{Script=Han}/gu, (sign) => simple[traditional.indexOf(sign)] ?? sign)

type Rule = RegExp | ((text: string) => boolean)

const anyOf = (words: string) => words.trim().replace(/\s+/g, '|')
/** Not a part of a longer name. What stands before it is matched along, since not every engine can look back. */
const wholeWord = (words: string, after = '') =>
  new RegExp(`(?:^|[^\\w.-])(?:${words})(?![\\w-])${after}`, 'i')

const numerals = '〇零一二三四五六七八九两幺'
const formalNumerals = `${numerals}壹贰叁參肆伍陆柒捌玖`

const namedSecrets: readonly Rule[] = [
  new RegExp(
    anyOf(`
      密[码钥匙保] 秘[钥密] 金钥 钥匙 口令 私钥 令牌 助记词 暗号 种子 凭据 凭证
      (?:验证|校验|动态|授权|激活|解锁|提取|取件|安全|支付)码 登[录陆][码名] 安全问题 用户名
      卡密 卡号 银行卡 [账帐][号户] 身份证 护照 pin\\s*码
    `),
    'i',
  ),
  (text) => /码[\s是为：:，,的就还]{0,4}[A-Za-z0-9]/.test(text.replace(harmlessCodes, '。')),
  (text) => latinSecrets.test(text.replace(harmlessWords, ' ')),
  (text) => (text.match(nameParts) ?? []).some((part) => secretParts.has(part.toLowerCase())),
  (text) => /[A-Za-z]/.test(text) && typing.test(text),
]

const harmlessCodes = /(?:状态|错误|返回|退出|响应|二维|编|源)码/g
const harmlessWords =
  /bypass|compass|passive|passenger|keyboard|keychain|keynote|keyword|keyframe|monkey|donkey|turkey|hockey|jockey|whiskey|author|credit|credible/gi
const latinSecrets =
  /pass|pwd|pw|psw|secret|token|key|auth|cred|cookie|bearer|pincode|kennwort|contrase|senha|wachtwoord|parol/i
/** What "seedWords", "SEEDWords" and "seed_words" are made of. */
const nameParts = /[A-Z]+(?![a-z])|[A-Z]?[a-z]+/g
const secretParts: ReadonlySet<string> = new Set([
  'pin',
  'pins',
  'cvv',
  'cvc',
  'otp',
  'totp',
  'mfa',
  'private',
  'seed',
  'seeds',
  'mima',
])
const typing = /登[录陆进入上]|[输键填][入进](?![框法])|[输填]\s*[A-Za-z0-9]|log\s*in|sign\s*in/i

const numbers: readonly Rule[] = [
  (text) => (text.match(/\d[\d\s]*\d/g) ?? []).some(isNumberInGroups),
  (text) => (text.match(shortGroups) ?? []).some((groups) => groups.replace(/\D/g, '').length >= 6),
  (text) => (text.match(mixedDigits) ?? []).some((run) => /\d/.test(run) && /[^\d ]/.test(run)),
  /\d{6}|\d{3}-\d{3}|\+\s*\d|\d{4} \d{4} \d{4} \d{4}|0\d{2,}\s+\d{3}/,
  /(?:^|\D)(?:1[3-9]\d[ -]?\d{4}[ -]?\d{4}|\d{3}\s+\d{3})(?!\d)/,
  /(?:号码|电话|[手座分]机|传真|微信号|qq|尾号)\D{0,8}\d{3}/i,
  /(?!\d)\p{Nd}/u,
  new RegExp(`[${formalNumerals}](?: ?[${formalNumerals}]){5}`),
  /(?:[\u2460-\u24ff\u2776-\u2793\u3251-\u325f\u32b1-\u32bf] ?){4}/,
  /(?:^|\D)\d{1,3}(?:\s*[,，.。·・‧｡点]\s*\d{1,3}){3}(?!\d)/,
  /(?:^|[^\da-f])[\da-f]{2}(?:-[\da-f]{2}){3,}(?![\da-f])/i,
]

/** Three or more groups of one or two digits; the end of "2024-05-06" is none. */
const shortGroups = /(?:^[ -]?|[^\d -]|[^\d][ -])\d{1,2}(?!\d)(?:[ -]\d{1,2}(?!\d)){2,}/g
const mixedDigits = new RegExp(`[\\d${numerals}](?: ?[\\d${numerals}]){5,}`, 'g')

function isNumberInGroups(text: string): boolean {
  const lengths = text.split(/\s+/).map((group) => group.length)
  return (
    lengths.reduce((sum, length) => sum + length) >= 10 &&
    new Set(lengths).size > 1 &&
    lengths.filter((length) => length >= 3).length >= 2
  )
}

const code: readonly Rule[] = [
  // An identifier or a version, such as "v2" or "a1-b2".
  /[A-Za-z][_+.-]*\d|\d[_+.-]*[A-Za-z]/,
  /[/\\|;&$`<>=@:~"']/,
  /[\w.-]\s*[“‘「『]|[”’」』]\s*[A-Za-z0-9]/,
  /\.[A-Za-z0-9]{1,5}(?![A-Za-z0-9])|[\w-]\.[A-Za-z]/,
  /点\s*(?:com|cn|net|org|io|me|app|dev|top|xyz)(?![A-Za-z])|斜杠|艾特\s*[A-Za-z0-9]/i,
  /(?:^|\s)--?[A-Za-z0-9]/,
  /(?:^|[^\w.-])[A-Z]{4,}\s+[A-Za-z]|[A-Za-z0-9]\s+[A-Z]{4,}(?![A-Za-z0-9])/,
  /%[A-Za-z_]\w*%/,
  /[\p{Script=Cyrillic}\p{Script=Greek}\p{Script=Armenian}\p{Script=Cherokee}]/u,
  /[A-Za-z](?![A-Za-z])\p{Script=Latin}|(?![A-Za-z])\p{Script=Latin}[A-Za-z]/u,
  new RegExp(`(?:^|[^\\w-])(?:${anyOf(cmdletVerbs)})-[a-z]{3,}(?![\\w-])`, 'i'),
  wholeWord(anyOf(shellCommands)),
  wholeWord('net|sc|reg|am|ps|svc|settings|service', '\\s+[a-z-]'),
]

const rules = [...namedSecrets, ...numbers, ...code]

const latinPhrases: readonly RegExp[] = [
  /(?:^|[^\w+.-])[a-z][a-z0-9_+.-]*\s+\d/,
  /(?:^|[^A-Za-z0-9])[a-z][a-z0-9]*\s+[A-Za-z]/,
]
