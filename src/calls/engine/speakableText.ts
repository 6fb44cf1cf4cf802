import { callStepMaxChars } from '#shared/calls/taskPrompts.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { cleanCallText, clipText } from './callText.ts'
import { findsSecret } from './speakableRules.ts'

const longestPhrase = 80

/**
 * Whether a text of the computer may be said aloud: a short, plain phrase without anything that could be a secret, a
 * number of somebody's, an address, a path, a command or code.
 */
export function isSpeakable(text = '', allowNonHan = false): boolean {
  const checked = foldLookalikes(cleanCallText(text))
  if (!checked || countCodePoints(checked) > longestPhrase) return false
  return !findsSecret(checked, allowNonHan)
}

/** What may be said of a text; nothing when it holds more than a plain phrase, or no Chinese where that is asked for. */
export function speakableText(text: unknown, max = callStepMaxChars, allowNonHan = false): string {
  if (typeof text !== 'string' || !isSpeakable(text, allowNonHan)) return ''
  const cleaned = cleanCallText(text)
  return allowNonHan || /\p{Script=Han}/u.test(cleaned) ? clipText(cleaned, max) : ''
}

const lookalikes: Readonly<Record<string, string>> = {
  '\u2215': '/',
  '\u2044': '/',
  '\u29f8': '/',
  '\u2216': '\\',
  '\u29f9': '\\',
  '\u2223': '|',
  '\ufe6b': '@',
}

/** Writes characters that look or sound like ASCII as ASCII; only for looking at a text, never for saying it. */
const foldLookalikes = (text: string) =>
  text
    .replace(/(?![，：；（）！？～])[\uff01-\uff5e]/g, (wide) =>
      String.fromCharCode(wide.charCodeAt(0) - 0xfee0),
    )
    .replace(/[\u2215\u2044\u29f8\u2216\u29f9\u2223\ufe6b]/g, (sign) => lookalikes[sign]!)
    .replace(/(\d)\s*[。｡]\s*(?=\d)/g, '$1.')
    .replace(/([A-Za-z0-9])[。｡](?=[a-z])/g, '$1.')
