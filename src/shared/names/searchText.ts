/** The form in which lists of computers, sessions and colleagues are searched. */
export const normalizeSearchText = (text: string) =>
  text.replaceAll('\\', '/').replace(/\s+/gu, '').toLowerCase()

/** The items of which one text contains what is searched. */
export function filterBySearchText<Item>(
  items: readonly Item[],
  query: string,
  textsOf: (item: Item) => readonly (string | undefined)[],
): readonly Item[] {
  const wanted = normalizeSearchText(query)
  if (!wanted) return items
  return items.filter((item) =>
    textsOf(item).some((text) => text && normalizeSearchText(text).includes(wanted)),
  )
}
