import type { WorkbenchResult } from '../records/result.ts'
import { GroupMarkdown } from '../texts/GroupMarkdown.tsx'
import { redactUrls } from '../texts/redactUrls.ts'

/** What a result is called, without the keys that a title may hold. */
export function ResultTitle({
  result: { kind, title },
}: {
  result: Pick<WorkbenchResult, 'kind' | 'title'>
}) {
  const shown = redactUrls(title)
  return kind === 'text' ? <GroupMarkdown text={shown} summary /> : shown
}
