/** The pages that lie over the tab's list, the deepest last. */
export type PagePath<Page> = readonly Page[]

/** Opens a page from a row of another one, or of the list. Whatever lay over that place makes room for it. */
export const openPage = <Page>(path: PagePath<Page>, page: Page, from?: Page): PagePath<Page> => [
  ...(from === undefined ? [] : path.slice(0, path.indexOf(from) + 1)),
  page,
]

/** Closes a page with all that lies over it. */
export const closePage = <Page>(path: PagePath<Page>, page: Page): PagePath<Page> =>
  path.includes(page) ? path.slice(0, path.indexOf(page)) : path
