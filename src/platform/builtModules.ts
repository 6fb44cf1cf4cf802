import { sleep } from './clock.ts'

/** The files that were asked for, each until it is there. */
const files = new Map<string, Promise<void>>()
const fewFiles = 4
let isAhead = false
/** How many modules somebody waits for. */
let needed = 0

/** Begins to import what nobody needs yet: a few files at a time, and only while nobody waits for something else. */
export function fetchAhead<Result>(begin: () => Result): Result {
  isAhead = true
  try {
    return begin()
  } finally {
    isAhead = false
  }
}

/** Stands behind every `import()` of the built page; the bundler names the files that the module needs. */
export async function importBuilt<Module>(
  load: () => Promise<Module>,
  paths: readonly string[] = [],
  importer = location.href,
): Promise<Module> {
  const urls = paths.map((path) => new URL(path, importer).href)
  if (isAhead) {
    for (let at = 0; at < urls.length; at += fewFiles) {
      while (needed > 0) await sleep(200)
      await Promise.allSettled(urls.slice(at, at + fewFiles).map((url) => fetchFile(url, 'low')))
    }
  }
  needed++
  try {
    // Scripts come with the import itself; without its styles nothing may be drawn.
    await Promise.all(
      urls.map((url) => [url, fetchFile(url)] as const).map(([url, file]) => isStyle(url) && file),
    )
    return await load().catch(importAgain<Module>)
  } finally {
    needed--
  }
}

const isStyle = (url: string) => url.endsWith('.css')

function fetchFile(url: string, priority: 'low' | 'auto' = 'auto') {
  if (files.size === 0)
    for (const { href } of document.querySelectorAll('link')) files.set(href, Promise.resolve())
  const known = files.get(url)
  if (known) return known
  const link = Object.assign(document.createElement('link'), {
    rel: isStyle(url) ? 'stylesheet' : 'modulepreload',
    fetchPriority: priority,
    crossOrigin: '',
    href: url,
  })
  const file = new Promise<void>((resolve, reject) => {
    const fail = () => {
      files.delete(url)
      link.remove()
      reject(new Error(`Not there: ${url}`))
    }
    // A page of somebody in between, such as a hotel's sign-in, has no rules.
    link.onload = () => (link.sheet?.cssRules.length === 0 ? fail() : resolve())
    link.onerror = fail
    // Some browsers never say that a script has come.
    if (!isStyle(url) && !link.relList.supports('modulepreload')) resolve()
  })
  file.catch(() => {})
  files.set(url, file)
  // Behind the styles that came with the page: the later ones win.
  document.body.append(link)
  return file
}

const failure = /(?:Failed to fetch|error loading) dynamically imported module: (\S+)/
const staticImport = /\b(from|import)(["'])\.\/([^"']+)\2/g

/** Where the modules are found that the browser no longer asks for. */
const addresses = new Map<string, Promise<string>>()

/**
 * Imports a module that failed to arrive. Many browsers never ask for such a module again, nor for anything that it
 * needs and that failed with it; what is missing then comes under another address.
 */
async function importAgain<Module>(error: unknown): Promise<Module> {
  const [, url] = failure.exec(String(error)) ?? []
  if (!url) throw error
  const address = await addressOf(url)
  return import(/* @vite-ignore */ address)
}

/** Everybody who needs the module gets the same one. */
function addressOf(url: string) {
  const known = addresses.get(url)
  if (known) return known
  const address = findAddress(url).catch((error: unknown) => {
    addresses.delete(url)
    throw error
  })
  addresses.set(url, address)
  return address
}

async function findAddress(url: string) {
  if (await arrives(url)) return url
  const reply = await fetch(url)
  const code = await reply.text()
  if (!reply.ok || code.trimStart().startsWith('<')) throw new Error(`HTTP ${reply.status}`)
  const found = new Map<string, string>()
  for (const [, , , file] of code.matchAll(staticImport)) {
    const needs = new URL(file!, url).href
    found.set(needs, await addressOf(needs))
  }
  // With the network the browser may have begun to ask again: what it has itself is never doubled.
  if (await arrives(url)) return url
  const copy = code
    .replace(
      staticImport,
      (_, word, __, file) => `${word} ${JSON.stringify(found.get(new URL(file, url).href))}`,
    )
    .replace(/(["'`])\.\/([\w.-]+\.js)\1/g, (_, __, file) => JSON.stringify(new URL(file, url).href))
    .replaceAll('import.meta.url', JSON.stringify(url))
  return URL.createObjectURL(new Blob([copy], { type: 'text/javascript' }))
}

async function arrives(url: string) {
  try {
    await import(/* @vite-ignore */ url)
    return true
  } catch (error) {
    if (failure.test(String(error))) return false
    throw error
  }
}
