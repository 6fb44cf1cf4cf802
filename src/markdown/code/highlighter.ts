/*
 * Finds the highlighter for a language name and fetches the library and the grammar only when they
 * are needed. A name is lowered, led through the aliases and looked up among the loaders; what
 * isn't there shares one highlighter that colours nothing. The others are kept by language, so
 * that repeated calls get the same object. A highlighter returns markup, or undefined for code
 * that is to stay plain.
 */
import type { LanguageFn } from 'highlight.js'
import { onFirstUse } from '#shared/onFirstUse.ts'

/** Longer code is drawn in one colour, and so is code without a blank: some grammars look at each letter for all behind it. */
const longest = 20_000
/**
 * Reached by a word of exactly 2000 characters, while the limits on the whole length still allow
 * their own value.
 */
const longestWord = 2000
/** Each "[" of Markdown may begin a link, which is looked for in all that follows. */
const longestMarkdown = 4000
/**
 * 5000 characters of TypeScript are coloured, the same amount of Markdown isn't. One long word is
 * enough to leave the whole code plain, as in minified files or encoded data.
 */
const isHeavy = (code: string, language: string) =>
  code.length > (language === 'markdown' ? longestMarkdown : longest) ||
  code.split(/\s/).some(({ length }) => length >= longestWord)

type Language = () => Promise<{ default: LanguageFn }>

/**
 * The paths are written out one by one so that a bundler can see them and make a separate chunk of
 * each. The keys are also the names under which the grammars are registered.
 */
const languages: Record<string, Language> = {
  bash: () => import('highlight.js/lib/languages/bash'),
  c: () => import('highlight.js/lib/languages/c'),
  cpp: () => import('highlight.js/lib/languages/cpp'),
  csharp: () => import('highlight.js/lib/languages/csharp'),
  css: () => import('highlight.js/lib/languages/css'),
  diff: () => import('highlight.js/lib/languages/diff'),
  dockerfile: () => import('highlight.js/lib/languages/dockerfile'),
  go: () => import('highlight.js/lib/languages/go'),
  ini: () => import('highlight.js/lib/languages/ini'),
  java: () => import('highlight.js/lib/languages/java'),
  javascript: () => import('highlight.js/lib/languages/javascript'),
  json: () => import('highlight.js/lib/languages/json'),
  kotlin: () => import('highlight.js/lib/languages/kotlin'),
  lua: () => import('highlight.js/lib/languages/lua'),
  markdown: () => import('highlight.js/lib/languages/markdown'),
  objectivec: () => import('highlight.js/lib/languages/objectivec'),
  php: () => import('highlight.js/lib/languages/php'),
  powershell: () => import('highlight.js/lib/languages/powershell'),
  python: () => import('highlight.js/lib/languages/python'),
  ruby: () => import('highlight.js/lib/languages/ruby'),
  rust: () => import('highlight.js/lib/languages/rust'),
  scss: () => import('highlight.js/lib/languages/scss'),
  sql: () => import('highlight.js/lib/languages/sql'),
  swift: () => import('highlight.js/lib/languages/swift'),
  typescript: () => import('highlight.js/lib/languages/typescript'),
  xml: () => import('highlight.js/lib/languages/xml'),
  yaml: () => import('highlight.js/lib/languages/yaml'),
}

/**
 * Each value has to be a key of the loaders above, since an alias is followed only once.
 */
const aliases: Record<string, string> = {
  'c#': 'csharp',
  'c++': 'cpp',
  console: 'bash',
  cs: 'csharp',
  docker: 'dockerfile',
  golang: 'go',
  html: 'xml',
  js: 'javascript',
  jsonc: 'json',
  jsx: 'javascript',
  kt: 'kotlin',
  md: 'markdown',
  objc: 'objectivec',
  ps1: 'powershell',
  py: 'python',
  rb: 'ruby',
  rs: 'rust',
  sh: 'bash',
  shell: 'bash',
  svg: 'xml',
  toml: 'ini',
  ts: 'typescript',
  tsx: 'typescript',
  vue: 'xml',
  yml: 'yaml',
  zsh: 'bash',
}

type Highlight = (code: string) => string | undefined

/**
 * Has the same shape as a real highlighter, so callers need no special case for an unknown
 * language.
 */
const plain = onFirstUse<Highlight>(async () => () => undefined)
/**
 * Keyed by the language after the aliases: "js" and "jsx" share one entry.
 */
const highlighters = new Map<string, typeof plain>()

/** Colours code of a language as escaped markup; each language is fetched when it is first seen. */
export function highlighterOf(name: string) {
  const lower = name.toLowerCase()
  // The name comes from the text, so only own keys count: "constructor" would otherwise find what
  // every object inherits. "TSX" becomes "tsx" and then "typescript".
  const language = Object.hasOwn(aliases, lower) ? aliases[lower]! : lower
  const load = Object.hasOwn(languages, language) ? languages[language] : undefined
  if (!load) return plain
  // HighlightedCode asks on each draw and subscribes to what it gets; a new object each time would
  // make it subscribe anew and load again.
  const known = highlighters.get(language)
  if (known) return known
  const highlighter = onFirstUse<Highlight>(async () => {
    // Both are fetched side by side. The core module is one instance for all languages, which
    // gather in it.
    const [{ default: core }, { default: grammar }] = await Promise.all([
      import('highlight.js/lib/core'),
      load(),
    ])
    core.registerLanguage(language, grammar)
    // Unfinished or faulty code is still coloured, because ignoreIllegals lets the grammar go on
    // after what it doesn't allow.
    return (code) =>
      isHeavy(code, language) ? undefined : core.highlight(code, { language, ignoreIllegals: true }).value
  })
  highlighters.set(language, highlighter)
  return highlighter
}
