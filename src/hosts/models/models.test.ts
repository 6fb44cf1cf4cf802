/*
 * Checks with small cards how models are grouped, priced, searched, remembered and scrolled to.
 * The translator hands its text back unchanged, so the expected values are the Chinese source
 * strings. Recent picks run on a store in memory and a clock that stands still, which makes their
 * order repeatable.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostedModel } from '#shared/models/hostedModels.ts'
import type { ModelOffering } from '#shared/models/offerings.ts'
import {
  matchesModelQuery,
  modelFamilies,
  modelGroupLabel,
  modelSections,
  needsProviderChoice,
} from './families.ts'
import { scrollTopFor } from './list/modelListScroll.ts'
import { type ModelCard, toModelCard } from './modelCards.ts'
import { formatContextWindow, formatCreditPrice, groupPriceRange, priceLabel } from './prices.ts'
import { nextRecentPickTime, recentModelsKey, recordRecentPick } from './recentModels.ts'

const tr = (text: string) => text

const offering = (modelKey: string, provider: string, modelGroup = '中国旗舰-Ultimate'): ModelOffering => ({
  modelKey,
  modelName: modelKey.toUpperCase(),
  modelGroup,
  description: '适合长文',
  providerKey: provider,
  providerName: provider,
})

/**
 * Routes share the model key "jade" unless `more` brings another offering, so they fall into one
 * family. Route "a" is served by "host-a", which the searches below rely on.
 */
const route = (key: string, creditsPerToken?: number, more: Partial<ModelCard> = {}): ModelCard => ({
  key,
  label: key,
  offering: offering('jade', `host-${key}`),
  ...(creditsPerToken !== undefined && { creditsPerToken }),
  ...more,
})

test('a group keeps its name when models stand in it that the relay files elsewhere', () => {
  const filed = (modelKey: string, modelGroup: string, en: string) =>
    route(modelKey, 1, { offering: { ...offering(modelKey, 'p', modelGroup), groupTranslations: { en } } })
  const flagship = filed('claude-haiku-5.5', '美国旗舰-US ultimate', 'Best of the US')
  const labels = (cards: ModelCard[]) =>
    modelSections(modelFamilies(cards, undefined)).map(({ group, families }) =>
      modelGroupLabel(group, 'en', families, tr),
    )
  // The haiku card is filed as a US flagship but stands in another section. That section must not
  // borrow "Best of the US" from it.
  expect(labels([flagship, filed('other', '美国旗舰-US ultimate', 'Best of the US')])).toEqual([
    'US Value',
    'Best of the US',
  ])
  // A card that the relay does file in that section lends it its translation.
  expect(labels([flagship, filed('small', '美国超高性价比模型', 'Thrifty')])).toEqual(['Thrifty'])
})

// A single token's price is cut to four decimals, so 0.00084 becomes 0.0008; 0.000002 would become
// 0 and is therefore written out in full. Negative, missing and NaN prices are unknown, not free.
test.each([
  [0.000002, '0.002 积分/千 token', '0.000002'],
  [0.00001, '0.01 积分/千 token', '0.00001'],
  [0.00084, '0.84 积分/千 token', '0.0008'],
  [2, '2000 积分/千 token', '2'],
  [0, '免费', '免费'],
  [-1, '价格未知', ''],
  [Number.NaN, '价格未知', ''],
  [undefined, '价格未知', ''],
])('%s credits per token cost "%s"', (price, forThousand, forOne) => {
  expect([formatCreditPrice(price, tr), priceLabel(price, tr)]).toEqual([forThousand, forOne])
})

test.each([
  [[0.001, 0.003, undefined], '0.001–0.003 积分/token'],
  [[0, 0.002], '免费–0.002 积分/token'],
  [[0.002, 0.002], '0.002 积分/token'],
  [[0, 0], '免费'],
  [[undefined, -1], ''],
])('prices of %s make the range "%s"', (prices, range) => {
  const cards = prices.map((price, at) => ({ key: `${at}`, label: '', priced: true, creditsPerToken: price }))
  // The extra card costs 9 but has an offering, so it must not widen the range.
  expect(groupPriceRange([...cards, route('offered', 9, { priced: true })], tr)).toBe(range)
})

// 128,000 divides by both 1000 and 1024; thousands win, or it would read 125K. 131,072 divides by
// 1024 alone and gives 128K. 200,500 is rounded up from 200.5.
test.each([
  [1_048_576, '1M'],
  [1_000_000, '1M'],
  [1_500_000, '1.5M'],
  [2_000_001, '2M'],
  [128_000, '128K'],
  [131_072, '128K'],
  [200_500, '201K'],
  [0, ''],
  [undefined, ''],
])('%s tokens are shown as "%s"', (tokens, text) => expect(formatContextWindow(tokens)).toBe(text))

