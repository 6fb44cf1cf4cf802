/*
 * Drives the model picker in a browser, with five ways that lead to three models and differ in
 * provider and price. A helper opens the sheet with mocked callbacks and lets each test replace
 * single props. The tests follow a tap to the key that is picked, the list of recent choices, the
 * order in which layers close, and the display of a model and an effort that can't be chosen.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { type ModelPickerProps, ModelPickerSheet } from './ModelPickerSheet.tsx'
import type { ModelCard } from './modelCards.ts'

// The queries below look for Chinese labels, so this has to come before anything is rendered.
setLocale('zh')
// What one test leaves in the storage must not reach the next.
beforeEach(() => localStorage.clear())

/**
 * The key names the way and modelKey the model it leads to, so several ways can share a model.
 * Without a price the field is left out altogether.
 */
const way = (key: string, modelKey: string, provider: string, creditsPerToken?: number): ModelCard => ({
  key,
  label: key,
  priced: true,
  ...(creditsPerToken !== undefined && { creditsPerToken }),
  offering: {
    modelKey,
    modelName: modelKey,
    modelGroup: modelKey === 'Opal' ? '美国旗舰' : '中国旗舰',
    description: '适合长文',
    providerKey: provider,
    providerName: provider,
  },
})

/**
 * Jade has two priced ways, Coder two without a price, and Opal a single one.
 */
const items = [
  way('j1', 'Jade', '北辰云', 0.002),
  way('j2', 'Jade', '星桥', 0.001),
  way('k1', 'Coder', '北辰云'),
  way('k2', 'Coder', '星桥'),
  way('o1', 'Opal', '澜海云', 0.003),
]

async function open(props: Partial<ModelPickerProps> = {}) {
  // Accepts each choice by default; a test can have one refused by returning false.
  const onPick = vi.fn((_: string): unknown => true)
  const onClose = closeWith(vi.fn())
  // The given props come last, so passing currentKey as undefined removes the default.
  const all = {
    items,
    currentKey: 'o1',
    hint: '只改这条对话',
    recentScope: 'recent',
    onPick,
    onClose,
    ...props,
  }
  const screen = await render(<ModelPickerSheet {...all} />)
  return { onPick, onClose, screen }
}

/**
 * Matched exactly, because the button that opens the providers has a label beginning with the
 * model's name too.
 */
const model = (name: string) => page.getByRole('button', { name, exact: true })
const layer = (name: string) => page.getByRole('dialog', { name, exact: true })

test('a tap takes the cheapest way to a model; where no price is known the user chooses who serves it', async () => {
  const { onPick } = await open()
  await model('Jade').click()
  // j2 costs 0.001 and j1 0.002.
  expect(onPick).toHaveBeenLastCalledWith('j2')
  await model('Coder').click()
  // Still the call from before: the tap on Coder has opened the providers and picked nothing.
  expect(onPick).toHaveBeenCalledTimes(1)
  await layer('Coder').getByRole('button', { name: '北辰云' }).click()
  expect(onPick).toHaveBeenLastCalledWith('k1')
  await expect.element(layer('Coder')).not.toBeInTheDocument()
})

test('a choice is offered again once it took effect, and no other', async () => {
  const { onPick } = await open()
  const recent = page.getByRole('button', { name: '最近' })
  // The choice is refused, so Jade must not become a recent one.
  onPick.mockResolvedValueOnce(false)
  await model('Jade').click()
  await expect.element(recent).not.toBeInTheDocument()
  onPick.mockResolvedValueOnce(true)
  await model('Opal').click()
  await recent.click()
  await expect.element(layer('最近使用').getByRole('button')).toHaveLength(2)
  await layer('最近使用').getByRole('button', { name: /^Opal/ }).click()
  expect(onPick).toHaveBeenLastCalledWith('o1')
})

test('Back and Escape leave the providers, then the search, then the sheet', async () => {
  const { onClose } = await open()
  const search = page.getByRole('searchbox')
  await search.fill('星桥')
  // The search covers providers as well: this one serves Jade and Coder, but not Opal.
  await expect.element(model('Opal')).not.toBeInTheDocument()
  const provider = page.getByRole('button', { name: 'Jade · 选择服务商' })
  await expect.element(provider).toHaveAccessibleDescription('星桥')
  await provider.click()
  await expect.element(layer('Jade')).toBeVisible()
  dispatchBack()
  await expect.element(layer('Jade')).not.toBeInTheDocument()
  // Puts the focus into the field, so that the key is pressed there.
  await search.click()
  await userEvent.keyboard('{Escape}')
  // Opal is listed again, so Escape has ended the search, while the sheet stays open.
  await expect.element(model('Opal')).toBeVisible()
  expect(onClose).not.toHaveBeenCalled()
  dispatchBack()
  expect(onClose).toHaveBeenCalledOnce()
})

test('what can’t be chosen any more is shown as the one in use; a model that decides itself has no low effort', async () => {
  const onChange = vi.fn()
  await open({
    currentKey: undefined,
    ghost: { label: 'old-1', mono: true, note: '已下架' },
    effort: { adaptive: true, value: 'fast', onChange },
  })
  await expect.element(page.getByText('已下架')).toBeVisible()
  await expect.element(page.getByRole('radio', { name: '快速' })).not.toBeInTheDocument()
  // The given value "fast" isn't offered to a model that adapts, so the standard level is shown in
  // its place. The count at the end proves that showing it reports no change.
  await expect.element(page.getByRole('radio', { name: '标准' })).toBeChecked()
  await page.getByRole('radio', { name: '深度' }).click()
  expect(onChange).toHaveBeenCalledExactlyOnceWith('deep')
})
