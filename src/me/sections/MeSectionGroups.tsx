/*
 * Draws groups of entries as titled cards and leaves out the empty ones; an entry becomes its own
 * content, a plain row or one that can be tapped.
 */
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import type { MePage } from '../pages.ts'
import type { MeEntry, MeGroup } from './meEntries.ts'

interface RowProps {
  entry: MeEntry
  /** The page that is open beside the list. */
  over?: MePage
}

function MeSectionRow({ entry, over }: RowProps) {
  const { key, label, icon, value, onClick, content, external, danger } = entry
  // Ready-made content wins: the entry's label, icon and handler are then ignored.
  if (content) return content
  const look = { icon, title: label, value, short: true, danger }
  if (!onClick) return <Row {...look} />
  // Only a key that is also a page's name can be current: 'security' can, 'privacy' can't.
  return <Row {...look} leads={external ? 'out' : 'on'} current={key === over} onClick={onClick} />
}

/** A card for each group that has something in it. */
export const MeSectionGroups = ({ groups, over }: { groups: readonly MeGroup[] } & Omit<RowProps, 'entry'>) =>
  groups
    .filter(({ entries }) => entries.length > 0)
    .map(({ title, hint, entries }) => (
      <Section key={title} title={title} note={hint}>
        <Card>
          {entries.map((entry) => (
            <MeSectionRow key={entry.key} entry={entry} over={over} />
          ))}
        </Card>
      </Section>
    ))
