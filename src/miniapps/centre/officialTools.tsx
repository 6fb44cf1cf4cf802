import type { ReactNode } from 'react'
import type { Translate } from '#shared/text/translate.ts'
import { InterpreterToolIcon } from './InterpreterToolIcon.tsx'

/** A tool that is part of the app itself. */
export interface OfficialTool {
  id: string
  title: string
  description: string
  /** Found by these words too, in whichever language. */
  keywords: string
  icon: ReactNode
  open: () => void
}

export const interpreterTool = (tr: Translate, open: () => void): OfficialTool => ({
  id: 'interpreter',
  title: tr('同声传译'),
  description: tr('中英实时同传，也可以按住说话翻译。'),
  keywords: '同声传译 同传 翻译机 live interpretation translator translation',
  icon: <InterpreterToolIcon />,
  open,
})

export const findTools = (tools: readonly OfficialTool[], query: string) =>
  tools.filter(({ title, description, keywords }) =>
    `${title} ${description} ${keywords}`.toLowerCase().includes(query.toLowerCase()),
  )
