/*
 * Covers the choice of a model from start to end: grouping the routes to it, finding it by id,
 * alias or label, falling back when the selected one is gone, and remembering recent picks. The
 * inputs mix valid entries with blank, null and wrongly typed ones, to show that these are skipped
 * without spoiling the rest.
 */
import { expect, test } from 'vitest'
import { chooseChatModel, defaultChatModel } from './chatModel.ts'
import { findModel, modelLabel, normalizeModelAliases } from './hostedModels.ts'
import { readLocalModels } from './localModels.ts'
import { addRecentPick, normalizeRecentPicks } from './recentPicks.ts'
import { groupModelRoutes } from './routes.ts'
import { findProviderModel, parseProviderModels } from './withheldModels.ts'

const offering = (modelKey: string) => ({
  modelKey,
  modelName: modelKey,
  modelGroup: 'g',
  description: 'd',
  providerKey: 'p',
  providerName: 'P',
})

test('routes of one model are one group with its best price', () => {
  const routes = [
    { key: 'a', offering: offering('m'), creditsPerToken: 2 },
    { key: 'pool', creditsPerToken: -1 },
    { key: 'b', offering: offering('m'), creditsPerToken: 1 },
    { key: 'c', offering: offering('m'), creditsPerToken: 1 },
    { key: 'm', creditsPerToken: Number.NaN },
  ]
  // Boils each group down to its primary key, its cheapest key and the keys of its routes, joined
  // in order.
  const summary = (preferred?: string) =>
    groupModelRoutes(routes, preferred).map(({ primary, cheapest, routes: all }) => [
      primary.key,
      cheapest?.key,
      all.map(({ key }) => key).join(''),
    ])
  // b and c tie at 1, so the earlier b wins. The prices -1 and NaN count as none, which leaves two
  // groups without a cheapest route. The route with the key m stays apart from the model m.
  expect(summary()).toEqual([
    ['b', 'b', 'abc'],
    ['pool', undefined, 'pool'],
    ['m', undefined, 'm'],
  ])
  // A preferred key decides a tie for the cheapest route. The dearer a becomes primary only, and b
  // remains the cheapest.
  expect(summary('c')[0]).toEqual(['c', 'c', 'abc'])
  expect(summary('a')[0]).toEqual(['a', 'b', 'abc'])
})

const withheld = parseProviderModels({
  message: ` ${'x'.repeat(250)}`,
  models: [
    { id: ' ' },
    'none',
    {
      id: ' far-1 ',
      label: ' Far   One',
      aliases: ['far', ' far-1', '', 3],
      thinking_mode: 'budget',
      context_length: 0,
      max_output_tokens: 64,
    },
  ],
})

test('withheld models are found by id, alias or whole label', () => {
  // The message has 200 characters left, not 199, because it is trimmed before it is cut. The
  // alias that equals the trimmed id is dropped, as is the context length of 0.
  expect(withheld).toEqual({
    message: 'x'.repeat(200),
    models: [
      { id: 'far-1', label: 'Far   One', aliases: ['far'], thinkingMode: 'budget', maxOutputTokens: 64 },
    ],
  })
  // "far one" matches the label despite other letter case and spacing, while "one" is just a part
  // of it and finds nothing.
  const found = ['far-1', ' far ', 'far one', 'one', ''].map((text) => findProviderModel(withheld, text)?.id)
  expect(found).toEqual(['far-1', 'far-1', 'far-1', undefined, undefined])
  // A result needs both a message and at least one model with an id.
  expect(parseProviderModels({ message: ' ', models: [{ id: 'a' }] })).toBeUndefined()
  expect(parseProviderModels({ message: 'no', models: [{ id: ' ' }] })).toBeUndefined()
})

