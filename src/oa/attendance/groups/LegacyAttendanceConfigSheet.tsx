/*
 * Edits the single attendance rule of an organisation in a sheet and posts it to the relay. The
 * main component holds the whole rule as one draft and hands it, with callbacks that change it, to
 * the network list and the office fields, which keep no copy of their own. Saving turns the draft
 * into a request body, sends it and closes the sheet only once that has gone well. The draft is
 * also compared with the rule first read, which decides whether leaving needs a question.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { geolocation } from '#platform/plugins/geolocation.ts'
import { isRecord } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import { signedNumberMode } from '#ui/keyboard/signedNumberMode.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { Field } from '#ui/kit/Field.tsx'
import { FormFields } from '#ui/kit/FormFields.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useLedAwayQuestion } from '#ui/layers/leaving.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { TimePickerSheet } from '#ui/wheels/TimePickerSheet.tsx'
import type { Organisation } from '../../Organisation.ts'
import { changeOnce } from '../../papers/sendOnce.ts'
import styles from './groups.module.css'
import { type LegacyNetwork, type LegacyRule, legacyRuleBody, readLegacyRule } from './legacyConfig.ts'

/**
 * A fix up to 30 seconds old will do. After eight seconds the request gives up, which ends in the
 * failure message of `locate`.
 */
const positionRequest = { enableHighAccuracy: true, timeout: 8000, maximumAge: 30_000 }

interface Props {
  organisation: Organisation
  /** As the relay has told it. */
  config: Readonly<Record<string, unknown>>
  /** The address from which the relay sees this phone. */
  yourIp?: string | undefined
  onClose: Close
  onSaved: () => void
  say: (text: string) => void
}

/** The one rule by which everybody works, on older relays. */
export function LegacyAttendanceConfigSheet({ organisation, config, yourIp, onClose, onSaved, say }: Props) {
  const tr = useTr()
  // Read once when the sheet mounts: a `config` that arrives later neither overwrites the draft
  // nor shifts what it is compared with.
  const [first] = useState(() => readLegacyRule(config))
  const [rule, setRule] = useState(first)
  const [busy, setBusy] = useState(false)
  const [isLocating, setIsLocating] = useState(false)
  const confirm = useConfirm()
  // Builds on the current state rather than on the one last rendered, so a position that arrives
  // late keeps whatever was typed in other fields meanwhile.
  const edit = (changes: Partial<LegacyRule>) => setRule((current) => ({ ...current, ...changes }))

  // A body that can't be built stops here, before anything is sent. On trouble the sheet stays
  // open with the draft, and a trouble without text is passed over in silence.
  const save = async () => {
    const body = legacyRuleBody(rule)
    if (!body) return say(tr('定位无效，请重试'))
    setBusy(true)
    const { ask, path } = organisation
    // The second function reads the rule back and says whether it already equals what was sent.
    // Both sides go through `legacyRuleBody`, so they are compared in the same shape and not as
    // the relay happens to tell them.
    const trouble = await changeOnce(ask('POST', `${path}/attendance/config`, { body }), async () => {
      const now = await ask('GET', `${path}/attendance`)
      return isRecord(now?.ok?.config) && sameJson(legacyRuleBody(readLegacyRule(now.ok.config)), body)
    })
    setBusy(false)
    if (trouble) return trouble.text && say(trouble.text)
    onClose()
    onSaved()
  }
  // Comparing as text works since a spread over an existing key keeps its place: 09:00 changed to
  // 09:30 and back counts as unchanged.
  const isChanged = JSON.stringify(rule) !== JSON.stringify(first)
  const mayDrop = () =>
    confirm({ message: tr('放弃未保存的考勤设置？'), confirmText: tr('放弃'), danger: true })
  useLedAwayQuestion(isChanged, mayDrop)
  // Nothing happens while saving. An untouched draft closes at once, a changed one only after the
  // question is answered with yes.
  const goBack = async () => {
    if (!busy && (!isChanged || (await mayDrop()))) onClose()
  }
  return (
    <Sheet
      title={tr('考勤设置')}
      tall
      close={onClose}
      mayClose={() => !busy}
      back={() => void goBack()}
      actions={
        <Button size="tall" kind="primary" busy={busy || isLocating} onClick={() => void save()}>
          {tr(busy ? '保存中…' : '保存')}
        </Button>
      }
    >
      <FormFields className={styles.form} waits={busy}>
        <div className={styles.pair}>
          <Field label={tr('上班时间')}>
            <TimePickerSheet value={rule.workStart} onChange={(workStart) => edit({ workStart })} />
          </Field>
          <Field label={tr('下班时间')}>
            <TimePickerSheet value={rule.workEnd} onChange={(workEnd) => edit({ workEnd })} />
          </Field>
        </div>
        <Field label={tr('位置校验')}>
          <SelectSheet
            ariaLabel={tr('位置校验')}
            value={rule.require}
            options={[
              { value: 'none', label: tr('不校验(自由打卡)') },
              { value: 'any', label: tr('公司网络或办公范围内才能打') },
            ]}
            onChange={(require) => edit({ require })}
          />
        </Field>
        <div className={styles.check}>
          <Checkbox checked={rule.mobileOnly} onChange={(mobileOnly) => edit({ mobileOnly })}>
            {tr('只允许手机打卡(防电脑远程代打)')}
          </Checkbox>
        </div>
        <Networks value={rule.ips} yourIp={yourIp} onChange={(ips) => edit({ ips })} />
        <Office rule={rule} edit={edit} say={say} busy={isLocating} setBusy={setIsLocating} />
      </FormFields>
    </Sheet>
  )
}

