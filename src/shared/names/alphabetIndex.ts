/** The key of names that begin with no letter of the user's language. */
export const otherIndexKey = '#'

type Anchor = readonly [key: string, sample: string]
type Compare = (a: string, b: string) => number

/** The letters under which a list of names is sorted. */
interface IndexConfig {
  locale: string
  /** In the order of the list. */
  keys: readonly string[]
  /** Each key with the first character that belongs to it. */
  anchors: readonly Anchor[]
  /** Characters that the anchors place. */
  script: RegExp
  /** The one key of all Latin names. */
  latinFold?: string
  /** Chinese names are placed by their pinyin here too. */
  hanFallback: boolean
  compare: Compare
}

const latinLetters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ']
const latinAnchors = latinLetters.map((letter): Anchor => [letter, letter])
const chineseAnchors = Array.from(
  'A阿B八C擦D搭E蛾F发G噶H哈J击K喀L垃M妈N拿O哦P啪Q期R然S撒T塌W挖X昔Y压Z匝'.matchAll(/(.)(.)/gu),
  ([, key, sample]): Anchor => [key!, sample!],
)
const kanaRows = [...'あかさたなはまやらわ']

const configs = new Map<string, IndexConfig>()
const collatorOf = (locale: string): Compare => new Intl.Collator(locale).compare
const compareChinese = collatorOf('zh-CN')

export function alphabetIndexFor(locale: string): IndexConfig {
  const known = configs.get(locale)
  if (known) return known
  const config = indexOf(locale)
  configs.set(locale, config)
  return config
}

function indexOf(locale: string): IndexConfig {
  const language = locale.split(/[-_]/, 1)[0]?.toLowerCase()
  if (language === 'zh') {
    return {
      locale: 'zh-CN',
      keys: [...latinLetters, otherIndexKey],
      anchors: chineseAnchors,
      script: /\p{Script=Han}/u,
      hanFallback: false,
      compare: compareChinese,
    }
  }
  if (language === 'ja') {
    return {
      locale,
      keys: [...kanaRows, 'A', otherIndexKey],
      anchors: kanaRows.map((kana): Anchor => [kana, kana]),
      script: /[\p{Script=Hiragana}\p{Script=Katakana}]/u,
      latinFold: 'A',
      hanFallback: false,
      compare: collatorOf('ja'),
    }
  }
  const own = locale || 'en'
  return {
    locale: own,
    keys: [...latinLetters, otherIndexKey],
    anchors: latinAnchors,
    script: /\p{Script=Latin}/u,
    hanFallback: true,
    compare: collatorOf(own),
  }
}

/** The key whose characters begin at or before this one. */
const indexKeyFor = (character: string, anchors: readonly Anchor[], compare: Compare) =>
  anchors.findLast(([, sample]) => compare(character, sample) >= 0)?.[0]

export function indexKeyOfName(name: string, config: IndexConfig): string {
  const [first = ''] = name.trim()
  const [base = ''] = first.normalize('NFD').replace(/\p{M}/gu, '')
  const character = base.toUpperCase()
  const { anchors, compare, hanFallback, latinFold, script } = config
  if (/^[A-Z]$/.test(character)) return latinFold ?? character
  const key = () => {
    if (/\p{Script=Latin}/u.test(character)) return latinFold ?? indexKeyFor(character, latinAnchors, compare)
    if (script.test(character)) return indexKeyFor(character, anchors, compare)
    if (hanFallback && /\p{Script=Han}/u.test(character))
      return indexKeyFor(character, chineseAnchors, compareChinese)
    return undefined
  }
  return key() ?? otherIndexKey
}

export interface IndexGroup<Item> {
  key: string
  items: Item[]
}

/** The items in the order of their names, cut where another letter begins. */
export function groupByIndexKey<Item>(
  items: readonly Item[],
  nameOf: (item: Item) => string | undefined,
  config: IndexConfig,
): IndexGroup<Item>[] {
  const groups = new Map<string, { item: Item; name: string }[]>()
  for (const item of items) {
    const name = nameOf(item) ?? ''
    const key = indexKeyOfName(name, config)
    const group = groups.get(key)
    if (group) group.push({ item, name })
    else groups.set(key, [{ item, name }])
  }
  return config.keys.flatMap((key) => {
    const group = groups.get(key)?.sort((a, b) => config.compare(a.name, b.name))
    return group ? [{ key, items: group.map(({ item }) => item) }] : []
  })
}
