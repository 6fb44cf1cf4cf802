/*
 * Shows the fields that decide from where people may clock in: the check, the allowed addresses,
 * the office and its range. It holds no state of its own: values come from `form`, and changes go
 * out through `edit` of the `editing` store. Looking for the position is left to that store as
 * well, and the button here only follows whether something is awaited there.
 */
import { useTr } from '#i18n/locale.ts'
import { geolocation } from '#platform/plugins/geolocation.ts'
import { signedNumberMode } from '#ui/keyboard/signedNumberMode.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { Field } from '#ui/kit/Field.tsx'
import { TextArea, TextField } from '#ui/kit/TextField.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { FieldsProps } from './AttendanceFields.tsx'
import styles from './groups.module.css'

const positionRequest = { enableHighAccuracy: true, timeout: 8000, maximumAge: 30_000 }
/**
 * Four groups of one to three digits, whose size isn't checked. An IPv6 address doesn't match, so
 * no button to add it is offered.
 */
const ipAddress = /^\d{1,3}(\.\d{1,3}){3}$/

/** From where people may clock in. */
export function LocationFields({ editing, form, yourIp = '' }: FieldsProps) {
  const tr = useTr()
  const { edit } = editing
  const isLocating = useStore(editing, ({ awaited }) => awaited !== undefined)
  const rules = [
    { value: 'none', label: tr('自由打卡(未开位置校验)') },
    { value: 'any', label: tr('公司网络或办公范围') },
  ]
  // A mode that isn't listed here gets an option of its own, labelled with its raw value, so that
  // the selection can still show what is set.
  const isKnown = rules.some(({ value }) => value === form.require)
  // Splits at any whitespace and writes one address a line, so `a b` with `c` added becomes three
  // lines. An address already listed leaves the text as it is.
  const addIp = () => {
    const listed = form.ips.split(/\s+/).filter(Boolean)
    if (!listed.includes(yourIp)) edit({ ips: [...listed, yourIp].join('\n') })
  }
  // Hands over a function instead of a running request, so the store itself decides when the
  // position is asked for.
  const locate = () => editing.locate(() => geolocation().getCurrentPosition(positionRequest))
  return (
    <>
      <Field label={tr('位置校验')}>
        <SelectSheet
          ariaLabel={tr('位置校验')}
          value={form.require}
          options={isKnown ? rules : [...rules, { value: form.require, label: form.require }]}
          onChange={(require) => edit({ require })}
        />
      </Field>
      <div className={styles.check}>
        <Checkbox checked={form.mobileOnly} onChange={(mobileOnly) => edit({ mobileOnly })}>
          {tr('只允许手机打卡')}
        </Checkbox>
      </div>
      <TextArea
        label={tr('公司网络 IP（每行一个）')}
        value={form.ips}
        inputMode="text"
        autoCapitalize="none"
        spellCheck={false}
        onChange={(ips) => edit({ ips })}
      />
      {ipAddress.test(yourIp) && (
        <div className={styles.after}>
          <Button size="small" icon="plus" onClick={addIp}>
            {tr('添加当前出口 IP')} · {yourIp}
          </Button>
        </div>
      )}
      <div className={styles.pair}>
        <TextField
          label={tr('纬度')}
          inputMode={signedNumberMode}
          value={form.lat}
          onChange={(lat) => edit({ lat })}
        />
        <TextField
          label={tr('经度')}
          inputMode={signedNumberMode}
          value={form.lng}
          onChange={(lng) => edit({ lng })}
        />
      </div>
      <div className={`${styles.after} ${styles.chips}`}>
        <Button size="small" busy={isLocating} onClick={() => void locate()}>
          {tr('使用当前位置')}
        </Button>
        <Button size="small" onClick={() => edit({ lat: '', lng: '' })}>
          {tr('清除位置限制')}
        </Button>
      </div>
      <TextField
        label={tr('范围（米）')}
        inputMode="decimal"
        value={form.radius}
        onChange={(radius) => edit({ radius })}
      />
      <TextField label={tr('位置名称')} value={form.label} onChange={(label) => edit({ label })} />
    </>
  )
}
