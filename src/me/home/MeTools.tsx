/*
 * Draws the given tools as a grid of buttons in a titled card. Each entry brings its own click
 * handler and value, and an entry without an icon shows just its texts. No open page is passed in,
 * so no tool is marked as current.
 */
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/Icon.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Section } from '#ui/kit/Section.tsx'
import type { MeEntry } from '../sections/meEntries.ts'
import styles from './MeTools.module.css'

/** What is opened most, side by side. */
export function MeTools({ tools }: { tools: readonly MeEntry[] }) {
  const tr = useTr()
  return (
    <Section title={tr('常用工具')} note={tr('服务与内容')}>
      <Card>
        <div className={styles.tools}>
          {tools.map(({ key, icon, label, value, onClick }) => (
            <button key={key} type="button" className={styles.tool} onClick={onClick}>
              {icon && <Icon name={icon} size={24} full />}
              <span className={styles.label}>{label}</span>
              <span className={styles.value}>{value}</span>
            </button>
          ))}
        </div>
      </Card>
    </Section>
  )
}
