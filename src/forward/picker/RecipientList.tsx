/*
 * Renders the sections of recipients, each with a heading, a count and, while it is open, rows
 * with checkboxes. RecipientList holds which sections were unfolded, and isSectionOpen decides
 * from that and the query whether rows are shown. The choice itself belongs to the parent and is
 * only passed through to Rows, which renders long sections piece by piece.
 */
import { useState } from 'react'
import { PersonRow } from '#people/rows/PersonRow.tsx'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { RecipientFace } from './RecipientFace.tsx'
import styles from './RecipientPicker.module.css'
import { isSectionOpen, type RecipientSection, type RecipientTarget } from './recipients.ts'

interface Choice {
  ctl: MultiNodeController
  query: string
  pickedKeys: ReadonlySet<string>
  onToggle: (target: RecipientTarget) => void
}

export function RecipientList({ sections, ...choice }: Choice & { sections: readonly RecipientSection[] }) {
  // Kept here and not per section, so a section that a search hides for a while comes back as the
  // user left it.
  const [openKeys, setOpenKeys] = useState<readonly string[]>([])
  // Takes the key out if it is there, else appends it: ['a', 'b'] folded at 'a' gives ['b'].
  const fold = (key: string) =>
    setOpenKeys(openKeys.includes(key) ? openKeys.filter((other) => other !== key) : [...openKeys, key])
  return sections.map((section) => {
    const { collapsible, items, key, title } = section
    const isOpen = isSectionOpen(section, openKeys, choice.query)
    const words = (
      <>
        <span className={styles.headTitle}>{title}</span>
        <span className={styles.count}>{items.length}</span>
      </>
    )
    // The heading is a button only for a collapsible section outside a search. The count covers
    // all items, not just the rows rendered so far.
    return (
      <section key={key}>
        <h3 className={styles.head}>
          {collapsible && choice.query === '' ? (
            <button type="button" className={styles.fold} aria-expanded={isOpen} onClick={() => fold(key)}>
              {words}
              <Icon name={isOpen ? 'chevronUp' : 'chevronDown'} size={16} />
            </button>
          ) : (
            words
          )}
        </h3>
        {isOpen && <Rows {...choice} items={items} />}
      </section>
    )
  })
}

/** An organisation may have thousands of members. */
function Rows({ ctl, items, onToggle, pickedKeys, query }: Choice & { items: readonly RecipientTarget[] }) {
  // Only the first count items are rendered. The marker with the end ref follows them while some
  // are left: with 120 items and a count of 50 it is there, at 120 it is gone.
  const { count, end } = useGrowingCount(query)
  return (
    <>
      {items.slice(0, count).map((target) => (
        <PersonRow
          key={target.key}
          face={<RecipientFace ctl={ctl} target={target} size={40} />}
          name={target.name}
          note={target.sub}
          control={
            <Checkbox
              round
              label={target.name}
              about={target.sub}
              checked={pickedKeys.has(target.key)}
              disabled={target.disabled}
              onChange={() => onToggle(target)}
            />
          }
        />
      ))}
      {count < items.length && <div ref={end} />}
    </>
  )
}
