import { replaceLoneMarks } from './loneMarks.ts'

const anything = /^/

/** Before and after a single star that is no mark. */
const singleStars: readonly [before: RegExp, after: RegExp][] = [
  // "可乐*2，雪碧*3", "「红」*2", "5"*3"", "🍎*3"
  [/[\p{L}\p{N}\p{Pe}\p{Pf}\p{So}%]\ufe0f?$|\d[^\s\d`~>_]$/u, /^\d/],
  // "长*宽*高", "长60cm*宽40cm", "L*W*H", "2*(3+4)*5"
  [/(?:[长宽高深厚]|\d[a-z]*)$/i, /^[长宽高深厚]/],
  [/[a-z\d]$/i, /^[a-z\d]/i],
  [/(?:^|[^*a-z\d]|[a-z\d)]\*)[a-z\d]+$|\)$/i, /^\(/],
  // "=SUM(A1:A9)*$B$1"
  [/[\w)]$/, /^\$[A-Z]/],
  // "面积=长边*短边*2", "(单价*数量)+(运费*件数)"
  [/[=＝][^\s*=＝][^\s，。；=＝]*$/, /^[\p{L}\p{N}(（]/u],
  [/[\p{L}\p{N}]$/u, /^[^\s*]+[=＝]/],
  [/[(（][^*()（）]+$/, /^[^*()（）\n]+[)）]/],
  // "2*大床房，3*双床房"
  [/\d$/, /^\p{Script=Han}[^*\n]*[^\p{L}\p{N}*]\d+\*(?:$|\p{Script=Han})/u],
  [/\d\*\p{Script=Han}[^*\n]*[^\p{L}\p{N}*]\d+$/u, /^\p{Script=Han}/u],
  // "*.xlsx", "/* … */", "(*^_^*)"
  [/(?:^|\s)\/$|\^\S\^$/, anything],
  [anything, /^(?:\.[\w*]|\/(?!\S)|\^\S\^)/],
]

/** What no mark begins with: "王*，男", "李*（经理）". */
const ends = /^(?:[ \t/，。、；：！？）,;:!?)]|[（(][^()（）]+[)）](?!\*))/
/** "张*三、李*先生", "张*和李*" */
const restOfName =
  /^(?:(?:\p{Script=Han}|先生|女士)(?:$|[\s/，。、；：（）,;:()])|(?:\p{Script=Han}|先生|女士)?[和与]\p{Script=Han}{1,2}\*(?!\*))/u

/** Whether a single star that has none to close hides letters, or refers to a note below. */
const opensNothing = (before: string, after: string) =>
  (/[^\s\\`~>_]$/.test(before) && ends.test(after)) ||
  (/\p{Script=Han}$/u.test(before) && restOfName.test(after))

/** "张**、李**女士" */
const isMaskedName = (before: string, after: string) =>
  /(?:^|[\s、，；：:/（(])\p{Script=Han}$/u.test(before) && /^(?:$|先生|女士|[\s、，；。：:/）)])/.test(after)

/** Whether stars are no mark: those of "60*40", "138****8000" and "张**", and some single ones. */
const areOrdinaryStars = (before: string, stars: number, after: string, isBold: boolean) =>
  (/\d$/.test(before) && /^\d/.test(after)) ||
  (stars > 1 && !isBold && isMaskedName(before, after)) ||
  (stars === 1 && singleStars.some(([start, end]) => start.test(before) && end.test(after)))

/** "9:00~~10:00" and "20%~~30%" */
const isRange = (before: string, after: string) => /[\d%]$/.test(before) && /^[\d\p{Sc}]/u.test(after)

/** All that a backslash makes a plain sign. */
const signs = '!"#$%&\'()*+,-./:;<=>?@[\\]^_`{|}~'
export const guardOf = (sign: string) => String.fromCharCode(0xfdd0 + signs.indexOf(sign))
const guard = (written: string) => written.replace(/[*_~.)\\>+]/g, guardOf)
/** Characters that no text may hold. */
const guards = /[\ufdd0-\ufdef]/g

