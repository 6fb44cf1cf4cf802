/*
 * Shows the inbox or the list of kinds, and over it a stack of pages for filing an approval or
 * designing a kind. Lists open pages through the stack; a page that finishes calls filed or
 * designed, which close the stack and tell the organisation's data to renew. The stack belongs to
 * this component and is emptied when the view changes or the component goes.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isOaAdmin } from '#shared/office/members.ts'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { useStore } from '#ui/useStore.ts'
import type { OaApprovalType } from '../approvalType.ts'
import type { FormValues } from '../forms/computedFields.ts'
import type { OfficeViewProps } from '../OfficeView.ts'
import type { OaApproval } from './approval.ts'
import { ApprovalCenter } from './centre/ApprovalCenter.tsx'
import { hasJustFiled } from './centre/ApprovalInbox.ts'
import { ApprovalTypeEditor } from './designer/ApprovalTypeEditor.tsx'
import { ApprovalSubmitForm } from './submit/ApprovalSubmitForm.tsx'
import { TypesPage } from './TypesPage.tsx'

interface Props extends OfficeViewProps {
  view: 'compose' | 'inbox' | 'types'
}

/** What lies over a view: an approval that is being filed, or a kind of them that is being designed. */
type Work =
  | { kind: 'filing'; type: OaApprovalType; seed?: FormValues }
  /** A new one without a type. */
  | { kind: 'design'; type?: OaApprovalType }

/** Approvals: deciding about them, filing one, and designing their kinds. */
export function OaApprovalsView({ view, ...props }: Props) {
  const { organisation, onView, say } = props
  const tr = useTr()
  const { detail, myRole, typeList, types } = useStore(organisation)
  // The initialiser keeps one stack across renders. A page is keyed by its work and type, so
  // designing type 7 gives "design 7", and a new kind "design " with nothing after the blank.
  const [pages] = useState(() => new OpenPages<Work>(({ kind, type }) => `${kind} ${type?.id ?? ''}`))
  const { open } = useStore(pages)
  // closeAll is returned as the clean-up, not called: it runs when the view changes or on
  // unmounting, never on arrival.
  useEffect(() => pages.closeAll, [pages, view])
  const isDesigning = open.some(({ kind }) => kind === 'design')
  // An unloaded role doesn't count as a lost one, or a design would close while the organisation
  // is still loading.
  const isDemoted = detail.isReady && !isOaAdmin(myRole)
  useEffect(() => {
    if (isDesigning && isDemoted) pages.closeAll()
  }, [pages, isDesigning, isDemoted])

  // The old form becomes the seed of the new one. A name without a match means a retired type only
  // once the list is ready; before that the list's error or the loading text is said.
  const refile = ({ form, typeName }: OaApproval) => {
    const type = types.find(({ name }) => name === typeName)
    if (type) pages.open({ kind: 'filing', type, seed: form })
    else if (typeList.isReady) say(tr('原审批类型已停用，请在发起审批中重新选择。'))
    else say(typeList.error || tr('加载中…'))
  }
  // The mark is set before onView, so that it is already there when the inbox comes up.
  const filed = () => {
    pages.closeAll()
    hasJustFiled.add(organisation)
    onView('inbox')
    say(tr('审批已发起'))
    organisation.changed()
  }
  const designed = () => {
    pages.closeAll()
    void organisation.reloadTypes()
    say(tr('已保存'))
  }

  const list =
    view === 'inbox' ? (
      <ApprovalCenter {...props} refile={refile} />
    ) : (
      <TypesPage
        {...props}
        key={view}
        isDesign={view === 'types'}
        select={(type) => pages.open({ kind: view === 'types' ? 'design' : 'filing', type })}
        create={() => pages.open({ kind: 'design' })}
      />
    )
  return (
    <PageStack
      pages={pages}
      list={list}
      render={(page, back) =>
        page.kind === 'filing' ? (
          <ApprovalSubmitForm
            organisation={organisation}
            type={page.type}
            seed={page.seed}
            close={back}
            done={filed}
          />
        ) : (
          <ApprovalTypeEditor organisation={organisation} initial={page.type} close={back} done={designed} />
        )
      }
    />
  )
}
