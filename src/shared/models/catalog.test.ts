/*
 * Pins how catalog data is read and shown: an offering is accepted or rejected whole, capabilities
 * lose just their invalid fields, and texts and descriptions follow the reader's language. The
 * rejection cases spread a fault over one shared valid offering, so a refusal comes from that
 * fault alone.
 */
import { expect, test } from 'vitest'
import { localizedText, parseCatalogKey } from './catalogTexts.ts'
import { modelDescriptionFor, modelDescriptionsEn } from './descriptions.ts'
import { normalizeModelCapabilities, parseModelOffering } from './offerings.ts'
import { modelGroupOrder, modelTierLabel, modelTierOf } from './tiers.ts'

const offering = {
  modelKey: 'gpt-6.1-sol',
  modelName: ' Sol ',
  modelGroup: '美国旗舰-US ultimate',
  description: '适合短问答、提取字段和日常文本整理。',
  providerKey: 'north',
  providerName: 'North',
}
const speed = { cohort: 'chat', date: '2025-02-28', samples: 3, firstTokenMs: 400, tokensPerSecond: 80 }
/**
 * All three samples passed, the highest count that is still accepted.
 */
const quality = { cohort: 'chat', date: '2025-02-28', samples: 3, passed: 3 }

test('an offering comes out clean, with known fields only', () => {
  const parsed = parseModelOffering({
    ...offering,
    groupTranslations: { 'zh-tw': '美國', en_US: 'US' },
    officialDirect: false,
    mixedDirect: true,
    speed: { ...speed, note: 'x' },
    quality,
    price: 3,
  })
  // The unknown price and the note inside speed are dropped, the name is trimmed, and
  // officialDirect goes because a false flag is stored as absent.
  expect(parsed).toEqual({
    ...offering,
    modelName: 'Sol',
    groupTranslations: { 'en-us': 'US', 'zh-tw': '美國' },
    mixedDirect: true,
    speed,
    quality,
  })
  // toEqual ignores the order of keys, so the sorting by tag needs a check of its own.
  expect(Object.keys(parsed?.groupTranslations ?? {})).toEqual(['en-us', 'zh-tw'])
})

// The name of 101 characters exceeds its limit by one, and zh_CN and zh-cn both become zh-cn,
// which makes them duplicates.
test.each([
  ['a key with a capital letter', { modelKey: 'Sol' }],
  ['a key that begins with a hyphen', { providerKey: '-north' }],
  ['a name that is too long', { modelName: 'x'.repeat(101) }],
  ['a control character', { description: 'a\u0007b' }],
  ['a flag that is a text', { officialDirect: 'true' }],
  ['both flags', { officialDirect: true, mixedDirect: true }],
  ['two tags for one language', { groupTranslations: { zh_CN: 'a', 'zh-cn': 'b' } }],
  ['a tag of no language', { descriptionTranslations: { '': 'a' } }],
  ['translations that are none', { groupTranslations: null }],
  ['a day that does not exist', { speed: { ...speed, date: '2025-02-30' } }],
  ['no samples', { speed: { ...speed, samples: 0 } }],
  ['no speed', { speed: { ...speed, tokensPerSecond: 0 } }],
  ['more passed than tried', { quality: { ...quality, passed: 4 } }],
  ['a measurement that is a list', { quality: [] }],
])('%s spoils the whole offering', (_, fault) =>
  expect(parseModelOffering({ ...offering, ...fault })).toBeUndefined(),
)

// A bad field vanishes without harming its neighbours. The false of vision stays, but hidden
// counts only when it is true, so its false vanishes.
test('capabilities keep what is valid', () => {
  expect(
    normalizeModelCapabilities({
      offering: {},
      vision: false,
      reasoning: 1,
      protocol: 'grpc',
      reasoningEffort: true,
      thinkingMode: 'adaptive',
      hidden: false,
    }),
  ).toEqual({ vision: false, reasoningEffort: true, thinkingMode: 'adaptive' })
  expect(parseCatalogKey('gpt-6.1-sol')).toBe('gpt-6.1-sol')
})

// Tags are shortened from the right: zh_Hant_TW becomes zh-hant-tw, misses, then hits zh-hant
// before zh is tried. Without a hit, Chinese and unreadable locales get the Chinese text even if a
// fallback exists.
test.each([
  ['ja', { zh: '中', en: 'English' }, 'Fallback', 'English'],
  ['ja', { zh: '中' }, 'Fallback', 'Fallback'],
  ['ja', { zh: '中' }, undefined, '中'],
  ['zh-TW', { 'zh-tw': '繁' }, undefined, '繁'],
  ['zh_Hant_TW', { 'zh-hant': '繁', zh: '中' }, undefined, '繁'],
  ['zh-HK', {}, 'Fallback', '原文'],
  ['no such tag', {}, 'Fallback', '原文'],
  ['en', undefined, undefined, '原文'],
])('for %s out of %j', (locale, translations, fallback, shown) =>
  expect(localizedText('原文', locale, translations, fallback)).toBe(shown),
)

test('tiers', () => {
  // The model key can override the group: the same group gives another tier for this key than for
  // the next one.
  expect(modelTierOf(' 美国旗舰-US ultimate ', 'gpt-6.1-sol')).toBe('美国性价比')
  expect(modelTierOf('美国旗舰-US ultimate', 'other')).toBe('美国旗舰')
  expect(modelTierOf(' 其他 ')).toBe('其他')
  const groups = ['美国旗舰', '', '内部模型', '其他', '中国旗舰']
  expect(groups.sort((a, b) => modelGroupOrder(a) - modelGroupOrder(b))).toEqual([
    '中国旗舰',
    '美国旗舰',
    '其他',
    '',
    '内部模型',
  ])
  expect(modelTierLabel('中国旗舰', 'en')).toBe('China Flagship')
})

test('a known description has its English text', () => {
  // A Map silently keeps the last of two entries with one key, so the count reveals a doubled or
  // lost description.
  expect(modelDescriptionsEn.size).toBe(31)
  expect(modelDescriptionFor(offering, 'en-GB')).toBe(
    'For quick questions, field extraction and everyday text cleanup.',
  )
  expect(modelDescriptionFor(offering, 'zh-CN')).toBe(offering.description)
})