test('the routes of a model make one family: the current one stands for it, else the cheapest', () => {
  const routes = [route('a', 0.002, { popular: true }), route('b', 0.001), route('c', 0.001)]
  const keyFor = (current?: string) => modelFamilies(routes, current)[0]!.card.key
  // Routes b and c both cost 0.001, and the earlier one wins. A current route stands for the
  // family even when it is dearer, as a is.
  expect([keyFor(), keyFor('c'), keyFor('a')]).toEqual(['b', 'c', 'a'])
  const [family] = modelFamilies(routes, 'c')
  // Route c stands for the family here, yet the popular mark comes from route a.
  expect(family!.card).toMatchObject({ label: 'JADE', group: '中国旗舰', popular: true })
  expect(matchesModelQuery(family!, ' Host-A ', 'zh', '中国旗舰')).toBe(true)
  expect(matchesModelQuery(family!, 'host-d', 'zh', '中国旗舰')).toBe(false)

  const [unpriced] = modelFamilies([route('a'), route('b')], undefined)
  // Without prices there is no cheapest route to fall back on, so the user has to choose, unless
  // one of the routes is already current.
  expect(needsProviderChoice(unpriced!, undefined)).toBe(true)
  expect(needsProviderChoice(unpriced!, 'a')).toBe(false)
  expect(needsProviderChoice(family!, undefined)).toBe(false)
})

test('groups stand in the order of the tiers, internal models last', () => {
  const cards = ['内部模型', ' ', 'mine', '美国旗舰', '中国性价比'].map((group) => ({
    key: group,
    label: group,
    group,
  }))
  // The blank group name ends up as an empty one, after the group that no tier knows and before
  // the internal models.
  expect(modelSections(modelFamilies(cards, undefined)).map(({ group }) => group)).toEqual([
    '中国性价比',
    '美国旗舰',
    'mine',
    '',
    '内部模型',
  ])
})

test.each([
  [{ reasoning: false, protocol: 'openai', reasoningEffort: false }, { noThink: true }],
  [{ protocol: 'openai', reasoningEffort: false }, { noEffort: true }],
  [{ protocol: 'anthropic', reasoningEffort: false, vision: false }, {}],
] as const)('%o is told on its card by %o', (abilities, told) => {
  const model: HostedModel = { id: 'm', label: 'M', ...abilities }
  expect(toModelCard(model)).toEqual({ key: 'm', label: 'M', priced: true, ...told })
})

test('recent models: one for each family, newest first, five at most', async () => {
  // The stored text is broken JSON, which has to count as an empty list.
  const store = memoryKeyValue({ scope: '{' })
  const now = vi.fn(() => 1000)
  const pick = (card: ModelCard) =>
    recordRecentPick('scope', card, nextRecentPickTime('scope', store, now), store)
  const others = ['1', '2', '3', '4', '5'].map((key) => ({ key, label: key }))
  for (const card of [route('a'), others[0]!, route('b'), ...others.slice(1)]) await pick(card)
  const kept = JSON.parse(store.get('scope')!) as { poolKey: string; selectedAt: number }[]
  // Seven picks were made: b took the place of a, being of the same family, and 1 was the oldest
  // of the six left, so it fell out.
  expect(kept.map(({ poolKey }) => poolKey)).toEqual(['5', '4', '3', '2', 'b'])
  expect(new Set(kept.map(({ selectedAt }) => selectedAt)).size).toBe(5)

  // Both times are taken before either pick is written, and the later one is written first. The
  // list must follow the times, not the order of writing.
  const late = nextRecentPickTime('scope', store, now)
  const later = nextRecentPickTime('scope', store, now)
  await recordRecentPick('scope', others[0]!, later, store)
  await recordRecentPick('scope', route('a'), late, store)
  expect(JSON.parse(store.get('scope')!)).toMatchObject([{ poolKey: '1' }, { poolKey: 'a' }, {}, {}, {}])
})

test('recent models belong to an account and a computer that is there', () => {
  const ctl = {
    account: 'ann',
    status: 'online',
    boundCloudCurrent: true,
    hosts: [{ device: 'pc', online: true }],
    moduleHosts: [],
    cloudAssistTargets: [],
  } as unknown as MultiNodeController
  const keyWith = (change: object, host = 'pc') =>
    recentModelsKey({ ...ctl, ...change } as MultiNodeController, host, 'code')
  expect(keyWith({})).toBe('tovra.recentModels.["ann","pc"]')
  expect(keyWith({ status: 'offline' })).toBeUndefined()
  expect(keyWith({ account: '' })).toBeUndefined()
  expect(keyWith({ hosts: [{ device: 'pc', online: false }] })).toBeUndefined()
  expect(keyWith({}, 'unknown')).toBeUndefined()
})

// Worked out for the third row: it ends at 900 + 100 = 1000, and a view of 400 from 628 ends at
// 1028, leaving 28 below it. In the second, 458 starts 2 above the group's head at 460.
test.each([
  ['in sight', { offset: 60, height: 100, visible: 400 }, undefined],
  ['below, with the head of its group', { offset: 500, height: 100, sectionOffset: 460, visible: 400 }, 458],
  ['far down in its group', { offset: 900, height: 100, sectionOffset: 460, visible: 400 }, 628],
  ['as high as the list', { offset: 900, height: 340, sectionOffset: 460, visible: 400 }, 868],
])('a current model %s', (_, place, top) => expect(scrollTopFor(place)).toBe(top))
