import { countCodePoints } from '#shared/text/codePoints.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { cleanCallText, clipText } from './callText.ts'
import { speakableText } from './speakableText.ts'

/** The last part of a path, without the name of the computer's user. */
export function pathSpeechLabel(path: string): string {
  const trimmed = path.trim()
  const parts = trimmed.split(/[\\/]+/).filter(Boolean)
  if (/^(?:\\\\|\/\/)/.test(trimmed) && parts.length <= 2) return '共享目录'
  const last = parts.at(-1) ?? ''
  const isHome =
    /^(?:~.*|%[^%]+%)$/.test(last) || /^(?:users|home|documents and settings)$/i.test(parts.at(-2) ?? '')
  return isHome ? '主目录' : last
}

/** The name, the password and the host of an address, unless they are absurdly long. */
const urlStart = /^[a-z][a-z\d+.-]*:\/\/([^\s/?\\"'<>]{1,1000})(?:[\s/?\\"'<>]|$)/i

/** A blank and the host's name; nothing for a bare number or anything strange. */
export function urlHostLabel(url: unknown): string {
  const authority = typeof url === 'string' && urlStart.exec(url.trim())?.[1]
  if (!authority) return ''
  const name = authority
    .slice(authority.lastIndexOf('@') + 1)
    .replace(/#.*$/s, '')
    .replace(/:\d*$/, '')
  const host = withoutEnding(name, '.')
  const isNumber = /\d{1,3}(?:\.\d{1,3}){3}/.test(host) || /^(?:\d+|0x[\da-f]+)(?:\.|$)/i.test(host)
  return /^[a-z\d.-]+$/i.test(host) && !isNumber ? ` ${clipText(cleanCallText(host), 40)}` : ''
}

/** "echo" with a text between two rules, as scripts announce their steps. */
const banner = /\becho\s+(?:-\w+\s+){0,5}["']?[═=#*~—-]{2,}(.{1,200}?)[═=#*~—-]{2,}/g
const bannerLimit = 3
const longestBanner = 80

/** What a shell command is for: by its own label, else by what it announces itself. */
export function shellCommandLabel(input: Record<string, unknown>, max: number): string {
  const { label, purpose, command } = input
  const given = speakableText(label, max) || speakableText(purpose, max)
  if (given || typeof command !== 'string') return given
  const texts = [...command.matchAll(banner)]
    .slice(0, bannerLimit)
    .flatMap(([, text]) => speakableText(text!.trim(), longestBanner) || [])
  const isStep = (text: string) => text.startsWith('【')
  const ordered = [...texts.filter(isStep), ...texts.filter((text) => !isStep(text))]
  let joined = ''
  for (const text of ordered) {
    const longer = joined ? `${joined}、${text}` : text
    if (countCodePoints(longer) > max) break
    joined = longer
  }
  return joined || clipText(ordered[0] ?? '', max)
}
