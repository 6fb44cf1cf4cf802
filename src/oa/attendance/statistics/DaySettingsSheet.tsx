/*
 * Lets somebody choose how many hours count as one day, from two usual values or typed by hand.
 * Chips and text field share one string, so a chip fills the field and lights up when the same
 * number is typed. Saving checks that string, hands the number to the store and shows either its
 * trouble or a short confirmation; the sheet stays open.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { LeaveQuotas } from './LeaveQuotas.ts'
import { mostHoursPerDay } from './leaveQuota.ts'
import styles from './statistics.module.css'

/**
 * Strings, because they are compared with the typed text.
 */
const usualDays = ['24', '8']

interface Props {
  store: LeaveQuotas
  /** What counts now. */
  hoursPerDay: number
  say: (text: string) => void
  close: Close
}

/** How many hours an organisation calls a day. */
export function DaySettingsSheet({ close, hoursPerDay, say, store }: Props) {
  const tr = useTr()
  const [text, setText] = useState(String(hoursPerDay))
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const save = async () => {
    const hours = Number(text)
    // Written as a negation so that NaN from "abc" is refused too; an empty field counts as 0 and
    // fails as well. The upper limit itself is allowed.
    if (!(hours > 0 && hours <= mostHoursPerDay)) return setError(tr('请输入大于 0、不超过 168 的小时数'))
    setBusy(true)
    // Undefined means saved; anything else is the message for the field.
    const trouble = await store.saveDisplay(hours)
    setBusy(false)
    setError(trouble ?? '')
    if (trouble === undefined) say(tr('已保存'))
  }
  // Nothing can be edited or closed while a save is under way, so its result has somewhere to
  // appear.
  return (
    <Sheet
      title={tr('天数显示设置')}
      close={close}
      mayClose={() => !busy}
      actions={
        <Button size="tall" kind="primary" busy={busy} onClick={() => void save()}>
          {tr(busy ? '保存中…' : '保存企业设置')}
        </Button>
      }
    >
      <div className={styles.choices}>
        {usualDays.map((hours) => (
          <Chip key={hours} selected={text === hours} disabled={busy} onClick={() => setText(hours)}>
            {fillPlaceholders(tr('{hours} 小时 / 天'), { hours })}
          </Chip>
        ))}
      </div>
      <TextField
        label={tr('自定义小时 / 天')}
        inputMode="decimal"
        readOnly={busy}
        value={text}
        error={error}
        onChange={setText}
      />
    </Sheet>
  )
}