/** "C:\temp\.git" and "\\192.168.1.10\报价". */
const path = /(^|[^\w\\])((?:[a-z]:\\(?!\\)|\\\\(?=[\p{L}\p{N}]))[^\s*?"'<>|`()[\]{}$（），。；：、]*)/giu
/** "__init__.py", "报价(修订)_3.pdf", and the faces "^_^" and "-_-". */
const name = /_[\p{L}\p{N}_]{0,60}_(?=\.\p{L})|[)）]_(?=[\p{L}\p{N}])|[-^=@>;]_(?=[-^=@<;])/gu
/** ">=5 件", "+ 5 元" and "001. 张三" at the beginning of a line: no list counts like that. */
const amount = /^[ \t]*(?:>(?=[=\d._])|\+(?=[ \t]*\d)|0\d{2,}[.)](?=[ \t]))/gm
/** "周一~~周五 9:00~~18:00" */
const firstRange = /\p{L}~~(?=\p{L}[^~\n]{0,40}\d~~\d)/gu
/** "[张三](财务部)" leads nowhere: as a link it would hide a word. */
const aside = /\](?=\([^()./\\#:?%\n]*\))\((?=[^)]*\p{Script=Han})/gu

/** Whether what follows stands behind a backslash, and means itself. */
const isEscaped = /(?:^|[^\\])(?:\\\\)*\\$/

/** Puts a character in place of each sign that only looks like a mark of Markdown; `withSigns` brings them back. */
export function guardSigns(text: string): string {
  let isBold = false
  let mayClose = false
  let isStruck = false
  return text
    .replace(guards, '\ufffd')
    .replace(amount, guard)
    .replace(path, (_, before: string, path: string) => before + guard(path))
    .replace(firstRange, guard)
    .replace(name, (written) => written.replaceAll('_', guard))
    .replace(aside, `]${guardOf('(')}`)
    .replace(/\*+|~~+|\n/g, (run, at: number, whole: string) => {
      const before = whole.slice(Math.max(0, at - 20), at)
      const after = whole.slice(at + run.length, at + run.length + 20)
      if (run !== '\n' && isEscaped.test(before)) return run
      if (run.startsWith('~')) {
        if (!isStruck && isRange(before, after)) return guard(run)
        if (run === '~~') isStruck = !isStruck && /^\S/.test(after)
        return run
      }
      if (run === '\n') isStruck = false
      if (run !== '\n' && areOrdinaryStars(before, run.length, after, isBold)) return guard(run)
      if (run === '*' && !mayClose && opensNothing(before, after)) return guard(run)
      if (run !== '**') mayClose = run !== '\n' && !mayClose && /^\S/.test(after)
      if (run !== '*') isBold = run !== '\n' && !isBold
      return run
    })
}

export const withSigns = (guarded: string) =>
  guarded.replace(guards, (sign) => signs[sign.charCodeAt(0) - 0xfdd0]!)

/** The only star of a line, within a word: "王*明". */
const loneStar = /^([^*\r\n\u2028\u2029]*[\p{L}\p{N}])\*(?=[\p{L}\p{N}][^*\r\n\u2028\u2029]*$)/gmu
/** Marks, such as "_word_"; any other "_" was meant, as in "v2_(1).xlsx". */
const lowLines =
  /(\\_|^[ \t]*_{3,}[ \t]*$|(?:^|[^\p{L}\p{N}_])(_{1,3})[^\s_](?:[^_]*[^\s_])?\2(?![\p{L}\p{N}_]))|_+/gmu
const listNumber = /^([ \t>]*)(\d+[.)])(?=[ \t])/gm

const anySign = /[!-/:-@[-`{-~]/g
/** What means itself: all signs in code, and one behind a backslash. */
const itself = new RegExp(`(\`{1,3})([^]*?)\\1|\\\\(${anySign.source})`, 'g')

/** Takes the marks of Markdown off a text, but no sign that only looks like one, nor numbers that nobody has counted. */
export function withoutMarks(text: string, strip: (text: string) => string): string {
  const guarded = guardSigns(text)
    .replace(
      itself,
      (_, marks = '', code = '', sign = '') => marks + (code + sign).replace(anySign, guardOf) + marks,
    )
    .replace(loneStar, (_, before: string) => before + guard('*'))
    .replace(/\*+|_+/g, (run, at: number, whole: string) => {
      const before = whole.slice(Math.max(0, at - 2), at)
      const after = whole.slice(at + run.length, at + run.length + 2)
      const isOrdinary = run.startsWith('_')
        ? /[\p{L}\p{N}_]$/u.test(before) && /^[\p{L}\p{N}_]/u.test(after)
        : /[\p{L}\p{N})] $/u.test(before) && after.startsWith(' ')
      return isOrdinary ? guard(run) : run
    })
    .replace(lowLines, (written, mark?: string) => (mark === undefined ? guard(written) : written))
  const numbers = [...guarded.matchAll(listNumber)].map(({ 2: number }) => Number.parseInt(number!, 10))
  const areCounted = numbers.every(
    (number, at) => number === 1 || (at > 0 && number === numbers[at - 1]! + 1),
  )
  const numbered = areCounted
    ? guarded
    : guarded.replace(listNumber, (_, indent: string, number: string) => indent + guard(number))
  return withSigns(strip(replaceLoneMarks(numbered, guard)))
}
