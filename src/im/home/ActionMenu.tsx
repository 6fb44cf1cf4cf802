/*
 * Offers the same actions in two shapes. With a point it opens a menu there, in which the groups
 * run together into one list; without one it opens a sheet with a card for each group.
 */
import type { IconName } from '#ui/icons/iconPaths.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Menu, type Point } from '#ui/kit/Menu.tsx'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './ActionMenu.module.css'

export interface Action {
  icon: IconName
  label: string
  danger?: boolean
  /**
   * What it returns, a promise too, is not waited for.
   */
  run: () => unknown
}

interface Props {
  title: string
  /** What belongs together stands together. */
  groups: readonly (readonly Action[])[]
  /** Where the mouse was; a finger gets a sheet. */
  at?: Point | undefined
  close: Close
}

/** What can be done with a row of the lists. */
export function ActionMenu({ title, groups, at, close }: Props) {
  if (at) {
    const items = groups.flat().map(({ run, ...look }) => ({ ...look, onSelect: () => void run() }))
    return <Menu label={title} anchor={at} items={items} close={close} />
  }
  // The first label of a group serves as its key, as does each label within a card, so labels must
  // differ.
  return (
    <Sheet title={title} close={close}>
      <div className={styles.groups}>
        {groups.map((actions) => (
          <Card key={actions[0]?.label}>
            {actions.map(({ danger, icon, label, run }) => (
              <Row
                key={label}
                {...(danger && { danger })}
                icon={icon}
                title={label}
                leads="nowhere"
                onClick={() => {
                  // The sheet is told to close before the action runs, so whatever the action
                  // opens comes after that.
                  close()
                  void run()
                }}
              />
            ))}
          </Card>
        ))}
      </div>
    </Sheet>
  )
}
