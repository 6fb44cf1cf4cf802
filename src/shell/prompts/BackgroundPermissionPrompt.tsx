/*
 * Asks for the exemption from battery saving, and offers the auto-start settings beside it. The
 * check runs at the start and whenever the page is visible again, so coming back from the system's
 * settings closes the sheet once the exemption is there. Only that exemption is checked;
 * auto-start has no part in it.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import {
  isBatteryOptimizationExempt,
  openAutoStartSettings,
  requestBatteryOptimizationExemption,
} from '#platform/plugins/backgroundService.ts'
import { Button } from '#ui/kit/Button.tsx'
import { PromptSheet } from './PromptSheet.tsx'
import { isSnoozed, snooze } from './snooze.ts'
import { useWhenVisible } from './useWhenVisible.ts'

const snoozeKey = 'tovra.bgperm.snooze'

/** Asks Android for what keeps the connection alive in the background. */
export function BackgroundPermissionPrompt() {
  const tr = useTr()
  const [shown, setShown] = useState(false)
  useWhenVisible(async () => {
    // An exemption closes even an open sheet, whereas a snooze merely keeps a closed one from
    // opening.
    if (await isBatteryOptimizationExempt()) setShown(false)
    else if (!isSnoozed(snoozeKey)) setShown(true)
  })
  if (!shown) return null
  // Puts the question off for three days, not for good.
  const dismiss = () => {
    snooze(snoozeKey)
    setShown(false)
  }
  return (
    <PromptSheet
      title={tr('保持后台连接')}
      description={tr(
        '想切到别的 App 时也不断开与电脑的连接，请开启两项后台权限（各家系统叫法不同，按提示点“允许”即可）：',
      )}
      hint={`${tr('① 允许后台运行 / 关闭省电限制')}\u3000${tr('② 允许自启动 / 后台弹出')}`}
      dismiss={dismiss}
    >
      <Button kind="primary" size="tall" onClick={() => void requestBatteryOptimizationExemption()}>
        {tr('① 允许后台运行')}
      </Button>
      <Button size="tall" onClick={() => void openAutoStartSettings()}>
        {tr('② 打开自启动设置')}
      </Button>
      <Button kind="text" size="tall" onClick={dismiss}>
        {tr('知道了')}
      </Button>
    </PromptSheet>
  )
}
