import { withoutEnding } from '../text/withoutEnding.ts'
/** A path as a computer understands it: one without a beginning of its own starts in the working folder. */
export function resolveHostPath(given: string, folder: string | undefined): string {
  const path = given.trim()
  if (!folder || /^(?:[/\\~]|[a-z]:[/\\])/i.test(path)) return path
  const separator = folder.includes('\\') ? '\\' : '/'
  return withoutEnding(folder, '/\\') + separator + path.replaceAll('/', separator)
}
