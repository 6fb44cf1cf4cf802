/*
 * Shows the name of an organisation, the choice of an heir, and dissolving or leaving, depending
 * on the user's role. Handing over, dissolving and leaving go through useSettled, which asks the
 * user, sends the request and, when it is refused, looks at the fresh state before calling it
 * failed. Renaming follows the same idea without a question. After the organisation has ended for
 * the user, the outcome is told and the view goes home.
 */
import { useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import { useOaOrgs } from '#people/organisations/useOaOrgs.ts'
import { isOaOwner, type OaMember } from '#shared/office/members.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { oaPersonWithAccount } from '../approvals/approvalTexts.ts'
import type { OfficeViewProps } from '../OfficeView.ts'
import type { Organisation } from '../Organisation.ts'
import { DirectoryFrame } from './DirectoryFrame.tsx'
import { activePeople, namesApart, searchMembers } from './memberRules.ts'
import styles from './OaOrgSettings.module.css'
import { ownDepartures } from './ownDepartures.ts'

type Props = Pick<OfficeViewProps, 'organisation' | 'say' | 'onView'>

/** The organisation's name, who owns it, and the way out of it. */
export function OaOrgSettings({ organisation, say, onView }: Props) {
  const tr = useTr()
  const { members, myRole } = useStore(organisation)
  const ask = useSettled(organisation)
  const isOwner = isOaOwner(myRole)
  /** Whoever is in several has to know which one it is about. */
  const named = (question: string) => fillPlaceholders(question, { name: organisation.summary?.name ?? '' })

  // The list of organisations is loaded afresh first. A missing summary counts as gone only if
  // that list is loaded; otherwise a broken connection would pass for a departure.
  const isGone = async () => {
    const orgs = oaOrgStoreFor(organisation.ctl)
    await orgs.refresh()
    return orgs.snapshot().loaded && !organisation.summary
  }
  const transfer = async (heir: OaMember) => {
    const isOver = await ask({
      message: `${named(tr('确定把「{name}」转让给'))} ${oaPersonWithAccount(heir)}?`,
      confirmText: tr('转让'),
      request: ['POST', '/transfer', { username: heir.username }],
      // Looks for the chosen heir as owner rather than for the user's own lost role: somebody else
      // may have been made owner meanwhile, and then this transfer hasn't happened.
      hasHappened: async () => {
        await organisation.reloadRole()
        const { members } = organisation.snapshot()
        return members.some(({ role, username }) => username === heir.username && isOaOwner(role))
      },
    })
    if (isOver) say(tr('已转让'))
  }
  // The empty path sends DELETE to the organisation's own path.
  const dissolve = async () => {
    const isOver = await ask({
      message: named(tr('确定解散「{name}」?此操作不可恢复')),
      confirmText: tr('解散'),
      request: ['DELETE', ''],
      ends: true,
      hasHappened: isGone,
    })
    if (isOver) leaveWith(tr('已解散企业'))
  }
  const resign = async () => {
    const isOver = await ask({
      message: named(tr('确定退出「{name}」?')),
      confirmText: tr('退出'),
      request: ['POST', '/leave'],
      ends: true,
      hasHappened: isGone,
    })
    if (isOver) leaveWith(tr('已退出企业'))
  }
  // Reached only when the step is over. A refusal or a cancelled question leaves the user in the
  // settings.
  const leaveWith = (outcome: string) => {
    say(outcome)
    onView('home')
  }
  return (
    <DirectoryFrame organisation={organisation}>
      <div className={styles.sections}>
        <Section title={tr('企业名称')}>
          <OrganisationName organisation={organisation} isOwner={isOwner} say={say} />
        </Section>
        {isOwner && (
          <Section title={tr('转让企业')}>
            <Heirs members={members} onChoose={(heir) => void transfer(heir)} />
          </Section>
        )}
        <Section title={tr('危险区')}>
          <Card>
            {isOwner ? (
              <Row title={tr('解散企业')} danger leads="nowhere" onClick={() => void dissolve()} />
            ) : (
              <Row title={tr('退出企业')} danger leads="nowhere" onClick={() => void resign()} />
            )}
          </Card>
        </Section>
      </div>
    </DirectoryFrame>
  )
}

interface Step {
  message: string
  confirmText: string
  request: readonly [method: string, path: string, body?: object]
  /** The user is in the organisation no longer then. */
  ends?: true
  /** Whether it has come about, whatever the answer was. */
  hasHappened: () => Promise<boolean>
}

/** Asks the user, then the relay while the question still stands; it closes with the settings. */
function useSettled(organisation: Organisation) {
  const confirm = useConfirm()
  return async ({ confirmText, ends, hasHappened, message, request: [method, path, body] }: Step) => {
    const settle = async () => {
      // Marked before the request goes out, since the organisation can vanish while the answer is
      // still under way.
      if (ends) ownDepartures.add(organisation)
      const reply = await organisation.ask(method, organisation.path + path, { body })
      // An empty text isn't undefined, so a step without a reply doesn't count as over.
      if (!reply) return ''
      // hasHappened runs only after a refusal. If a repeated handover is answered with 403 but the
      // heir is the owner by now, the step counts as over all the same.
      const isOver = reply.ok || (await hasHappened())
      // The user still belongs to it, so a later disappearance isn't their own doing. For steps
      // that don't end anything there is no mark, and deleting does nothing.
      if (!isOver) ownDepartures.delete(organisation)
      organisation.changed()
      return isOver ? undefined : reply.error
    }
    // Starts as an empty text, so a cancelled question, which never runs act, gives false. When
    // act does run, the promise of the latest attempt takes its place, and undefined from it means
    // that the step is over.
    let trouble: Promise<string | undefined> = Promise.resolve('')
    await confirm({ message, confirmText, danger: true, act: () => (trouble = settle()) })
    // An organisation that is gone takes its settings along, and the question with them, before this is known.
    return (await trouble) === undefined
  }
}

interface NameProps {
  organisation: Organisation
  isOwner: boolean
  say: (text: string) => void
}

function OrganisationName({ organisation, isOwner, say }: NameProps) {
  const tr = useTr()
  const { orgs } = useOaOrgs(organisation.ctl)
  // Empty as long as the organisation isn't among those listed.
  const name = orgs.find(({ id }) => id === organisation.id)?.name ?? ''
  // `of` is the name that the text was last matched against. With both at 青桐设计, a new name 青桐
  // replaces both. Once the user has typed 云杉, a further new name moves only `of` and leaves the
  // text alone. The state is set while rendering, which ends after one more pass because `of` then
  // equals the name.
  const [edit, setEdit] = useState({ of: name, text: name })
  const [busy, setBusy] = useState(false)
  // A new name shows at once, unless the user is writing another one.
  if (edit.of !== name) setEdit({ of: name, text: edit.text === edit.of ? name : edit.text })
  const text = edit.text.trim()

  const rename = async () => {
    setBusy(true)
    const reply = await organisation.ask('POST', `${organisation.path}/rename`, { body: { name: text } })
    // A refusal may hide a rename that went through, so the list is loaded again before the
    // summary is compared below. This has to come first, or the old name would be compared.
    if (reply && !reply.ok) await oaOrgStoreFor(organisation.ctl).refresh()
    setBusy(false)
    // Without a reply nothing is said, and the typed text stays for another try.
    if (!reply) return
    const isRenamed = reply.ok || organisation.summary?.name === text
    say(isRenamed ? tr('已改名') : reply.error)
    organisation.changed()
  }
  return (
    <>
      <TextField
        label={tr('企业名称')}
        labelHidden
        value={edit.text}
        onChange={(typed) => setEdit({ of: name, text: typed })}
        disabled={!isOwner}
        hint={!isOwner && tr('只有创建人能改企业名')}
      />
      {isOwner && (
        <Button busy={busy} disabled={!text || text === name} onClick={() => void rename()}>
          {tr('保存')}
        </Button>
      )}
    </>
  )
}

/** With more people than this one looks for the heir: the settings go on below them. */
const mostHeirs = 24

function Heirs({ members, onChoose }: { members: readonly OaMember[]; onChoose: (heir: OaMember) => void }) {
  const tr = useTr()
  const search = useSearchBox()
  // AI colleagues and deleted accounts can't become the owner, and the present owner needn't.
  const heirs = activePeople(members).filter(({ role }) => !isOaOwner(role))
  // Built from the heirs before the search narrows them. Of two people called 林夏, the one that a
  // search leaves over is still shown with the account.
  const nameOf = namesApart(heirs)
  // The search goes through the whole list of heirs, and the cut to mostHeirs comes after it. Of
  // 30 heirs 24 are shown at first, and the other 6 can be reached by searching.
  const found = searchMembers(heirs, search.applied)
  return (
    <>
      <p className={styles.hint}>
        {tr(heirs.length > 0 ? '转让后对方成为创建人,你降为管理员。' : '没有可转让的成员')}
      </p>
      {heirs.length > mostHeirs && (
        <div className={styles.search}>
          <SearchField {...search.inputProps} placeholder={tr('搜索姓名、账号或职位')} />
        </div>
      )}
      <div className={styles.heirs}>
        {found.slice(0, mostHeirs).map((heir) => (
          <Chip key={heir.memberId ?? heir.username} onClick={() => onChoose(heir)}>
            {nameOf(heir)}
          </Chip>
        ))}
      </div>
      {found.length === 0 && search.searching && <p className={styles.hint}>{tr('没有匹配的成员')}</p>}
    </>
  )
}
