/*
 * Draws a foldable section in which access to salaries is granted to members of an organisation or
 * taken back from them. The roster comes from the organisation's store and the busy flag from the
 * payroll's. A tap hands the username and the wanted state to payroll.grant and changes nothing
 * here, so a row shows its new state only once the roster has it. The only state kept here is
 * whether the section is open.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isOaOwner, type OaMember } from '#shared/office/members.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Organisation } from '../Organisation.ts'
import { activePeople, namesApart } from '../people/memberRules.ts'
import type { Payroll } from './Payroll.ts'

/**
 * An unset real name may be an empty string, so this takes || where ?? would leave the title
 * blank.
 */
const nameOf = ({ realName, username }: OaMember) => realName || username

interface Props {
  organisation: Organisation
  payroll: Payroll
}

/** Who may handle salaries besides the owner, who alone decides that. */
export function PayrollAdmins({ organisation, payroll }: Props) {
  const tr = useTr()
  const { detail, members } = useStore(organisation)
  const isBusy = useStore(payroll, (view) => view.isBusy)
  const [isOpen, setIsOpen] = useState(false)
  const people = activePeople(members).filter(({ role }) => !isOaOwner(role))
  const granted = people.filter(({ payroll }) => payroll).map(namesApart(people))
  // As long as no member carries a payroll flag the title names nobody, since "only the owner"
  // would be a claim without grounds. Rows without the flag offer both buttons, as undefined is
  // neither true nor false.
  const isKnown = members.some(({ payroll }) => payroll !== undefined)
  const who = granted.length > 0 ? `${tr('创建人')} + ${granted.join('、')}` : tr('只有创建人')
  return (
    <Section
      title={`${tr('工资条权限')}${isKnown ? ` · ${who}` : ''}`}
      open={isOpen}
      onToggle={() => setIsOpen(!isOpen)}
    >
      <Card>
        {people.map((member) => (
          <Row
            key={member.username}
            title={nameOf(member)}
            note={[member.realName && member.username, member.deptName, member.jobTitle]
              .filter(Boolean)
              .join(' · ')}
            value={[true, false]
              .filter((on) => member.payroll !== on)
              .map((on) => (
                <Button
                  key={`${on}`}
                  size="small"
                  disabled={isBusy}
                  onClick={() => void payroll.grant(member.username, on)}
                >
                  {tr(on ? '授予' : '收回')}
                </Button>
              ))}
          />
        ))}
        {people.length === 0 && <Row title={tr(detail.isReady ? '企业里还没有别人' : '名单还没拉回来')} />}
      </Card>
    </Section>
  )
}
