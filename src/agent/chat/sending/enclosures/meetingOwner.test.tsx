/*
 * Checks that an error of a meeting recording is shown as a status message when its conversation
 * is out of sight.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { ConversationBinding } from '#agent/chat/ConversationBinding.ts'
import { setLocale } from '#i18n/locale.ts'
import { meetingOwner } from './meetingOwner.ts'

setLocale('zh')

test('that a meeting has stopped is told to whoever doesn’t see its conversation', async () => {
  const binding = { computer: { onBack: () => () => {} } } as unknown as ConversationBinding
  const fail = (isInSight: boolean, message: string) =>
    meetingOwner(
      binding,
      () => '',
      () => {},
      () => isInSight,
    ).onError?.(new Error(message))
  // This one must stay silent, as the conversation's own bar tells it; the status may carry only
  // the second message.
  fail(true, '麦克风已拔出')
  fail(false, '麦克风连接中断')
  await expect.element(page.getByRole('status')).toHaveTextContent('会议录音: 麦克风连接中断')
})
