import type { MouseEvent } from 'react'
import { useTr } from '#i18n/locale.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'

/** Reports what the assistant has made, in the foot of its card. */
export function ReportButton({ onReport }: { onReport: () => void }) {
  const tr = useTr()
  const press = (event: MouseEvent) => {
    event.stopPropagation()
    onReport()
  }
  return <IconButton icon="flag" size={16} tone="faint" label={tr('举报')} onClick={press} />
}
