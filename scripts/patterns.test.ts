/*
 * Gathers the regular expressions under src and fails if slowTextFor finds a slow text for one.
 * Literals come from the syntax tree, composed patterns from loading the module while RegExp is
 * replaced. All this happens before the tests run; the table at the end tries slowTextFor itself.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { parseSync, Visitor } from 'vite'
import { expect, test, vi } from 'vitest'
import { slowTextFor } from './slowPatterns.ts'

const sources = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .filter((file) => /\.tsx?$/.test(file) && !/\.test\.|\/test[A-Z]/.test(file))
  .map((file) => ({ file, text: readFileSync(`src/${file}`, 'utf8') }))

function writtenIn(file: string, text: string) {
  const found: RegExp[] = []
  new Visitor({
    Literal: (node) => {
      if ('regex' in node) found.push(new RegExp(node.regex.pattern, node.regex.flags))
    },
  }).visit(parseSync(file, text).program)
  return found
}

/** What a module puts together from pieces is seen while it loads. */
async function composedIn(file: string) {
  const found: RegExp[] = []
  class NotedRegExp extends RegExp {
    constructor(...parts: [pattern: string | RegExp, flags?: string]) {
      super(...parts)
      if (new Error().stack?.split('\n')[2]?.includes('/src/')) found.push(new RegExp(...parts))
    }
  }
  vi.stubGlobal('RegExp', NotedRegExp)
  await import(/* @vite-ignore */ `../src/${file}`)
  vi.unstubAllGlobals()
  return found
}

/** They read the patterns of a library, and texts that are cut short before. */
const readShortTexts: ReadonlySet<string> = new Set(['markdown/code/patternOf.ts', 'markdown/readAhead.ts'])

const places = new Map<string, { pattern: RegExp; files: string[] }>()
for (const { file, text } of sources.filter(({ file }) => !readShortTexts.has(file))) {
  // Loading runs a module's code, so only files that contain this text are imported.
  const composed = text.includes('new RegExp(') ? await composedIn(file) : []
  for (const pattern of [...writtenIn(file, text), ...composed]) {
    // The key includes the flags: /a/ and /a/g are tried separately, while equal patterns are
    // tried once and list all their files.
    const known = places.get(String(pattern))
    if (known) known.files.push(file)
    else places.set(String(pattern), { pattern, files: [file] })
  }
}

test('no regular expression takes more than linear time', () => {
  const slow = [...places.values()].flatMap(({ pattern, files }) => {
    const text = slowTextFor(pattern)
    return text ? [`${pattern} in ${files.join(', ')}: ${text}`] : []
  })
  expect(slow).toEqual([])
}, 180_000)

// True marks a slow pattern. For the first, 1000 spaces before a letter cost about 500,000 steps,
// as each space starts a new run to the letter.
test.each([
  ['a repetition that begins anew at every place', / +$/, true],
  ['two that take the same', /^\s*[+-]?\s*$/, true],
  ['one inside another', /^(?:a+)+$/, true],
  ['an opening that comes again and again', /<a [^>]*>/, true],
  ['one way to read each text', /^ *[a-z]+$/, false],
  ['every match is taken out', /\s/g, false],
])('%s', (_, pattern, slow) => expect(Boolean(slowTextFor(pattern))).toBe(slow))
