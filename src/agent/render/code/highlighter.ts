import { onFirstUse } from '../onFirstUse.ts'

/** Longer code is drawn in one colour. */
const longest = 20_000

/** Colours code as escaped markup; a language that it doesn't know gives nothing. */
export const highlighter = onFirstUse(async () => {
  const { default: hljs } = await import('highlight.js/lib/common')
  return (code: string, language: string) =>
    code.length <= longest && hljs.getLanguage(language)
      ? hljs.highlight(code, { language, ignoreIllegals: true }).value
      : undefined
})
