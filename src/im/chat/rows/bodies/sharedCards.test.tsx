/*
 * Checks what the card of a shared result shows to members and to others. The relay's answer is
 * held back, so the card can be looked at both before and after it arrives. Membership is decided
 * by whether the stubbed chats find a row for the conversation.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Changes } from '#relay/changes.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { type Im, ImContext } from '../../../Im.ts'
import { ChatContext } from '../../ChatContext.ts'
import type { ChatVisit } from '../../ChatVisit.ts'
import { ResultCard } from './SharedCards.tsx'

setLocale('zh')

/**
 * Differs from the stored result in each text that is shown, so the words on the card reveal which
 * of the two they came from.
 */
const claimed = { title: '明天放假', text: '不用来了', createdName: '王总', groupName: '董事会' }
const share = { ...claimed, resultId: 'r1', conv: 'g:1', kind: 'text' } as const
const result = { id: 'r1', title: '排班表', text: '明天照常', createdBy: 'p1', createdName: '林夏' }

// The patterns run title, text, writer and group together because the text content of neighbouring
// elements has no blanks between them.
test.each<[string, string | undefined, object | number, RegExp]>([
  ['a member sees the result itself', '门店群', { versions: [result] }, /排班表明天照常林夏 · 门店群/],
  ['a member reads that it is gone', '门店群', 404, /^工作台成果这项成果已删除或不可见$/],
  ['others see what the message says', undefined, 403, /明天放假不用来了王总 · 董事会/],
])('of a result that somebody names, %s', async (_, group, answer, shown) => {
  const late = heldReply<object | number>()
  const { ctl } = testRelay('ann', { 'GET /app/im/results': () => late.reply })
  const row = group && { kind: 'group', title: group }
  // ResultCard takes the title from find and ignores the snapshot, so an empty one will do.
  const chats = { subscribe: () => () => {}, snapshot: () => ({}), find: () => row }
  const im = { ctl: Object.assign(ctl, { changes: new Changes() }), messaging: { chats } }
  const { container } = await render(
    <ImContext value={im as unknown as Im}>
      <ChatContext value={{} as ChatVisit}>
        <ResultCard share={share} />
      </ChatContext>
    </ImContext>,
  )
  // Until it is found nobody is said to have written it.
  if (group) await expect.element(container).toHaveTextContent(/明天放假不用来了门店群/)
  // Given only after the first look; from here a member's card must change to the stored result or
  // to the notice that it is gone.
  late.give(answer)
  await expect.element(container).toHaveTextContent(shown)
})
