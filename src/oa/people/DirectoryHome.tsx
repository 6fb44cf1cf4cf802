/*
 * Draws the entry page to an organisation's members: the list of departments with their head
 * counts, or, while a search is under way, the members it matches. What is shown comes from the
 * organisation's store, and the head counts are worked out anew from the same members on each
 * render. Nothing is changed here. Taps go to the desk, which opens a page for a department or
 * other group and a sheet for one member or an administrative task.
 */
import { useTr } from '#i18n/locale.ts'
import { isOaAdmin } from '#shared/office/members.ts'
import { counted } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { useStore } from '#ui/useStore.ts'
import { OaPageHeader } from '../kit/OaPageHeader.tsx'
import type { Organisation } from '../Organisation.ts'
import { DirectoryFrame } from './DirectoryFrame.tsx'
import type { MemberDesk } from './MemberDesk.ts'
import { MemberList } from './MemberList.tsx'
import { membersOfPage, searchMembers } from './memberRules.ts'
import styles from './people.module.css'

interface Props {
  organisation: Organisation
  /**
   * Has to be built on the same organisation, because the desk checks its sheets and pages against
   * that organisation's members and departments.
   */
  desk: MemberDesk
  onBack: () => void
  /**
   * Handed to the header as it is. Spelling out undefined lets a caller pass on an optional value
   * of its own even under exactOptionalPropertyTypes.
   */
  onSwitchOrg?: (() => void) | undefined
}

/** The departments of an organisation, and a search through all of its members. */
export function DirectoryHome({ organisation, desk, onBack, onSwitchOrg }: Props) {
  const tr = useTr()
  // The desk sends one change at a time and drops a call that comes while it is busy, so the
  // invite button is disabled meanwhile.
  const { busy } = useStore(desk)
  const { departments, detail, invites, members, myRole } = useStore(organisation)
  const search = useSearchBox()
  const isAdmin = isOaAdmin(myRole)
  // Worked out on every render but drawn only while searching. The list gets the same applied text
  // as its query, so the rows and the query they are drawn with can't drift apart.
  const found = searchMembers(members, search.applied)
  const people = (count: number) => counted(count, tr('人'))
  // Its row is drawn even at zero, next to the departments, so the card has something to open when
  // the organisation has no department yet.
  const unassigned = membersOfPage(members, { kind: 'unassigned' }).length

  // The frame draws the header at once but holds back the children until the members are loaded,
  // which is why the invite button looks at detail.isReady itself while the buttons further down
  // needn't. A leader without a real name is shown by username, and a department without a leader
  // gets the text for none set.
  return (
    <DirectoryFrame
      organisation={organisation}
      header={
        <OaPageHeader
          title={tr('组织成员')}
          organisation={organisation}
          back={onBack}
          switchOrg={onSwitchOrg}
        >
          {isAdmin && (
            <Button
              size="pill"
              disabled={busy || !detail.isReady}
              onClick={() => desk.sheet.open({ kind: 'invite' })}
            >
              {tr('邀请')}
            </Button>
          )}
        </OaPageHeader>
      }
    >
      <div className={styles.search}>
        <SearchField {...search.inputProps} placeholder={tr('搜索姓名、账号或职位')} />
      </div>
      <nav className={styles.categories} aria-label={tr('成员分类')}>
        <Chip aria-current="true" onClick={() => search.clear()}>
          {tr('部门')}
        </Chip>
        <Chip onClick={() => desk.openPage({ kind: 'all' })}>
          {tr('全部成员')} {members.length}
        </Chip>
        <Chip onClick={() => desk.openPage({ kind: 'agents' })}>
          {tr('AI 同事')} {membersOfPage(members, { kind: 'agents' }).length}
        </Chip>
      </nav>
      {search.searching ? (
        <>
          <p className={styles.hint} role="status">
            {tr('搜索结果')} · {found.length}
          </p>
          <MemberList
            all={members}
            members={found}
            query={search.applied}
            onOpen={(member) => desk.sheet.open({ kind: 'ops', member })}
          />
        </>
      ) : (
        <Section
          title={tr('部门目录')}
          note={
            isAdmin && (
              <Button kind="text" size="small" onClick={() => desk.sheet.open({ kind: 'directoryOps' })}>
                {tr('管理')}
              </Button>
            )
          }
        >
          <Card>
            {departments.map(({ id, leader, name }) => (
              <Row
                key={id}
                title={name}
                note={`${tr('主管')} · ${leader ? leader.realName || leader.username : tr('未设')}`}
                value={people(membersOfPage(members, { kind: 'department', id }).length)}
                onClick={() => desk.openPage({ kind: 'department', id })}
              />
            ))}
            {departments.length === 0 && <Row title={tr('还没有部门')} />}
            <Row
              title={tr('未分部门')}
              note={tr('尚未分配部门的成员')}
              value={people(unassigned)}
              onClick={() => desk.openPage({ kind: 'unassigned' })}
            />
            {isAdmin && (
              <Row
                title={tr('待接受邀请')}
                value={invites.length}
                onClick={() => desk.openPage({ kind: 'invites' })}
              />
            )}
          </Card>
        </Section>
      )}
    </DirectoryFrame>
  )
}
