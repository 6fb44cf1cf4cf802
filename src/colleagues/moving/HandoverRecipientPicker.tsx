/*
 * Shows a searchable sheet of friends and organisation members and hands one confirmed person to
 * its caller. Tapping a row only marks it; confirming first asks the relay for that person's
 * profile, and onPick runs if the profile passes. The contact lists are loaded anew on opening,
 * and a failed load can be repeated by the user or by the automatic retries. A ref remembers which
 * target is being checked, so an answer that comes after the user has changed their mind is
 * dropped.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { RecipientList } from '#forward/picker/RecipientList.tsx'
import { type RecipientTarget, searchRecipients } from '#forward/picker/recipients.ts'
import { useRecipients } from '#forward/picker/useRecipients.ts'
import { useTr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { useContacts, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { orgDirectoryFor } from '#people/organisations/OrgDirectoryStore.ts'
import { errorMessage } from '#relay/errors.ts'
import { guardedJsonRequest } from '#relay/http/guardedJsonRequest.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useRetries } from '#ui/useRetries.ts'
import type { Recipient } from './HandoverOffer.ts'
import styles from './moving.module.css'
import { Hint, ReadProblem } from './Parts.tsx'

interface Props {
  ctl: MultiNodeController
  onPick: (recipient: Recipient) => void
  onClose: Close
}

/** Chooses one of the people whom the user knows. */
export function HandoverRecipientPicker({ ctl, onClose, onPick }: Props) {
  const tr = useTr()
  const search = useSearchBox()
  const recipients = useRecipients(ctl)
  const people = usePeopleLoad(ctl)
  useRetries(people.error !== '', people.reloadUnasked)
  const [picked, setPicked] = useState<RecipientTarget>()
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState('')
  /** Whose profile is being looked into. */
  const checked = useRef<RecipientTarget>(undefined)
  // Other kinds of section that useRecipients may yield are left out before the search, so a query
  // can't bring them back.
  const sections = recipients.sections.filter(({ key }) => key === 'friends' || key.startsWith('org:'))
  const found = searchRecipients(sections, search.applied, recipients)

  const leaveCheck = () => {
    checked.current = undefined
    setIsBusy(false)
    setError('')
  }
  // Closing the sheet abandons a running check too: its answer then finds no matching target and
  // onPick isn't called after unmounting.
  useEffect(
    () => () => {
      checked.current = undefined
    },
    [],
  )
  // A second tap on the marked row unmarks it. The check is left first: if A is being checked and
  // B is tapped, the ref is empty when A's answer comes, so A is not picked, and the button is no
  // longer busy for it.
  const pick = (target: RecipientTarget) => {
    leaveCheck()
    setPicked(target.key === picked?.key ? undefined : target)
  }
  const confirm = async (target: RecipientTarget) => {
    const { name, to = '' } = target
    checked.current = target
    setIsBusy(true)
    setError('')
    // checkPerson returns nothing when the person is acceptable, so undefined means success, and a
    // rejection becomes the text to show.
    const problem = await checkPerson(ctl, to).catch(errorMessage)
    // Must come before any state is set: a newer choice owns the busy flag and the error by now.
    if (checked.current !== target) return
    setIsBusy(false)
    if (problem !== undefined) setError(problem)
    else onPick({ name, username: to })
  }
  return (
    <Sheet
      title={tr('选择接收人')}
      close={onClose}
      tall
      actions={
        <>
          <Button size="tall" onClick={onClose}>
            {tr('取消')}
          </Button>
          <Button
            size="tall"
            kind="primary"
            busy={isBusy}
            disabled={!picked}
            onClick={() => void (picked && confirm(picked))}
          >
            {tr(picked ? '确定接收人' : '确定')}
          </Button>
        </>
      }
    >
      <div className={styles.content}>
        <SearchField {...search.inputProps} placeholder={tr('搜索姓名或用户名')} />
        {error && <Notice tone="danger">{tr(error)}</Notice>}
        {people.error && (
          <ReadProblem text={people.error} label={tr('重新加载联系人')} onRetry={people.reload} />
        )}
        <div>
          <RecipientList
            ctl={ctl}
            sections={found}
            query={search.applied}
            pickedKeys={new Set(picked && [picked.key])}
            onToggle={pick}
          />
        </div>
        {found.length === 0 && !people.error && (
          <Hint>
            {tr(people.isLoading ? '加载中…' : search.searching ? '没有匹配项' : '暂无可选择的联系人')}
          </Hint>
        )}
      </div>
    </Sheet>
  )
}

/** Loads friends and organisations anew; those that the phone knows are there meanwhile. */
function usePeopleLoad(ctl: MultiNodeController) {
  const { isReady } = useContacts(ctl)
  const { error, isLoading } = useOrgDirectory(ctl)
  // Starts as true so that the first render says "loading" and not that there are no contacts or
  // that reading has failed.
  const [isReloading, setIsReloading] = useState(true)
  const load = async (quiet = false) => {
    await Promise.all([contactsFor(ctl).loadContacts(), orgDirectoryFor(ctl).refreshOrgDirectory({ quiet })])
    setIsReloading(false)
  }
  // Lets the effect below run once per mount without listing load as a dependency.
  const begin = useEffectEvent(load)
  useEffect(() => void begin(), [])
  // Covers both sources: the organisations report their own loading, while isReloading spans the
  // joint load of contacts and organisations. No error is given while either holds.
  const isWaiting = isReloading || isLoading
  return {
    isLoading: isWaiting,
    error: isWaiting ? '' : error || (isReady ? '' : '读取失败'),
    reload() {
      // A retry that the user asks for hides the old error at once. The unasked one leaves this
      // flag alone and passes quiet instead.
      setIsReloading(true)
      void load()
    },
    /** The error stays in sight meanwhile: the people below it don't move. */
    reloadUnasked: () => load(true),
  }
}

/** Colleagues can't be handed over to bots, nor to oneself. */
async function checkPerson(ctl: MultiNodeController, username: string) {
  const path = `/app/im/profile?username=${encodeURIComponent(username)}`
  const { id, kind, self } = await guardedJsonRequest(ctl, 'GET', path)
  // A profile without an id is refused like a bot. The user is recognised in two ways, by the
  // relay's self mark or by an id equal to the account's.
  if (!id || self || kind === 'bot' || id === ctl.account)
    throw new Error('请选择另一位真实用户，不能转交给自己或机器人。')
}
