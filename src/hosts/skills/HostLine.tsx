/*
 * Renders the shown host's name and, when `world` is set, the name of the shown world beside it.
 * Either one can be a button that opens a sheet of rows, and a tap on a row closes the sheet and
 * passes the choice up through `onHost` or `onWorld`. The component keeps no selection of its own,
 * just the open state of the two sheets, so the line changes when the parent sends new props.
 */
import { useTr } from '#i18n/locale.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './HostLine.module.css'
import type { SkillHostChoice } from './skillPlace.ts'
import type { SkillWorld } from './skillRecords.ts'

interface Props {
  label: string
  choices: readonly SkillHostChoice[]
  /**
   * While this is undefined, any listed host counts as another one, so the button is offered even
   * for a single choice.
   */
  device: string | undefined
  /** Shown where it can be changed here. */
  world: SkillWorld | undefined
  /** Those that the device has. */
  worlds: readonly SkillWorld[]
  /**
   * Blocks both buttons, whereas `worldLocked` blocks the world button alone.
   */
  disabled: boolean
  worldLocked: boolean
  onHost: (device: string) => void
  onWorld: (world: SkillWorld) => void
}

/** Whose skills are shown; a tap leads to others. */
export function HostLine(props: Props) {
  const { label, choices, device, world, worlds, disabled, worldLocked, onHost, onWorld } = props
  const tr = useTr()
  const choosingHost = useOver()
  const choosingWorld = useOver()
  // Compares devices instead of counting choices: if the shown device `a` is not listed and
  // `choices` holds just `b`, the button still appears and leads to `b`. With `a` alone, or with
  // no choices, the name is plain text.
  const hasOthers = choices.some((choice) => choice.device !== device)
  // A single cloud host among the choices switches the title and the hint of the host sheet to
  // wording that covers both kinds.
  const isWithCloud = choices.some((choice) => isCloudHostId(choice.device))
  return (
    <span className={styles.line}>
      {hasOthers ? (
        <button
          type="button"
          className={styles.choice}
          aria-haspopup="dialog"
          disabled={disabled}
          onClick={() => choosingHost.open(true)}
        >
          <span className={styles.name}>{label || tr('选择电脑')}</span>
          <Icon name="chevronDown" size={14} />
        </button>
      ) : (
        <span className={styles.name}>{label}</span>
      )}
      {world && (
        <>
          {' · '}
          <button
            type="button"
            className={styles.choice}
            aria-haspopup="dialog"
            disabled={disabled || worldLocked || worlds.length === 0}
            onClick={() => choosingWorld.open(true)}
          >
            {world === 'code' ? tr('代码世界') : tr('助理世界')}
          </button>
        </>
      )}
      <Opened over={choosingHost}>
        {(_, close) => (
          <Sheet title={isWithCloud ? tr('选择技能位置') : tr('选择电脑')} close={close}>
            <p className={styles.hint}>
              {isWithCloud
                ? tr('技能保存在所选电脑或云 Nimbra 中，彼此独立。')
                : tr('技能装在电脑上,换一台看到的就是那台的技能。')}
            </p>
            <div className={styles.rows}>
              {choices.map((choice) => (
                <Row
                  key={choice.device}
                  icon={isCloudHostId(choice.device) ? 'cloud' : 'laptop'}
                  title={choice.name}
                  value={choice.device === device && tr('当前')}
                  selected={choice.device === device}
                  onClick={() => {
                    // The row of the current host can be tapped too, so `onHost` must cope with a
                    // device that is already shown.
                    close()
                    onHost(choice.device)
                  }}
                />
              ))}
            </div>
          </Sheet>
        )}
      </Opened>
      <Opened over={choosingWorld}>
        {(_, close) => (
          <Sheet title={tr('选择模块')} close={close}>
            <div className={styles.rows}>
              {worlds.map((one) => (
                <Row
                  key={one}
                  title={one === 'code' ? tr('代码') : tr('助理')}
                  value={one === world && tr('当前')}
                  selected={one === world}
                  onClick={() => {
                    close()
                    onWorld(one)
                  }}
                />
              ))}
            </div>
          </Sheet>
        )}
      </Opened>
    </span>
  )
}
