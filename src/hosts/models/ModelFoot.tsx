import { useTr } from '#i18n/locale.ts'
import { type ReasoningEffort, reasoningEfforts } from '#relay/hosts/HostSettings.ts'
import { Segments } from '#ui/kit/Segments.tsx'
import { Switch } from '#ui/kit/Switch.tsx'
import styles from './ModelFoot.module.css'

export interface ModelFootProps {
  /** How hard the model thinks. */
  effort?: {
    /** It decides that itself, but for the lowest level. */
    adaptive: boolean
    value: ReasoningEffort
    onChange: (effort: ReasoningEffort) => void
    /** Says why it can't be chosen. */
    unsupported?: string
  }
  /** Whether the model thinks at all. */
  thinking?: { locked: boolean; on: boolean; onChange: (on: boolean) => void }
  /** What the choice of a model changes. */
  hint: string
}

const effortLabels: Record<ReasoningEffort, string> = {
  fast: '快速',
  standard: '标准',
  deep: '深度',
  ultra: '极限',
}

export function ModelFoot({ effort, thinking, hint }: ModelFootProps) {
  const tr = useTr()
  const levels = reasoningEfforts.filter((level) => !effort?.adaptive || level !== 'fast')
  return (
    <>
      <p className={styles.hint}>
        {hint} · {tr('选中即保存，下一条消息起生效')}
      </p>
      {thinking && (
        // biome-ignore lint/a11y/noLabelWithoutControl: the switch is the control.
        <label className={styles.level}>
          {tr('开启思考')}
          <Switch checked={thinking.on} disabled={thinking.locked} onChange={thinking.onChange} />
        </label>
      )}
      {effort && (
        <div className={styles.level}>
          <span>
            {tr('推理等级')}
            <small className={styles.reach}>{tr('这台电脑的所有对话')}</small>
          </span>
          {effort.unsupported ? (
            <span className={styles.unsupported}>{effort.unsupported}</span>
          ) : (
            <div className={styles.choice}>
              <Segments
                label={tr('推理等级')}
                options={levels.map((level) => ({ value: level, label: tr(effortLabels[level]) }))}
                value={levels.includes(effort.value) ? effort.value : 'standard'}
                onChange={effort.onChange}
              />
            </div>
          )}
        </div>
      )}
    </>
  )
}