// The rows go down the order of choice. A selected model stays even when disabled, but a disabled
// preferred one is passed over, so the last row ends at r although b stands before it.
test.each([
  ['the selected model', 'off', 'b', 'off'],
  ['a selected model that is withheld now', 'far', 'b', 'far-1'],
  ['the preferred model', 'gone', ' b ', 'b'],
  ['the recommended one', 'gone', 'off', 'r'],
])('a conversation goes on with %s', (_, selected, preferred, id) => {
  const models = [
    { id: 'off', enabled: false },
    { id: 'voice', kind: 'speech' },
    { id: 'b' },
    { id: 'r', recommended: true },
  ]
  expect(chooseChatModel(selected, models, preferred, withheld)).toBe(id)
})

test('the default is an enabled chat model, if there is one', () => {
  const off = { id: 'off', enabled: false }
  expect(defaultChatModel([off, { id: 'a' }, { id: 'b', kind: 'chat' }], 'off')?.id).toBe('a')
  // With no enabled chat model left, the first entry is returned whatever its state.
  expect(defaultChatModel([off])).toBe(off)
  expect(defaultChatModel([])).toBeUndefined()
  expect(chooseChatModel('x', [])).toBe('')
})

test('recent picks: five, newest first, each model and pool once', () => {
  const pick = (n: number, selectedAt?: number) => ({ modelKey: `m${n}`, poolKey: `p${n}`, selectedAt })
  // The blank pool and the null don't use up any of the five places, so m1 to m5 remain and m6 is
  // cut. A selectedAt of 0 isn't a positive number and is left out.
  const six = normalizeRecentPicks([
    { modelKey: 'm', poolKey: ' ' },
    null,
    ...[1, 2, 3, 4, 5, 6].map((n) => pick(n, 0)),
  ])
  expect(six).toEqual([1, 2, 3, 4, 5].map((n) => ({ modelKey: `m${n}`, poolKey: `p${n}` })))
  const again = { modelKey: 'm3', poolKey: 'new' }
  // The old m3 drops out although its pool differs, since an equal model key is enough to make a
  // duplicate.
  expect(addRecentPick(six, again).map(({ poolKey }) => poolKey)).toEqual(['new', 'p1', 'p2', 'p4', 'p5'])
  // A pick with a time is sorted in: 9 comes before 5, and m2 without a time counts as 0.
  expect(addRecentPick([pick(1, 9), pick(2)], pick(3, 5)).map(({ modelKey }) => modelKey)).toEqual([
    'm1',
    'm3',
    'm2',
  ])
})

test('hosted models answer to their aliases', () => {
  expect(normalizeModelAliases([' one ', 'one', '', 'id', 4], 'id')).toEqual(['one'])
  expect(normalizeModelAliases(['id'], 'id')).toBeUndefined()
  const models = [
    { id: 'a', label: 'A', aliases: ['b'] },
    { id: 'b', label: ' ' },
  ]
  // b is an alias of the first model and the id of the second; ids are searched first. The blank
  // label then gives way to the id.
  expect(findModel(models, 'b')?.id).toBe('b')
  expect(modelLabel(models, 'b')).toBe('b')
  expect(findModel(models, '')).toBeUndefined()
})

test("a computer's own models are named after their provider", () => {
  const capabilities = { maxContextTokens: 9000, thinkingBudgetTokens: 5, thinkingMode: 'adaptive' }
  const models = readLocalModels([
    { id: 'n', name: 'N', models: ['m'] },
    {
      id: 'two',
      name: ' Two ',
      models: ['m1', 'm2'],
      capabilities,
      modelCapabilities: { m2: { thinkingBudgetTokens: 7 } },
    },
    { id: 'bare', models: [], defaultModel: 'd' },
    { id: 'empty' },
    null,
  ])
  // A sole model bears its provider's name alone, several get their own name added, and a nameless
  // provider leaves just the model.
  expect(models.map(({ label }) => label)).toEqual(['N', 'Two·m1', 'Two·m2', 'd'])
  expect(models[0]).toEqual({ providerId: 'n', model: 'm', label: 'N', thinkingMode: 'budget' })
  // The budget of m2 itself, 7, beats the provider's 5; mode and context length come from the
  // provider.
  expect(models[2]).toMatchObject({ thinkingBudgetTokens: 7, thinkingMode: 'adaptive', contextLength: 9000 })
})
