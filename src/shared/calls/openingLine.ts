/**
 * Builds the first sentence of a call: greetings and self-introductions are cut from the front of
 * the drafted opening, and one fixed introduction is put before what remains. The patterns are
 * assembled from strings, so a group made here can be nested in a larger one. They are anchored at
 * the start and carry no g flag, so test keeps no position between calls.
 */
const anyOf = (...words: readonly string[]) => `(?:${words.join('|')})`

const hello = anyOf('您好', '你好')
const afterGreeting = String.raw`[\s，,。.!！~、—]`
/** "王医生您好" */
const addressed = String.raw`[^\s，,。.!！?？~、：:；;—]{1,8}?[\s，,、]*${hello}(?=${afterGreeting}|$)`
/**
 * The lookahead keeps "Hiking" from losing its first two letters as a greeting.
 */
const greeting = anyOf(addressed, hello, '喂', '哈喽', '嗨', '(?:hello|hi)(?![a-z])')
const greetingPrefixPattern = new RegExp(`^(?:${greeting}${afterGreeting}*)+`, 'iu')

const greetingSeparator = String.raw`[\s，,。.!！~、：:；;]`
const leadingSeparatorPattern = /^[\s，,。.!！~、：:；;—–…]+/u

/** A character within a clause. */
const character = '[^，,。.!！?？；;]'
const artificial = anyOf('AI', 'ＡＩ', '人工智能', '智能')
const assistantWord = anyOf(
  String.raw`${artificial}\s*(?:语音)?\s*${anyOf('助理', '助手', '机器人', '秘书', '客服')}?`,
  `(?:语音)?${anyOf('助理', '助手', '机器人', '秘书')}`,
)
/**
 * A name may follow the assistant's title directly, as 小美 does in "智能助理小美".
 */
const assistantName = String.raw`(?:小[\u4e00-\u9fffa-z\d]{1,2}|[a-z][a-z\d]{0,9})?`
const iAm = anyOf('我是', '这里是', '这边是', '我这边是')
/**
 * A separator or the end must follow. "我是张三的AI助理的朋友" goes on with 的, so it stays whole: the
 * speaker is a friend, not the assistant.
 */
const anAssistant = `${character}{0,40}?${assistantWord}${assistantName}(?:${greetingSeparator}+|$)`
const startingWith = (pattern: string) => new RegExp(`^${pattern}`, 'iu')

const selfIntroductionPatterns = [
  startingWith(`${iAm}${anAssistant}`),
  startingWith(
    String.raw`${iAm}${character}{0,30}?的\s*${artificial}\s*${anyOf('助理', '助手', '机器人')}(?!的)`,
  ),
  // "我是替张三打电话的，"
  startingWith(
    `${anyOf('我是', '这边是', '我这边是')}?[替帮代]${character}{1,20}?打${anyOf('个', '这个', '这通')}?电话的?${assistantWord}?${greetingSeparator}+`,
  ),
  startingWith(`${anyOf('我叫', '我的名字是', '我的名字叫')}${character}{1,12}?${greetingSeparator}+`),
]
/**
 * It has no subject of its own, so it is tried only after an introduction has been removed.
 */
const furtherIntroduction = startingWith(`是${anAssistant}`)

const withoutGreetings = (text: string) => text.replace(greetingPrefixPattern, '')

/** What the assistant wants to say once everybody knows who is speaking. */
function stripOpeningIntroduction(opening: string) {
  let rest = withoutGreetings(opening.trim())
  // Three rounds at most. "我这边是小王的 ＡＩ 语音助手。是他的助理，想请假" loses its first sentence in round one and
  // "是他的助理，" in round two; round three finds nothing and stops.
  for (const isFirst of [true, false, false]) {
    const patterns = isFirst ? selfIntroductionPatterns : [...selfIntroductionPatterns, furtherIntroduction]
    const introduction = patterns.find((pattern) => pattern.test(rest))
    if (!introduction) break
    // Separators go before greetings, since the greeting pattern matches only at the very start.
    rest = withoutGreetings(rest.replace(introduction, '').replace(leadingSeparatorPattern, ''))
  }
  // Colons and semicolons aren't removed along with a greeting: "你好：想订花" still has its colon here.
  return rest.replace(leadingSeparatorPattern, '').trim()
}

const selfIntroductionOf = (name: string) => `您好，我是${name}的AI助理，`

/** The first sentence that the callee hears: the phone AI says in whose name it calls, whatever it was told to begin with. */
export function openingWithSelfIntroduction(principal: string | undefined, opening: string) {
  // A missing or blank name gives the placeholder, so the sentence stays complete.
  const introduction = selfIntroductionOf(principal?.trim() || '（你的名字）')
  const rest = stripOpeningIntroduction(opening)
  return rest ? introduction + rest : introduction.replace(/，$/, '。')
}
