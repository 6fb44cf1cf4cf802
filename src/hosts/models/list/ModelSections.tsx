/*
 * Draws the sections with their heads and turns the found families into rows. The counts and price
 * ranges in the heads come from the complete section, the rows from what the search has left. The
 * `data-group` on a section is what `ModelListScroll` uses to find groups and to tell which one is
 * in sight.
 */
import { fillPlaceholders, useLocale, useTr } from '#i18n/locale.ts'
import { modelDescriptionFor } from '#shared/models/descriptions.ts'
import { HighlightMatch } from '#ui/texts/HighlightMatch.tsx'
import type { ModelFamily, ModelSection } from '../families.ts'
import { groupPriceRange } from '../prices.ts'
import { ModelRow } from './ModelRow.tsx'
import styles from './ModelSections.module.css'

export interface ShownSection extends ModelSection {
  label: string
  /** What the search has left of it. */
  found: readonly ModelFamily[]
}

interface Props {
  sections: readonly ShownSection[]
  /** For models without groups, in place of the groups' names; empty for none. */
  title: string | undefined
  query: string
  currentKey: string | undefined
  onChoose: (family: ModelFamily) => void
  onProviders: (family: ModelFamily) => void
}

export function ModelSections({ sections, title, query, currentKey, onChoose, onProviders }: Props) {
  const tr = useTr()
  const locale = useLocale()
  // Spaces alone don't count as a search, so the heads keep their price range.
  const isSearching = query.trim() !== ''
  const noteOf = ({ families, found }: ShownSection) => {
    // Shows hits against the whole, such as "2 / 9", in place of the price range.
    if (isSearching) return fillPlaceholders(tr('{n} 个'), { n: `${found.length} / ${families.length}` })
    const range = groupPriceRange(
      families.map(({ card }) => card),
      tr,
    )
    // An empty range adds nothing, so no separator is left dangling after the count.
    return fillPlaceholders(tr('{n} 个'), { n: families.length }) + (range && ` · ${range}`)
  }
  // An empty `title` drops the head, undefined shows the section's label, and other text replaces
  // the label.
  return sections.map((section) => (
    <section key={section.group} data-group={section.group}>
      {title !== '' && (
        <h3 className={styles.head}>
          {title ?? <HighlightMatch text={section.label} query={query} />}
          <small>{noteOf(section)}</small>
        </h3>
      )}
      {section.found.map((family) => {
        // The row's key is built from the model and not from the way, since `card.key` can change
        // when another way comes to stand for the family. The row then stays mounted. Cards
        // without an offering have just their own key.
        const { card } = family
        return (
          <ModelRow
            key={card.offering ? `model:${card.offering.modelKey}` : card.key}
            family={family}
            description={card.offering && modelDescriptionFor(card.offering, locale)}
            query={query}
            currentKey={currentKey}
            onChoose={() => onChoose(family)}
            onProviders={() => onProviders(family)}
          />
        )
      })}
    </section>
  ))
}
