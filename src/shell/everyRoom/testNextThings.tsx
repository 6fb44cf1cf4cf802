import { CloudDriveScreen } from '#drive/screen/CloudDriveScreen.tsx'
import { KnowledgeBasePage } from '#hosts/knowledge/KnowledgeBasePage.tsx'
import { MobileIM } from '#im/MobileIM.tsx'
import { GroupWorkbench } from '#workbench/screen/GroupWorkbench.tsx'
import type { Step } from './testControls.ts'
import { bench, nothing, type Opens, office } from './testRooms.tsx'

interface NextThing {
  open: Opens
  /** These lead to the first thing. */
  steps?: readonly Step[]
  /** What somebody does there. */
  mess: readonly Step[]
  /** These lead on to the next one, with or without that. */
  next: readonly Step[]
}

export const nextThings: Record<string, NextThing> = {
  'another month of payslips': {
    open: office('pay'),
    steps: ['发放管理'],
    mess: [/^已推送/],
    next: ['2026-04'],
  },
}

void [CloudDriveScreen, KnowledgeBasePage, MobileIM, GroupWorkbench, bench, nothing]
