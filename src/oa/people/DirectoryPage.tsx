/*
 * Draws one part of the members as a page of its own: a department, everyone, the unassigned, the
 * AI colleagues or the pending invitations. The page value says only which part is meant; names,
 * counts and rows are looked up in the organisation's store on each render, so a reload shows up
 * by itself. Invitations are left to PendingInvites, while the other kinds share a search box and
 * a member list. Sheets are opened through the desk.
 */
import { useTr } from '#i18n/locale.ts'
import { isOaAdmin, type OaDepartment } from '#shared/office/members.ts'
import { counted, type Translate } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { useStore } from '#ui/useStore.ts'
import type { Organisation } from '../Organisation.ts'
import { DirectoryFrame } from './DirectoryFrame.tsx'
import type { MemberDesk } from './MemberDesk.ts'
import { MemberList } from './MemberList.tsx'
import { findDepartment, membersOfPage, type OaDirectoryPage, searchMembers } from './memberRules.ts'
import { PendingInvites } from './PendingInvites.tsx'
import styles from './people.module.css'

interface Props {
  organisation: Organisation
  desk: MemberDesk
  /**
   * Used here only to be handed on to PendingInvites.
   */
  say: (text: string) => void
  page: OaDirectoryPage
  onBack: () => void
}

/**
 * Holds a title for each kind of page but a department, which is titled by its own name. The texts
 * are keys for tr, so they are translated at render and not when the module loads.
 */
const titles = { all: '全部成员', unassigned: '未分部门', agents: 'AI 同事', invites: '待接受邀请' }

/**
 * Begins with its own separator so that it can be appended straight to the member count: for a
 * leader whose real name is 赵一 it adds " · 主管 赵一" before translation. An empty real name falls
 * back to the username.
 */
const leaderText = ({ leader }: OaDepartment, tr: Translate) =>
  ` · ${tr('主管')} ${leader ? leader.realName || leader.username : tr('未设')}`

/** One department, or another part of the members. */
export function DirectoryPage({ organisation, desk, say, page, onBack }: Props) {
  const tr = useTr()
  const { busy } = useStore(desk)
  const { departments, invites, members, myRole } = useStore(organisation)
  const search = useSearchBox()
  const isAdmin = isOaAdmin(myRole)
  // Also undefined for a department that isn't loaded or has been removed. The title is then empty
  // and both the leader and the management button are left out, until the desk's stayTrue closes
  // the page.
  const department = page.kind === 'department' ? findDepartment(departments, page.id) : undefined
  // Kept apart from the search, which is applied only where the list is drawn: the count in the
  // header stays that of the whole part however few rows match.
  const shown = membersOfPage(members, page)
  const header = (
    <PageHeader
      title={page.kind === 'department' ? (department?.name ?? '') : tr(titles[page.kind])}
      note={
        page.kind === 'invites'
          ? `${invites.length} ${tr('待接受邀请')}`
          : `${counted(shown.length, tr('位成员'))}${department ? leaderText(department, tr) : ''}`
      }
      backLabel={tr('返回组织成员')}
      onBack={onBack}
      actions={
        department &&
        isAdmin && (
          <IconButton
            icon="more"
            label={tr('部门管理')}
            disabled={busy}
            onClick={() => desk.sheet.open({ kind: 'deptOps', dept: department.id })}
          />
        )
      }
    />
  )
  // The list gets all members besides the matching ones. On a department's page it is told to hide
  // the department, which would be the same in every row.
  return (
    <DirectoryFrame organisation={organisation} header={header}>
      {page.kind === 'invites' ? (
        <PendingInvites organisation={organisation} desk={desk} say={say} />
      ) : (
        <>
          <div className={styles.search}>
            <SearchField {...search.inputProps} placeholder={tr('搜索姓名、账号或职位')} />
          </div>
          {page.kind === 'agents' && (
            <p className={styles.hint}>{tr('企业 AI 同事可参与审批；移出企业不会删除个人同事。')}</p>
          )}
          {page.kind === 'agents' && isAdmin && (
            <div className={styles.more}>
              <Button wide icon="plus" disabled={busy} onClick={() => desk.sheet.open({ kind: 'agentAdd' })}>
                {tr('添加我的 AI 同事')}
              </Button>
            </div>
          )}
          <MemberList
            all={members}
            members={searchMembers(shown, search.applied)}
            query={search.applied}
            hidesDepartment={page.kind === 'department'}
            onOpen={(member) => desk.sheet.open({ kind: 'ops', member })}
          />
        </>
      )}
    </DirectoryFrame>
  )
}
