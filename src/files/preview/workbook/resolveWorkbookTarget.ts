import { PreviewError } from '../PreviewError.ts'

const folder = 'xl'

/** The part of a workbook that a relation names. None leads out of the workbook's own folder. */
export function resolveWorkbookTarget(target: string): string {
  const path = target.startsWith('/') ? target.slice(1) : `${folder}/${target}`
  const segments: string[] = []
  for (const segment of path.split('/')) {
    if (segment === '..' && segments.pop() === undefined) throw new PreviewError('表格引用无效')
    if (segment && segment !== '.' && segment !== '..') segments.push(segment)
  }
  if (segments[0] !== folder || segments.length < 2) throw new PreviewError('表格引用无效')
  return segments.join('/')
}
