import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { bridgeEdgeGestures } from '../gestures/edgeClaim.ts'
import { useLeaveQuestion } from '../layers/leaving.ts'
import { OpenPages } from './OpenPages.ts'
import { PageStack } from './PageStack.tsx'

vi.mock('#platform/native.ts', async (original) => ({
  ...(await original<typeof import('#platform/native.ts')>()),
  isIos: true,
  isNativeApp: true,
}))

let stop = () => {}
beforeEach(() => {
  stop = bridgeEdgeGestures()
})
afterEach(() => stop())

const swipe = (phase: string, fields: object = {}) =>
  window.dispatchEvent(Object.assign(new Event('tovra:edge-back'), { phase, width: 390, ...fields }))

const mayLeave = vi.fn(() => false)

function Letter({ name }: { name: string }) {
  useLeaveQuestion(name === 'draft', mayLeave)
  return <input aria-label={name} />
}

async function stackWith(...names: string[]) {
  const pages = new OpenPages<string>((name) => name)
  for (const name of names) pages.open(name)
  await render(
    <div style={{ display: 'flex', height: '100vh' }}>
      <PageStack list={<p>mails</p>} pages={pages} slides render={(name) => <Letter name={name} />} />
    </div>,
  )
  await vi.waitFor(() => expect(document.getAnimations()).toEqual([]))
  return pages
}

const field = (name: string) => page.getByRole('textbox', { name })
const isSeen = (name: string) =>
  field(name).query()?.checkVisibility({ contentVisibilityAuto: true }) === true

test('the page beneath shows under the finger, and stays hidden when the finger lets go', async () => {
  const pages = await stackWith('folder', 'letter')
  await field('letter').fill('half a word')
  await vi.waitFor(() => expect(isSeen('folder')).toBe(false))
  swipe('begin')
  expect(isSeen('folder')).toBe(true)
  swipe('move', { x: 100 })
  swipe('end', { commit: false })
  await vi.waitFor(() => expect(isSeen('folder')).toBe(false))
  await expect.element(field('letter')).toHaveValue('half a word')
  swipe('begin')
  swipe('end', { commit: true })
  await vi.waitFor(() => expect(pages.snapshot().open).toEqual(['folder']))
  await expect.element(field('folder')).toBeVisible()
})

test('a page that asks before it is left stays under the finger and asks', async () => {
  const pages = await stackWith('draft')
  swipe('begin')
  expect(document.getAnimations()).toEqual([])
  expect(mayLeave).not.toHaveBeenCalled()
  swipe('end', { commit: true })
  expect(mayLeave).toHaveBeenCalledOnce()
  expect(pages.snapshot().open).toEqual(['draft'])
})

test('what opens in place of a page that is being swiped away stays', async () => {
  const pages = await stackWith('letter')
  swipe('begin')
  swipe('move', { x: 200 })
  pages.arrange(['other'])
  await expect.element(field('other')).toBeVisible()
  swipe('end', { commit: true })
  await vi.waitFor(() => expect(document.getAnimations()).toEqual([]))
  expect(pages.snapshot().open).toEqual(['other'])
  await expect.element(field('other')).toBeVisible()
})
