/*
 * Draws the work groups as sections and the tools as a grid of buttons beneath them. It keeps no
 * state: entries arrive finished, with their label, value and click handler, and `over` alone
 * decides which one is marked as current.
 */
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Section } from '#ui/kit/Section.tsx'
import type { MePage } from '../pages.ts'
import { MeSectionGroups } from '../sections/MeSectionGroups.tsx'
import type { MeEntry, MeGroup } from '../sections/meEntries.ts'
import styles from './MeServices.module.css'

interface Props {
  workGroups: readonly MeGroup[]
  /**
   * An entry's `key` is both its React key and what is compared with `over`. It must therefore be
   * unique, and equal to the page's name if the tool is to be marked while open.
   */
  tools: readonly MeEntry[]
  /** The page that is open beside the list. */
  over: MePage | undefined
}

/** What the user does with others, and below it the tools side by side. */
export function MeServices({ workGroups, tools, over }: Props) {
  const tr = useTr()
  return (
    <>
      <MeSectionGroups groups={workGroups} over={over} />
      <Section title={tr('常用工具')} note={tr('服务与内容')}>
        <Card>
          <div className={styles.tools}>
            {tools.map(({ key, icon, label, value, onClick }) => (
              <button
                key={key}
                type="button"
                className={styles.tool}
                aria-current={key === over || undefined}
                onClick={onClick}
              >
                {icon && <Icon name={icon} size={24} full />}
                <span className={styles.label}>{label}</span>
                <span className={styles.value}>{value}</span>
              </button>
            ))}
          </div>
        </Card>
      </Section>
    </>
  )
}
