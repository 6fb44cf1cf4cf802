import type { RecipientSection } from './recipients.ts'

/**
 * Keeps the rows of each section in their places while somebody chooses among them, whatever order they come in later.
 * New ones go to the end.
 */
export function steadyOrder() {
  const sectionPlaces = new Map<string, Map<string, number>>()
  return (sections: readonly RecipientSection[]): readonly RecipientSection[] =>
    sections.map((section) => {
      const places = sectionPlaces.get(section.key) ?? new Map<string, number>()
      sectionPlaces.set(section.key, places)
      for (const { key } of section.items) if (!places.has(key)) places.set(key, places.size)
      const items = [...section.items].sort((a, b) => places.get(a.key)! - places.get(b.key)!)
      return { ...section, items }
    })
}
