/*
 * Asks the relay which approvers and copied people a saved kind would yield for a chosen initiator
 * and form values. A change of input clears the outcome; resolve then posts initiator and form and
 * turns the answer into a FlowResolution for display. The latest counter ties an answer to its
 * request, so a late one can't appear under newer input. The matched branch and the approvers are
 * taken from the answer, not worked out here.
 */
import { useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isDeletedMember, type OaPerson, readOaPerson } from '#shared/office/members.ts'
import { finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useStore } from '#ui/useStore.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import { OaErrorRetry } from '../../kit/OaErrorRetry.tsx'
import type { Organisation } from '../../Organisation.ts'
import { namesApart } from '../../people/memberRules.ts'
import { oaPersonName } from '../approvalTexts.ts'
import { Choice } from '../fields/Choice.tsx'
import styles from './designer.module.css'

/** Who would decide, as the relay works it out. */
interface FlowResolution {
  /** Of the conditional branches; null for the default chain. */
  matchedRuleIndex: number | null
  steps: readonly { approvers: readonly OaPerson[] }[]
  cc: readonly OaPerson[]
}

const people = (rows: unknown) => readRows(rows, readOaPerson)

/**
 * Reads an untyped answer field by field. The ?? keeps index 0, which is the first branch, and
 * turns an index that is no finite number into null, the default chain.
 */
const readResolution = ({ cc, matchedRuleIndex, steps }: Record<string, unknown>): FlowResolution => ({
  matchedRuleIndex: finiteNumber(matchedRuleIndex) ?? null,
  steps: readRows(steps, (step) => (isRecord(step) ? { approvers: people(step.approvers) } : undefined)),
  cc: people(cc),
})

/**
 * Fields of these kinds get no input in the preview, where each value is typed as plain text.
 */
const notAsked = ['computed', 'file', 'group', 'image', 'link']
/**
 * An outcome is replaced as a whole, so starting from this one leaves no old resolution or error
 * behind.
 */
const untold = { isBusy: false, error: '' }

interface Outcome {
  isBusy: boolean
  error: string
  resolution?: FlowResolution
}

interface Props {
  organisation: Organisation
  /** As it is saved. */
  type: OaApprovalType
}

/** Shows who would decide about an approval that somebody starts. */
export function FlowPreview({ organisation, type }: Props) {
  const tr = useTr()
  const { members } = useStore(organisation)
  const present = members.filter((member) => !isDeletedMember(member))
  const nameOf = namesApart(present)
  const [initiator, setInitiator] = useState('')
  const [form, setForm] = useState<Readonly<Record<string, string>>>({})
  const [{ error, isBusy, resolution }, setOutcome] = useState<Outcome>(untold)
  const latest = useRef(0)
  // Raising the counter disowns a request still under way: if request 1 is out and a field
  // changes, latest becomes 2 and answer 1 is ignored. isBusy must be cleared here, since that
  // answer will no longer do it.
  const reset = () => {
    latest.current++
    setOutcome(untold)
  }
  const resolve = async () => {
    // The button below is disabled without an initiator, but the retry calls this too.
    if (!initiator) return setOutcome({ isBusy: false, error: tr('请选择预览发起人') })
    const number = ++latest.current
    setOutcome({ isBusy: true, error: '' })
    const path = `/app/oa/types/${encodeURIComponent(type.id)}/resolve`
    const answer = await organisation.ask('POST', path, { body: { initiator, form } })
    if (!answer || number !== latest.current) return
    setOutcome(
      answer.ok
        ? { ...untold, resolution: readResolution(answer.ok) }
        : { ...untold, error: answer.error || tr('流程预览失败') },
    )
  }
  return (
    <Section title={tr('真实流程预览')}>
      <p className={styles.note}>{tr('使用已保存配置，由服务端解析主管、条件、自审和相邻去重。')}</p>
      <Choice
        label={tr('预览发起人')}
        none={tr('请选择')}
        value={initiator}
        options={present.map((member) => ({ value: member.username, label: nameOf(member) }))}
        disabled={false}
        onChange={(username) => {
          setInitiator(username)
          reset()
        }}
      />
      {type.fields
        .filter(({ kind }) => !notAsked.includes(kind))
        .map(({ key, label }) => (
          <TextField
            key={key}
            label={label}
            value={Object.hasOwn(form, key) ? form[key]! : ''}
            onChange={(text) => {
              setForm({ ...form, [key]: text })
              reset()
            }}
          />
        ))}
      <Button wide busy={isBusy} disabled={!initiator} onClick={() => void resolve()}>
        {isBusy ? tr('解析中…') : tr('解析真实审批链')}
      </Button>
      <div className={styles.outcome}>
        <OaErrorRetry byHand error={error} loading={isBusy} retry={() => void resolve()} />
        {resolution && <Resolution {...resolution} />}
      </div>
    </Section>
  )
}

function Resolution({ cc, matchedRuleIndex, steps }: FlowResolution) {
  const tr = useTr()
  const names = (persons: readonly OaPerson[]) => persons.map(oaPersonName).join('、')
  // Approvers of one step are joined by 、 and steps by arrows, so A and B followed by C reads A、B
  // → C. An empty chain gives a dash, and branch index 0 is shown as 1.
  return (
    <Card>
      <Row
        title={
          matchedRuleIndex === null ? tr('使用默认审批链') : `${tr('命中条件分支')} ${matchedRuleIndex + 1}`
        }
        note={
          <>
            {steps.map(({ approvers }) => names(approvers)).join(' → ') || '—'}
            {cc.length > 0 && <br />}
            {cc.length > 0 && `${tr('抄送')}：${names(cc)}`}
          </>
        }
      />
    </Card>
  )
}
