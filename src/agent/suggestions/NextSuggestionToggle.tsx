/*
 * Draws a settings row with a switch for the account's suggestions and, when the last read or save
 * failed, a notice below it. The row keeps no state of its own: the switch shows what the
 * SuggestionSetting store holds and hands changes back to it.
 */
import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Switch } from '#ui/kit/Switch.tsx'
import { useStore } from '#ui/useStore.ts'
import { suggestionSettingFor } from './SuggestionSetting.ts'

/** Lets the account have its next messages guessed. A row for a card of settings. */
export function NextSuggestionToggle({ ctl }: { ctl: MultiNodeController }) {
  const tr = useTr()
  const setting = useController(ctl, suggestionSettingFor)
  const { preference, saving, failed } = useStore(setting)
  useEffect(() => {
    const read = () => void setting.read()
    read()
    // Reads again once the link is back, which can clear a failure from when it was down. What
    // this returns is React's cleanup for the effect.
    return ctl.onLinkRestored(read)
  }, [ctl, setting])
  return (
    <>
      <Row
        icon="sparkles"
        title={tr('下一句建议')}
        note={tr('账号级设置 · AI 回答后建议下一句，额外消耗模型积分')}
        control={
          <Switch
            checked={preference?.enabled ?? false}
            disabled={!preference || saving}
            onChange={(enabled) => void setting.set(enabled)}
          />
        }
      />
      {failed && <Notice tone="danger">{tr('设置未保存或无法读取，请稍后重试')}</Notice>}
    </>
  )
}
