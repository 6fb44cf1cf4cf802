/*
 * Shows a sheet while the system blocks notifications and the user hasn't put the matter off. The
 * check is repeated when the page becomes visible, so the sheet goes after notifications were
 * allowed in the settings.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { areNotificationsBlocked, openNotificationSettings } from '#platform/plugins/backgroundService.ts'
import { Button } from '#ui/kit/Button.tsx'
import { PromptSheet } from './PromptSheet.tsx'
import { isSnoozed, snooze } from './snooze.ts'
import { useWhenVisible } from './useWhenVisible.ts'

const snoozeKey = 'tovra.notifperm.snooze'

/** Offers the way to the system's settings while it holds back the app's notifications. */
export function NotificationPermissionPrompt() {
  const tr = useTr()
  const [shown, setShown] = useState(false)
  useWhenVisible(async () => {
    const blocked = await areNotificationsBlocked()
    // Sets both answers, so one check can open the sheet or close it.
    setShown(blocked && !isSnoozed(snoozeKey))
  })
  if (!shown) return null
  // The button to the settings doesn't come through here: without permission, the sheet remains on
  // return.
  const dismiss = () => {
    snooze(snoozeKey)
    setShown(false)
  }
  return (
    <PromptSheet
      title={tr('打开通知')}
      description={tr('系统关闭了通知，任务完成、有人找你或助理等你确认时，手机不会提醒。')}
      dismiss={dismiss}
    >
      <Button kind="primary" size="tall" onClick={() => void openNotificationSettings()}>
        {tr('去设置开启')}
      </Button>
      <Button kind="text" size="tall" onClick={dismiss}>
        {tr('以后再说')}
      </Button>
    </PromptSheet>
  )
}
