/*
 * Draws a call that starts agents, or its result, as a card with a head, a row of members and a
 * report. The heading comes ready in the header prop, while the badges are read from the output of
 * spawn_team and matched to the members by label. Closing the card hides the report and the
 * footer; the members stay.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { AssistantMarkdown } from '#markdown/AssistantMarkdown.tsx'
import { isBlank } from '#shared/text/whitespace.ts'
import { shownOutput } from '#shared/transcript/shownOutput.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import type { ToolCallProps } from './ToolCallCard.tsx'
import { parseTeamBadges, type TeamBadge, type TeamToolHeader } from './teams.ts'
import styles from './tools.module.css'

/**
 * Values for data-outcome, keyed by the badges that parseTeamBadges finds.
 */
const outcomes: Record<TeamBadge, string> = { '✓': 'ok', '⚡': 'cached', '✗': 'failed' }

/** Agents that the assistant sent off, and what they brought back. */
export function TeamCard({
  header,
  name,
  output = '',
  result,
  pending,
  finished,
  leanFooter,
}: ToolCallProps & { header: TeamToolHeader }) {
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(true)
  const { glyph, title, sub, members } = header
  const hasOutput = !isBlank(output)
  // A footer alone is enough, since a result with blank output may still have more to load.
  const isExpandable = hasOutput || leanFooter !== undefined
  const badges: ReadonlyMap<string, TeamBadge> = name === 'spawn_team' ? parseTeamBadges(output) : new Map()
  // Without members in the header, as when a result comes without its input, the names found in
  // the output stand in.
  const chips = members.length ? members : [...badges.keys()]
  // Drawn as Markdown once the call is over; until then it is a plain paragraph.
  const text = shownOutput(output, tr)
  // In the head, a space goes before the word for a result only if the title ends in an ASCII
  // letter, digit or underscore, so a Chinese title takes none.
  return (
    <section className={styles.card} data-bare={(!isExpandable && !chips.length) || undefined}>
      <button
        type="button"
        className={styles.head}
        disabled={!isExpandable}
        aria-expanded={isExpandable ? isOpen : undefined}
        onClick={() => setIsOpen(!isOpen)}
      >
        {isExpandable && <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={16} />}
        {result ? '↳' : <Glyph char={glyph} />}
        <span className={styles.verb}>
          {result ? `${title}${/\w$/.test(title) ? ' ' : ''}${tr('结果')}` : title}
        </span>
        {!result && (
          <span className={styles.args} data-words>
            {pending ? tr('准备中…') : sub}
          </span>
        )}
      </button>
      {chips.length > 0 && (
        <ul className={styles.members}>
          {chips.map((label, index) => {
            // Members with the same label share one badge, as the map holds one entry for each
            // label. Without a badge there is no data-outcome.
            const badge = badges.get(label)
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: two members may have the same name
              <li key={index} data-outcome={badge && outcomes[badge]}>
                {label} {badge}
              </li>
            )
          })}
        </ul>
      )}
      {isOpen && hasOutput && (
        <div className={styles.report}>
          {result || finished ? <AssistantMarkdown text={text} /> : <p className={styles.plain}>{text}</p>}
        </div>
      )}
      {isOpen && leanFooter}
    </section>
  )
}
