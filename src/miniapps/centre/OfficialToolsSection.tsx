/*
 * Lists tools as rows that open them, optionally cut to the first few with a link to the rest. The
 * data-tool mark on a title is what MiniAppCenter looks for to return the focus after a tool
 * closes, so it must stay inside the row's button.
 */
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import styles from './MiniAppIcon.module.css'
import type { OfficialTool } from './officialTools.tsx'
import { SectionLink } from './SectionLink.tsx'

interface Props {
  tools: readonly OfficialTool[]
  heading: string
  /** Shows only the first ones, and the way to all. */
  limit?: number
  /** Names that way. */
  all?: string
  onAll?: () => void
}

export function OfficialToolsSection({ tools, heading, limit, all = '', onAll = () => {} }: Props) {
  // No tools means no heading either. Below, an undefined limit makes slice return the whole list.
  if (tools.length === 0) return null
  return (
    <Section title={heading} note={limit !== undefined && <SectionLink label={all} leads onClick={onAll} />}>
      <Card>
        {tools.slice(0, limit).map(({ id, title, description, icon, open }) => (
          <Row
            key={id}
            leading={<span className={styles.icon}>{icon}</span>}
            title={<span data-tool={id}>{title}</span>}
            note={description}
            onClick={open}
          />
        ))}
      </Card>
    </Section>
  )
}
