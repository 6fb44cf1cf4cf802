/*
 * Draws choices as rows in up to two wells, the plain ones above those marked as dangerous. A tap
 * first tells the owner that something was chosen and then runs the choice.
 */
import { useTr } from '#i18n/locale.ts'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { Row } from '#ui/kit/Row.tsx'
import styles from './sheets.module.css'

export interface Choice {
  icon: IconName
  /** In Chinese. */
  label: string
  danger?: boolean
  run: () => unknown
}

/** What can be done, and apart from it what destroys something. */
export function Choices({ choices, onChosen }: { choices: readonly Choice[]; onChosen: () => void }) {
  // Order is kept within each group: of three choices with the second marked, the first and third
  // share the upper well.
  const groups = [choices.filter(({ danger }) => !danger), choices.filter(({ danger }) => danger)]
  return groups.map(
    (group, at) =>
      group.length > 0 && <Group key={at === 0 ? 'plain' : 'danger'} choices={group} onChosen={onChosen} />,
  )
}

function Group({ choices, onChosen }: { choices: readonly Choice[]; onChosen: () => void }) {
  const tr = useTr()
  return (
    <div className={styles.well}>
      {choices.map(({ danger, icon, label, run }) => (
        <Row
          key={label}
          icon={icon}
          title={tr(label)}
          danger={danger}
          leads="nowhere"
          onClick={() => {
            // Comes before run, so the owner has already reacted when the action begins; what run
            // returns is ignored.
            onChosen()
            void run()
          }}
        />
      ))}
    </div>
  )
}
