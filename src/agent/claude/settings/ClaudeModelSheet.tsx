/*
 * Shows the model and the strength of a session, either as a choice or as a mere display. With
 * settings, a tap on a row is passed on to them; without, the rows are disabled and the subtitle
 * says where to change things. The selection comes from runtime alone, so a choice becomes visible
 * only when the caller passes a new runtime.
 */
import { useTr } from '#i18n/locale.ts'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import {
  type ClaudeModel,
  type ClaudeRuntime,
  claudeEffortLabels,
  claudeEfforts,
  claudeModelLabel,
} from '../claudeSession.ts'
import styles from './ClaudeModelSheet.module.css'
import type { ClaudeSettings } from './ClaudeSettings.ts'

interface Props {
  models: readonly ClaudeModel[]
  /** What counts now. */
  runtime: ClaudeRuntime
  /** Takes the choice for a new session. One that exists keeps what its computer has set. */
  settings?: Pick<ClaudeSettings, 'chooseModel' | 'chooseEffort' | 'chooseUltracode'>
  close: Close
}

/** With which model and how hard a native session works. */
export function ClaudeModelSheet({ models, runtime, settings, close }: Props) {
  const tr = useTr()
  const { model, effort, ultracode } = runtime
  // What is set stays in sight, also while the computer doesn't offer it.
  const isOffered = !model || models.some(({ id }) => id === model)
  // A set model that isn't offered is put in front under a label made from its id: "claude-opus-4"
  // appears as "opus 4". Without it no model row would be selected.
  const offered = isOffered ? models : [{ id: model, label: claudeModelLabel(model, tr) }, ...models]
  // The title is also the React key, so titles within one group of rows have to differ.
  const row = (title: string, selected: boolean, choose: () => void) => (
    <Row key={title} title={title} selected={selected} disabled={!settings} onClick={choose} />
  )
  // Choosing Ultracode also sets the effort to "xhigh", so the effort rows check !ultracode, or
  // "Extra" and "Ultracode" would both be selected. The row for the desktop app's default exists
  // only with settings, and the model section is dropped when it would have no rows.
  return (
    <Sheet
      title={tr('Claude 模型与推理')}
      subtitle={tr(
        settings
          ? '新会话会使用这里选择的模型和推理强度。'
          : '这是 Claude Desktop 为该会话保存的模型设置；请在电脑端修改。',
      )}
      close={close}
    >
      <div className={styles.choices}>
        {(settings || offered.length > 0) && (
          <Section title={tr('模型')}>
            <div className={styles.rows}>
              {settings && row(tr('Claude Desktop 默认'), !model, () => settings.chooseModel())}
              {offered.map(({ id, label }) => (
                <Row
                  key={id}
                  title={label}
                  selected={id === model}
                  disabled={!settings}
                  onClick={() => settings?.chooseModel(id)}
                />
              ))}
            </div>
          </Section>
        )}
        <Section title={tr('推理强度')}>
          <div className={styles.rows}>
            {claudeEfforts.map((one) =>
              row(claudeEffortLabels[one], one === effort && !ultracode, () => settings?.chooseEffort(one)),
            )}
            {row('Ultracode', ultracode, () => settings?.chooseUltracode())}
          </div>
        </Section>
      </div>
    </Sheet>
  )
}
