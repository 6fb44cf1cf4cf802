import { useTr } from '#i18n/locale.ts'
import { Tag } from '#ui/kit/Tag.tsx'

interface Props {
  /** The assistant of a computer; else an AI colleague. */
  assistant?: boolean
  /** The model that it works with, where that is known. */
  model?: string
}

/** Stands behind the name of an AI. */
export function AgentBadge({ assistant = false, model }: Props) {
  const tr = useTr()
  return (
    <Tag tone="ai">
      {tr(assistant ? 'AI助理' : 'AI同事')}
      {model && ` · ${model}`}
    </Tag>
  )
}
