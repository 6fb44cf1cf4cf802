/*
 * Binds the department list, the pages over it and the sheets to one desk. They are given the same
 * desk and organisation, and desk.pages decides what is stacked.
 */
import { useEffect, useState } from 'react'
import { PageStack } from '#ui/panes/PageStack.tsx'
import type { OfficeViewProps } from '../OfficeView.ts'
import { DirectoryHome } from './DirectoryHome.tsx'
import { DirectoryPage } from './DirectoryPage.tsx'
import { MemberDesk } from './MemberDesk.ts'
import { MemberSheets } from './sheets/MemberSheets.tsx'

/** Everybody in an organisation, by department, and what may be changed about them. */
export function OaMemberDirectory({ organisation, say, onBack, onSwitchOrg }: OfficeViewProps) {
  // Made in state so that renders share one desk; it keeps the organisation and say of the first
  // render.
  const [desk] = useState(() => new MemberDesk(organisation, say))
  useEffect(() => desk.stayTrue(), [desk])
  const shared = { organisation, desk }
  return (
    <>
      <PageStack
        list={<DirectoryHome {...shared} onBack={onBack} onSwitchOrg={onSwitchOrg} />}
        pages={desk.pages}
        render={(page, back) => <DirectoryPage {...shared} say={say} page={page} onBack={back} />}
      />
      <MemberSheets {...shared} say={say} />
    </>
  )
}
