import type { IconName } from '#ui/icons/iconPaths.ts'

const wordsOf: readonly [IconName, RegExp][] = [
  ['search', /search|grep|find|glob|搜索|查找/i],
  ['file', /read|write|edit|file|读|写|编辑|文件|表格/i],
  ['code', /bash|shell|command|exec|命令/i],
]

/** Tools have names of their own on every computer; what they do shows in most. */
export const toolIcon = (name: string): IconName =>
  wordsOf.find(([, words]) => words.test(name))?.[0] ?? 'settings'
