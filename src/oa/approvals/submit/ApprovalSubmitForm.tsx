/*
 * Shows the page on which one approval is filled in and filed. An ApprovalForm made on the first
 * render owns the entries, the uploads and the filing; the components here read parts of it
 * through useStore and hand changes back to its methods. Submitting goes from the button in Foot
 * to form.submit, and then either to done or to the field that has a gap. The organisation's store
 * supplies the members, the current types and the state of its details, which decide whether the
 * button can be used.
 */
import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { OaMemberPicker } from '#people/picker/OaMemberPicker.tsx'
import { sameAccount } from '#shared/account/names.ts'
import { sameJson } from '#shared/sameJson.ts'
import { betweenKeys } from '#ui/keyboard/betweenKeys.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import type { FormValues } from '../../forms/computedFields.ts'
import type { OaFormField } from '../../forms/formFields.ts'
import { approverSummary } from '../../kit/approverSummary.ts'
import { OaErrorRetry } from '../../kit/OaErrorRetry.tsx'
import { useDiscardGuard } from '../../kit/useDiscardGuard.ts'
import type { Organisation } from '../../Organisation.ts'
import { activePeople } from '../../people/memberRules.ts'
import { FormPage } from '../FormPage.tsx'
import { ApprovalForm, awaitsFiles, choosesApprovers, isUploading } from './ApprovalForm.ts'
import styles from './ApprovalSubmitForm.module.css'
import { isUntouched } from './entries.ts'
import { FieldGrid } from './FieldGrid.tsx'
import { ItemRowsEditor } from './ItemRowsEditor.tsx'
import { LinkedApprovalPicker } from './LinkedApprovalPicker.tsx'
import { SimpleField } from './SimpleField.tsx'

interface Props {
  /**
   * These two and the seed are read for the form on the first render only; another type or seed
   * needs a fresh mount to take effect.
   */
  organisation: Organisation
  /** The kind that was chosen; the form works on it as it is now. */
  type: OaApprovalType
  /** What an earlier approval held. */
  seed?: FormValues
  close: Close
  /** It was filed. */
  done: () => void
}

/** Fills in one approval and files it. */
export function ApprovalSubmitForm({ organisation, type: chosen, seed, close, done }: Props) {
  const tr = useTr()
  // The initialiser runs once per mount, so the form outlives renders. With betweenKeys the
  // storing of typed text can be put off, whereas added rows, links and files are stored at once.
  const [form] = useState(() => new ApprovalForm(organisation, chosen, seed, { later: betweenKeys }))
  // whileOpen returns its own cleanup, which stops following the drafts, aborts what is under way
  // and calls off the uploads. It can be run again afterwards, as it then makes a new abort
  // controller.
  useEffect(form.whileOpen, [form])
  const { type } = form
  // Compares the type the form was opened with to the one the organisation has now. It waits until
  // the list is ready, or a list still loading would pass for a change; a type that has been
  // removed gives undefined and so counts as changed.
  const isStale = useStore(
    organisation,
    ({ typeList, types }) =>
      typeList.isReady &&
      !sameJson(
        types.find(({ id }) => id === type.id),
        type,
      ),
  )
  // After a filing of unknown outcome the form doesn't count as dirty, although it still holds its
  // entries.
  const isDirty = useStore(form, (view) => !view.isUnconfirmed && !isUntouched(view))
  const isSubmitting = useStore(form, (view) => view.isSubmitting)
  // Chosen anew, the changed kind takes over what was filled in.
  const hasFailed = () => form.snapshot().error !== ''
  useDiscardGuard(isDirty && !isStale, isSubmitting, hasFailed, form.discard)
  // Retries go on while a file is on its way or its failure was unanswered. sendAgain clears only
  // unanswered failures, so a file that failed otherwise waits for retryFile.
  useRetries(useStore(form, awaitsFiles), form.sendAgain)
  const fields = useRef<HTMLDivElement>(null)
  const submit = async () => {
    if (await form.submit()) return done()
    // Read only after submit has settled, because submit itself sets the gap. A failed filing
    // leaves no gap, and a gap without a slot, such as missing approvers, has no field to scroll
    // to.
    const { gap } = form.snapshot()
    if (gap?.slot)
      fields.current?.querySelector(`[data-slot="${gap.slot}"]`)?.scrollIntoView({ block: 'center' })
  }
  return (
    <FormPage
      title={type.name}
      organisation={organisation}
      back={close}
      foot={<Foot form={form} organisation={organisation} isStale={isStale} submit={() => void submit()} />}
    >
      <div className={styles.change}>
        <Button kind="text" size="small" disabled={isSubmitting} onClick={close}>
          {tr('更换审批类型')}
        </Button>
      </div>
      {seed && <p className={styles.note}>{tr('再次发起会创建新单，原附件请重新上传。')}</p>}
      <div ref={fields}>
        <Section title={tr('申请信息')}>
          <FieldGrid fields={type.fields}>{(field) => <FormField form={form} field={field} />}</FieldGrid>
        </Section>
      </div>
      <Section title={tr('审批流程')}>
        <Flow form={form} organisation={organisation} />
      </Section>
    </FormPage>
  )
}

