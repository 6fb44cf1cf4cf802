/*
 * Edits a draft of an approval kind and saves it, or takes an existing kind out of use. The draft
 * starts from a kept design, an effect stores edits there again, and a successful save or disable
 * drops it. useLimits compares the edited kind with the store at each render: when others changed
 * it or the user may not manage it, saving and disabling are blocked but the input stays. The
 * visibility editor, form designer and DefaultFlow send their changes up, where they are merged
 * into this one state.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { OaMemberPicker } from '#people/picker/OaMemberPicker.tsx'
import { isOaAdmin } from '#shared/office/members.ts'
import { sameJson } from '#shared/sameJson.ts'
import { cutToUnits } from '#shared/text/codePoints.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import { useDiscardGuard } from '../../kit/useDiscardGuard.ts'
import type { Organisation } from '../../Organisation.ts'
import { FormPage } from '../FormPage.tsx'
import styles from './designer.module.css'
import { FlowPreview } from './FlowPreview.tsx'
import { type EditFields, FormDesigner } from './FormDesigner.tsx'
import { keptDesignOf } from './keptDesigns.ts'
import { NewestKind } from './NewestKind.tsx'
import { disableApprovalType, saveApprovalType } from './saveApprovalType.ts'
import { type ApprovalTypeDraft, mostPeople, mostSteps, validateTypeDraft } from './typeDraft.ts'
import { VisibilityEditor } from './VisibilityEditor.tsx'

interface Props {
  organisation: Organisation
  /** The kind that is edited; a new one without it. */
  initial?: OaApprovalType
  close: Close
  /** It was saved or taken out of use. */
  done: () => void
}

/** What the relay and the user's role allow at this moment. */
function useLimits(organisation: Organisation, initial: OaApprovalType | undefined) {
  const { capabilities, detail, myRole, typeList, types } = useStore(organisation)
  const current = types.find(({ id }) => id === initial?.id)
  // A new kind has no capabilities of its own, so formV2 is granted when any existing kind has it;
  // an edited kind counts only itself. The organisation's own capability is enough in both cases.
  const concerned = initial ? [current] : types
  // A new kind can't be stale. An edited one is stale both when its content differs and when it is
  // gone; only the first gives a newer kind to show.
  const isStale = initial !== undefined && !sameJson(current, initial)
  return {
    canManage: detail.isReady && !detail.error && isOaAdmin(myRole),
    isStale,
    /** The kind as others have changed it meanwhile, unless it is gone. */
    newer: isStale ? current : undefined,
    isUnsure: typeList.error !== '',
    abilities: {
      formV2:
        capabilities.approvalFormV2 === true || concerned.some((type) => type?.capabilities.approvalFormV2),
      icon: !initial || initial.capabilities.iconUpdate,
    },
  }
}