interface NetworksProps {
  value: readonly LegacyNetwork[]
  yourIp: string | undefined
  onChange: (value: readonly LegacyNetwork[]) => void
}

function Networks({ value, yourIp, onChange }: NetworksProps) {
  const tr = useTr()
  // Rebuilds the list with one row replaced and the others passed on as they are. Rows are told
  // apart by position alone, as two may hold the same text or be blank.
  const edit = (at: number, changes: Partial<LegacyNetwork>) =>
    onChange(value.map((row, index) => (index === at ? { ...row, ...changes } : row)))
  return (
    <Field label={tr('公司网络(出口 IP,可加多条)')}>
      {value.map((row, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: all that a row shows is handed to it.
        <div key={at} className={styles.network}>
          <TextField
            label={tr('名称,如:前台WiFi')}
            labelHidden
            placeholder={tr('名称,如:前台WiFi')}
            value={row.label}
            onChange={(label) => edit(at, { label })}
          />
          <TextField
            label="IP"
            labelHidden
            placeholder="203.0.113.7/24"
            value={row.ip}
            onChange={(ip) => edit(at, { ip })}
          />
          <IconButton
            icon="trash"
            size={16}
            tone="dim"
            label={tr('删除')}
            aria-description={row.label || row.ip}
            onClick={() => onChange(value.filter((_, index) => index !== at))}
          />
        </div>
      ))}
      <div className={styles.chips}>
        <Button size="small" icon="plus" onClick={() => onChange([...value, { ip: '', label: '' }])}>
          {tr('添加一条')}
        </Button>
        {yourIp && (
          <Button
            size="small"
            icon="plus"
            onClick={() => onChange([...value, { ip: yourIp, label: tr('当前网络') }])}
          >
            {tr('添加当前网络')}({yourIp})
          </Button>
        )}
      </div>
    </Field>
  )
}

interface OfficeProps {
  rule: LegacyRule
  edit: (changes: Partial<LegacyRule>) => void
  say: (text: string) => void
  /** Whether it is being looked where the phone is. */
  busy: boolean
  /**
   * Sets state of the sheet itself, whose save button shows busy too while a position is awaited.
   */
  setBusy: (busy: boolean) => void
}

function Office({ busy, edit, rule, say, setBusy }: OfficeProps) {
  const tr = useTr()
  // Fills in both coordinates or neither. They are rounded to six decimals as text, because the
  // fields hold text: 31.23 becomes 31.230000. Both fields are read-only meanwhile, so nothing
  // typed there is lost to the result.
  const locate = async () => {
    setBusy(true)
    try {
      const { coords } = await geolocation().getCurrentPosition(positionRequest)
      edit({ lat: coords.latitude.toFixed(6), lng: coords.longitude.toFixed(6) })
    } catch (error) {
      // Only this exact message means that the device has no positioning at all; other failures, a
      // refused permission or a timeout among them, share the second text.
      const isMissing = error instanceof Error && error.message === 'No geolocation'
      say(tr(isMissing ? '这台设备拿不到定位' : '定位失败 —— 检查定位权限'))
    } finally {
      // Runs after a failure too; otherwise the coordinates would stay read-only and the save
      // button busy.
      setBusy(false)
    }
  }
  return (
    <Field label={tr('办公地点(GPS 围栏,选填)')}>
      <div className={styles.pair}>
        <TextField
          label={tr('纬度')}
          inputMode={signedNumberMode}
          value={rule.lat}
          readOnly={busy}
          onChange={(lat) => edit({ lat })}
        />
        <TextField
          label={tr('经度')}
          inputMode={signedNumberMode}
          value={rule.lng}
          readOnly={busy}
          onChange={(lng) => edit({ lng })}
        />
      </div>
      <TextField
        label={tr('半径(米)')}
        inputMode="numeric"
        value={rule.radius}
        onChange={(radius) => edit({ radius })}
      />
      <Button size="small" busy={busy} onClick={() => void locate()}>
        {tr('用我当前的位置')}
      </Button>
    </Field>
  )
}