/**
 * Groups and links have editors of their own because their entries are kept apart from the plain
 * values, as rows and as chosen approvals.
 */
function FormField({ form, field }: { form: ApprovalForm; field: OaFormField }) {
  if (field.kind === 'group') return <ItemRowsEditor form={form} group={field} />
  if (field.kind === 'link') return <LinkedApprovalPicker form={form} field={field} />
  return <SimpleField form={form} field={field} />
}

interface PartProps {
  form: ApprovalForm
  organisation: Organisation
}

function Flow({ form, organisation }: PartProps) {
  const tr = useTr()
  const { type } = form
  const members = useStore(organisation, (view) => view.members)
  // Whoever files the approval is left out of the choice, unless no active person would remain.
  const others = members.filter(({ username }) => !sameAccount(username, organisation.signIn.me))
  const approvers = useStore(form, (view) => view.approvers)
  const isSubmitting = useStore(form, (view) => view.isSubmitting)
  const copied = type.flow.cc.map(({ realName, username }) => realName || username).join('、')
  // With nobody to be copied in, this is an empty string and no note is shown under the picker.
  const note = copied && `${tr('抄送')}: ${copied}`
  // A type with steps or rules settles its approvers itself, so they are only summed up here;
  // submit then sends no approvers either.
  if (!choosesApprovers(type))
    return (
      <Card>
        <Row title={approverSummary(type, tr)} note={note} />
      </Card>
    )
  return (
    <>
      <OaMemberPicker
        title={tr('审批人(按顺序点选)')}
        // The only person of a firm couldn't file anything, or had to leave it to an AI colleague.
        members={activePeople(others).length > 0 ? others : members}
        value={approvers}
        onChange={form.setApprovers}
        limit={10}
        disabled={isSubmitting}
      />
      {note && <p className={styles.copied}>{note}</p>}
    </>
  )
}

interface FootProps extends PartProps {
  /** The kind has changed since. */
  isStale: boolean
  submit: () => void
}

function Foot({ form, organisation, isStale, submit }: FootProps) {
  const tr = useTr()
  const detail = useStore(organisation, (view) => view.detail)
  const error = useStore(form, (view) => view.error)
  const isSubmitting = useStore(form, (view) => view.isSubmitting)
  // A file that failed no longer counts as uploading, so one failed upload doesn't keep the button
  // busy for good.
  const awaitsUploads = useStore(form, isUploading)
  const { type } = form
  // Such a form is blocked as soon as the type has a link field, even if that field is left empty.
  const lacksLinks = type.fields.some(({ kind }) => kind === 'link') && !type.capabilities.approvalLinks
  // Filing comes first in the choice of label; uploads are named only while nothing is being
  // filed.
  const label = isSubmitting ? tr('提交中…') : awaitsUploads ? tr('附件上传中…') : tr('提交')
  return (
    <>
      <OaErrorRetry
        error={detail.error}
        loading={detail.isLoading}
        retry={() => void organisation.reloadRole()}
      />
      {lacksLinks && <Notice tone="danger">{tr('当前服务端不支持关联审批，请更新服务端。')}</Notice>}
      {isStale && <Notice tone="danger">{tr('审批类型已变化，请保留输入后重新选择。')}</Notice>}
      {error && <Notice tone="danger">{error}</Notice>}
      <Button
        kind="primary"
        size="tall"
        wide
        busy={isSubmitting || awaitsUploads}
        disabled={isStale || lacksLinks || !detail.isReady || detail.error !== ''}
        onClick={submit}
      >
        {label}
      </Button>
    </>
  )
}