/** Designs a kind of approval: its form, who may start it and who decides. */
export function ApprovalTypeEditor({ organisation, initial, close, done }: Props) {
  const tr = useTr()
  // The initialiser runs on mount only, so the guard, the effect and finish share one kept object,
  // and a later change of initial does not replace what the user typed.
  const [kept] = useState(() => keptDesignOf(organisation, initial))
  const [draft, setDraft] = useState(kept.draft)
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState('')
  /** What was wrong with the draft at the last try; it is told until that is put right. */
  const [fault, setFault] = useState('')
  const confirm = useConfirm()
  const { abilities, canManage, isStale, isUnsure, newer } = useLimits(organisation, initial)
  const { departments, members, types } = useStore(organisation)
  // Compared with kept.first rather than initial; an edit that is undone by hand makes the draft
  // clean again, and the effect below then drops it.
  const isDirty = !sameJson(draft, kept.first)
  // Opened again, it goes on from what the others have made of it.
  useDiscardGuard(isDirty && !newer, isBusy, () => error !== '' || isStale, kept.drop)
  useEffect(() => {
    if (isDirty) kept.keep(draft)
    else kept.drop()
  }, [kept, draft, isDirty])
  const finish = () => {
    kept.drop()
    done()
  }
  const change = (changes: Partial<ApprovalTypeDraft>) => setDraft((known) => ({ ...known, ...changes }))
  // Takes a function instead of a finished list: a field card works on the fields as they are when
  // the edit is applied, not as they were when it rendered.
  const editFields = (edit: EditFields) => setDraft((known) => ({ ...known, fields: edit(known.fields) }))
  // canManage is also false while the role is loading or could not be loaded, so the page is
  // blocked then too.
  const isBlocked = !canManage || isStale
  // Validation runs again on each render, but only the fault of the last try is told. If a draft
  // has two faults, mending the first makes the result differ from fault, so the notice goes and
  // the second appears at the next save.
  const trouble = fault && validateTypeDraft(draft, abilities.formV2) === fault ? fault : error

  // Validation comes before any request, and an empty result lets the draft go out. error is
  // cleared first, so a message from an earlier request does not outlive a new try.
  const save = async () => {
    const found = validateTypeDraft(draft, abilities.formV2)
    setFault(found)
    setError('')
    if (found) return
    setBusy(true)
    // Undefined stands for success; a text is shown while the page stays open with the draft, so
    // the user can try again.
    const problem = await saveApprovalType(organisation, { draft, initial, abilities })
    setBusy(false)
    if (problem === undefined) finish()
    else setError(problem)
  }
  const disable = async () => {
    const question = {
      title: tr('停用这个类型?在途审批不受影响'),
      message: tr('停用后它会从列表里消失，在这里无法重新启用；没保存的改动也会丢掉。'),
      confirmText: tr('停用'),
      danger: true,
      // The button that leads here is rendered only when initial exists, which the non-null mark
      // relies on.
      act: () => disableApprovalType(organisation, initial!),
    }
    if (await confirm(question)) finish()
  }
  const changedText = tr('类型或管理权限已变化，请保留输入后返回刷新。')
  // Disabling needs an idle, unblocked page. Saving also needs a kind list without a load error
  // and a kind without unknown parts. The notice about a block is held back while a request runs.
  const foot = (
    <>
      {initial?.flow.rules && initial.flow.rules.length > 0 && (
        <p className={styles.note}>
          {tr('含')} {initial.flow.rules.length}{' '}
          {tr('条条件分支 —— 手机上保存不会改动它们;编辑分支请用电脑端')}
        </p>
      )}
      {trouble && <Notice tone="danger">{trouble}</Notice>}
      {initial?.hasUnknownParts && (
        <Notice>{tr('这个类型里有当前版本不认识的内容，请更新应用，或用电脑端编辑。')}</Notice>
      )}
      {isBlocked && !isBusy && (
        <Notice tone="danger">{newer ? <NewestKind text={changedText} type={newer} /> : changedText}</Notice>
      )}
      <div className={styles.tools}>
        {initial && (
          <Button size="tall" disabled={isBusy || isBlocked} onClick={() => void disable()}>
            {tr('停用')}
          </Button>
        )}
        <Button
          kind="primary"
          size="tall"
          wide
          busy={isBusy}
          disabled={isBlocked || isUnsure || initial?.hasUnknownParts}
          onClick={() => void save()}
        >
          {isBusy ? tr('保存中…') : tr('保存')}
        </Button>
      </div>
    </>
  )
  // The visibility editor also appears without formV2 when the kind is already restricted, but
  // disabled, so the limit can be seen. The flow preview needs a clean draft, because the relay
  // resolves the saved kind and would not know the edits.
  return (
    <FormPage
      title={initial ? tr('编辑类型') : tr('新建类型')}
      organisation={organisation}
      back={close}
      foot={foot}
    >
      {initial && kept.isOverNewer && (
        <Section>
          <Notice tone="warning">
            <NewestKind
              text={tr('这个类型已被更新，如下。你改过的部分仍在表单里，保存后以你的为准。')}
              type={initial}
            />
          </Notice>
        </Section>
      )}
      <Section title={tr('基本信息')}>
        <TextField
          label={tr('类型名')}
          value={draft.name}
          readOnly={isBusy}
          onChange={(name) => change({ name })}
        />
        <TextField
          label={tr('图标(emoji)')}
          value={draft.icon}
          readOnly={isBusy}
          disabled={!abilities.icon}
          hint={!abilities.icon && tr('更新服务端后可修改已有类型图标。')}
          onChange={(icon) => change({ icon: cutToUnits(icon, 8) })}
        />
      </Section>
      {(abilities.formV2 || !draft.visibility.all) && (
        <VisibilityEditor
          value={draft.visibility}
          members={members}
          departments={departments}
          disabled={isBusy || !abilities.formV2}
          onChange={(visibility) => change({ visibility })}
        />
      )}
      <FormDesigner
        fields={draft.fields}
        edit={editFields}
        types={types}
        own={initial?.id}
        isBusy={isBusy}
        formV2={abilities.formV2}
      />
      <DefaultFlow
        organisation={organisation}
        draft={draft}
        change={change}
        isBusy={isBusy}
        hasRules={Boolean(initial?.flow.rules?.length)}
      />
      {initial?.capabilities.flowPreview && !isDirty && (
        <FlowPreview organisation={organisation} type={initial} />
      )}
    </FormPage>
  )
}

