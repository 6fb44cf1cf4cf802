/*
 * Checks the order of the rooms by reading the source text under `src/` instead of loading any
 * module. `importsOf` finds the imports of a file with a pattern, and the tests compare them with
 * `mayImport` or with each other. Paths are relative to the working directory, so the tests must
 * run from the root of the project.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { posix } from 'node:path'
import { expect, test } from 'vitest'
import { mayImport, roomOf } from './rooms.ts'

/**
 * Finds static, bare and dynamic imports and re-exports, but only in single quotes. `matchAll`
 * throws without the "g".
 */
const specifiers = /(?:\bfrom|\bimport)\s*\(?\s*'([^'\n]+)'/g

/** What a module below `src/` imports from there, as paths below `src/`. */
function importsOf(file: string) {
  const text = readFileSync(`src/${file}`, 'utf8')
  return [...text.matchAll(specifiers)].flatMap(([, specifier = '']) => {
    // Both forms end up alike: "#ui/icons/Icon.tsx" becomes "ui/icons/Icon.tsx". Names of packages
    // are dropped.
    if (specifier.startsWith('#')) return [specifier.slice(1)]
    return specifier.startsWith('.') ? [posix.join(posix.dirname(file), specifier)] : []
  })
}

const isTest = (file: string) => /\.test\.tsx?$/.test(file)

test('every room imports only from those below it', () => {
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' })
    .map((file) => file.replaceAll('\\', '/'))
    .filter((file) => /\.tsx?$/.test(file))
  // Targets that begin with ".." have left `src/` and belong to no room; they are judged under
  // `apart`.
  const upward = files.flatMap((file) =>
    importsOf(file)
      .filter((target) => !target.startsWith('..') && !mayImport(file, target))
      .map((target) => `${file} imports ${target}`),
  )
  // A file directly in `src/` has no room either, so it is reported here.
  const nowhere = files.filter((file) => !roomOf(file))
  const apart = files
    .filter((file) => !isTest(file))
    .flatMap((file) => importsOf(file).filter((target) => target.startsWith('..')))
  expect({ upward, nowhere, apart }).toEqual({ upward: [], nowhere: [], apart: [] })
})

test('only the kit and tests make up a way to close something, or a question that belongs to nothing', () => {
  // The separators are not unified here, hence both slashes in the patterns.
  const around = readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter((file) => /^(?!.*[/\\]test[A-Z]).*(?<!\.test)\.tsx?$/.test(file) && !/^ui[/\\]layers/.test(file))
    .filter((file) => /\bcloseWith\(|until: new AbortController/.test(readFileSync(`src/${file}`, 'utf8')))
  expect(around.filter((file) => !/^ui[/\\]panes/.test(file))).toEqual([])
})

test('the folders of the mail form no ring', () => {
  const folderOf = (file: string) => /^mail\/(\w+)\//.exec(file)?.[1]
  const below = new Map<string, Set<string>>()
  for (const file of readdirSync('src/mail', { recursive: true, encoding: 'utf8' })) {
    const path = `mail/${file.replaceAll('\\', '/')}`
    const folder = folderOf(path)
    if (!folder || !/\.tsx?$/.test(path)) continue
    const others = importsOf(path).flatMap((target) => folderOf(target) ?? [])
    // A folder's imports from itself are left out, or it would wait for its own removal and count
    // as a ring.
    below.set(folder, new Set([...(below.get(folder) ?? []), ...others.filter((other) => other !== folder)]))
  }
  // Whatever imports only from what is gone already goes next; a ring stays.
  const next = () => [...below].find(([, others]) => [...others].every((other) => !below.has(other)))?.[0]
  // If a imports b and b imports nothing, b goes first and then a. If b imports a as well, neither
  // can go and both are reported.
  for (let folder = next(); folder; folder = next()) below.delete(folder)
  expect([...below.keys()]).toEqual([])
})

test.each([
  ['a feature uses the kit', 'im/home/Home.tsx', 'ui/icons/Icon.tsx', true],
  ['the kit uses no feature', 'ui/icons/Icon.tsx', 'im/home/Home.tsx', false],
  [
    'what the phone knows of chats lies below their screens',
    'im/data/chats/Chats.ts',
    'im/home/Home.tsx',
    false,
  ],
  ['and below the conversation with the assistant', 'agent/chat/Sender.ts', 'im/data/chats/Chats.ts', true],
  ['a room uses its own parts', 'im/home/Home.tsx', 'im/people/Profile.tsx', true],
  ['a file outside every room imports nothing', 'Stray.ts', 'ui/icons/Icon.tsx', false],
])('%s', (_, from, to, allowed) => expect(mayImport(from, to)).toBe(allowed))
