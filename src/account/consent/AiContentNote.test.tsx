/*
 * Renders the note inside the real footer in a browser, because its choice of words depends on
 * measured widths that a simulated DOM would not have.
 */
import { afterEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { prepareEnglish, setLocale } from '#i18n/locale.ts'
import { ComposerFooter } from '#ui/thread/ComposerFooter.tsx'
import { AiContentNote } from './AiContentNote.tsx'

const long = "You're chatting with AI — replies are AI-generated"

const footer = (width: number) => (
  <div style={{ width }}>
    <ComposerFooter>
      <span>Thinking…</span>
      <AiContentNote />
    </ComposerFooter>
  </div>
)
const note = page.getByRole('note')

// The locale is shared module state, so an English test must not leak into the Chinese one.
afterEach(() => setLocale('zh'))

test('the note gives way to fewer words where its line is narrow, and comes back', async () => {
  await prepareEnglish()
  setLocale('en')
  const { rerender } = await render(footer(500))
  await expect.element(note).toHaveTextContent(long)
  await rerender(footer(260))
  // The long sentence starts with the same words, so without both anchors this would also pass for
  // the full text.
  await expect.element(note).toHaveTextContent(/^You're chatting with AI$/)
  await expect.element(note).toHaveAccessibleName(long)
  await rerender(footer(500))
  await expect.element(note).toHaveTextContent(long)
})

test('Chinese has one form, whatever the room', async () => {
  await render(footer(120))
  await expect.element(note).toHaveTextContent('内容由 AI 生成')
})