interface PartProps {
  draft: ApprovalTypeDraft
  change: (changes: Partial<ApprovalTypeDraft>) => void
  isBusy: boolean
}

interface FlowProps extends PartProps {
  organisation: Organisation
  /**
   * Only picks the hint above the steps; the branches themselves are not edited here.
   */
  hasRules: boolean
}

function DefaultFlow({ organisation, draft: { cc, steps }, change, isBusy, hasRules }: FlowProps) {
  const tr = useTr()
  const { members } = useStore(organisation)
  const addStep = () => {
    // One above the highest id: no steps give 0, and ids 0 and 2 give 3. The length would not do,
    // since for 0 and 2 it is 2, an id still in use.
    const id = Math.max(-1, ...steps.map((step) => step.id)) + 1
    change({ steps: [...steps, { id, approvers: [], mode: 'all' }] })
  }
  return (
    <Section title={tr('默认审批链')}>
      <p className={styles.note}>
        {hasRules
          ? tr('条件分支优先；未命中时使用默认链。')
          : tr('无默认链且无条件分支时，发起人按顺序自选审批人。')}
      </p>
      <div className={styles.cards}>
        {steps.map((step, at) => {
          // Replaces this step by its id and leaves the others alone, so changing mode keeps the
          // approvers. The id also keys the card, while the number in the title comes from the
          // position and closes up after a removal.
          const set = (changes: Partial<typeof step>) =>
            change({ steps: steps.map((other) => (other.id === step.id ? { ...step, ...changes } : other)) })
          return (
            <Card key={step.id}>
              <div className={styles.step}>
                <div className={styles.head}>
                  <h3 className={styles.title}>
                    {tr('审批节点')} {at + 1}
                  </h3>
                  <IconButton
                    icon="trash"
                    tone="dim"
                    label={tr('删除节点')}
                    aria-description={`${at + 1}`}
                    disabled={isBusy}
                    onClick={() => change({ steps: steps.filter(({ id }) => id !== step.id) })}
                  />
                </div>
                <OaMemberPicker
                  title={tr('审批人')}
                  members={members}
                  value={step.approvers}
                  dynamic
                  limit={mostPeople}
                  disabled={isBusy}
                  onChange={(approvers) => set({ approvers })}
                />
                <Segments
                  label={`${tr('审批节点')} ${at + 1}`}
                  value={step.mode}
                  options={[
                    { value: 'all', label: tr('会签'), disabled: isBusy },
                    { value: 'any', label: tr('或签'), disabled: isBusy },
                  ]}
                  onChange={(mode) => set({ mode })}
                />
              </div>
            </Card>
          )
        })}
        <Button icon="plus" wide disabled={isBusy || steps.length >= mostSteps} onClick={addStep}>
          {tr('添加节点')}
        </Button>
        <OaMemberPicker
          title={tr('抄送')}
          members={members.filter(({ agent }) => !agent)}
          value={cc}
          limit={mostPeople}
          disabled={isBusy}
          onChange={(names) => change({ cc: names })}
        />
      </div>
    </Section>
  )
}
