import { hasControlCharacter } from '../text/controlCharacters.ts'
import { isHtmlName, type PreviewKind, previewKindOf } from './filePreview.ts'

/** A file on the conversation's computer that the app can show. */
export interface HostFileLink {
  path: string
  name: string
  kind: PreviewKind | 'html'
}

/** An absolute path of any computer; network paths and addresses with a query are none. */
export function parseAbsolutePath(text: string): { path: string; name: string } | undefined {
  if (/[?#]/.test(text) || !/^(?:\/|[a-z]:(?:[/\\]|%5c))/i.test(text)) return undefined
  const path = decoded(text)
  if (!path || !/^(?:\/|[a-z]:[/\\])(?![/\\])/i.test(path) || hasControlCharacter(path)) return undefined
  return { path, name: path.split(/[/\\]/).at(-1) ?? '' }
}

function decoded(text: string) {
  try {
    return decodeURIComponent(text)
  } catch {
    return undefined
  }
}

export function hostFileLink(href: string): HostFileLink | undefined {
  const file = parseAbsolutePath(/^file:/i.test(href) ? fileUrlPath(href) : href)
  if (!file) return undefined
  const kind = isHtmlName(file.name) ? 'html' : previewKindOf(file.name)
  return kind && { ...file, kind }
}

const fileUrlPath = (url: string) =>
  /^file:\/\/(?:localhost)?(\/(?!\/)[^?#]*)$/i.exec(url)?.[1]?.replace(/^\/(?=[a-z]:\/)/i, '') ?? ''
