import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import type { MeEntry, MeGroup } from './meEntries.ts'

export function MeSectionRow({ entry }: { entry: MeEntry }) {
  const { label, icon, value, onClick, content, external, danger } = entry
  if (content) return content
  const look = { icon, title: label, value, short: true, danger }
  return onClick ? <Row {...look} leads={external ? 'out' : 'on'} onClick={onClick} /> : <Row {...look} />
}

/** A card for each group that has something in it. */
export const MeSectionGroups = ({ groups }: { groups: readonly MeGroup[] }) =>
  groups
    .filter(({ entries }) => entries.length > 0)
    .map(({ title, hint, entries }) => (
      <Section key={title} title={title} note={hint}>
        <Card>
          {entries.map((entry) => (
            <MeSectionRow key={entry.key} entry={entry} />
          ))}
        </Card>
      </Section>
    ))
