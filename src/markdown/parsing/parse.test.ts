import { expect, test, vi } from 'vitest'

/** As in Safari before 16.4. */
class RegExpWithoutLookbehind extends RegExp {
  constructor(pattern: string | RegExp, flags?: string) {
    if (/\(\?<[=!]/.test(String(pattern))) throw new SyntaxError('invalid group specifier name')
    super(pattern, flags)
  }
}

test('a browser without lookbehind links addresses as far as the syntax finds them', async () => {
  vi.stubGlobal('RegExp', RegExpWithoutLookbehind)
  const { parseReply } = await import('./parse.ts')
  const linksIn = (source: string) => {
    const [paragraph] = parseReply(source).children
    return paragraph?.type === 'paragraph'
      ? paragraph.children.flatMap((node) => ('url' in node ? node.url : []))
      : []
  }
  expect(linksIn('See https://example.org/a, www.example.org or ann@example.org')).toEqual([
    'https://example.org/a',
    'http://www.example.org',
    'mailto:ann@example.org',
  ])
  expect(linksIn('[ https://example.org')).toEqual([])
})
