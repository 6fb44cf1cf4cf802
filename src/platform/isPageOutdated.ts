const entrySelector = 'script[type="module"][src]'
const entryOf = (page: Document) => page.querySelector(entrySelector)?.getAttribute('src')

/** Whether the server has a newer app than this page runs; the page's own files may then be gone. */
export async function isPageOutdated(): Promise<boolean> {
  const reply = await fetch(location.pathname, { cache: 'no-store' })
  if (!reply.ok) return false
  const entry = entryOf(new DOMParser().parseFromString(await reply.text(), 'text/html'))
  return entry !== undefined && entry !== null && entry !== entryOf(document)
}
