/*
 * Shows the targets it is given as a row of toggle buttons, each with a face, a name and a tick
 * when chosen. It keeps no state: the choice comes in through pickedKeys, and a tap hands the
 * whole target to onToggle, so the parent decides what changes and renders again.
 */
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { RecipientFace } from './RecipientFace.tsx'
import styles from './RecipientPicker.module.css'
import type { RecipientTarget } from './recipients.ts'

interface Props {
  ctl: MultiNodeController
  targets: readonly RecipientTarget[]
  pickedKeys: ReadonlySet<string>
  /** Names that tell too little by themselves. */
  shared: ReadonlySet<string>
  onToggle: (target: RecipientTarget) => void
}

/** To whom the user has forwarded last. */
export function RecentTargets({ ctl, onToggle, pickedKeys, shared, targets }: Props) {
  const tr = useTr()
  // Without targets the heading goes too, so no empty section is left.
  if (targets.length === 0) return null
  return (
    <section>
      <h3 className={styles.head}>{tr('最近转发')}</h3>
      <div className={styles.recents}>
        {targets.map((target) => {
          // Drives both the visible tick and aria-pressed, so that what is seen and what is read
          // out agree.
          const isPicked = pickedKeys.has(target.key)
          return (
            <button
              key={target.key}
              type="button"
              className={styles.recent}
              aria-pressed={isPicked}
              onClick={() => onToggle(target)}
            >
              <span className={styles.recentFace}>
                <RecipientFace ctl={ctl} target={target} size={48} />
                {isPicked && (
                  <span className={styles.tick}>
                    <Icon name="check" size={12} full />
                  </span>
                )}
              </span>
              <span className={styles.recentName}>{target.name}</span>
              {shared.has(target.name) && <span className={styles.recentNote}>{target.sub}</span>}
            </button>
          )
        })}
      </div>
    </section>
  )
}
