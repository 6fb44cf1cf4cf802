/*
 * Shows the blocked accounts and lets the user unblock them one by one, and counts them for use
 * elsewhere. The page reads the list once when it opens and again on retry; after a successful
 * unblock it takes the row out itself instead of reading anew. The count makes its own request for
 * the same list and shares no state with the page. Both drop answers that arrive after they are no
 * longer wanted.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { sameAccount } from '#shared/account/names.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Listed } from '#ui/kit/Listed.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { ImAvatar } from '../faces/ImAvatar.tsx'
import { PersonRow } from '../rows/PersonRow.tsx'
import styles from './BlockedUsersPage.module.css'
import { contactsFor } from './Contacts.ts'
import { type BlockedUser, parseBlockList } from './contactRecords.ts'
import { useContactNameResolver } from './useContacts.ts'

interface Props {
  ctl: MultiNodeController
  onBack: () => void
}

/** Everybody whom the user has blocked, to be let in again. */
export function BlockedUsersPage({ ctl, onBack }: Props) {
  const tr = useTr()
  const contacts = useController(ctl, contactsFor)
  const { displayNameOf } = useContactNameResolver(ctl)
  // Lets an answer that comes after the page has closed be dropped before it sets state or shows a
  // toast.
  const isOpen = useRef(true)
  // Undefined until a list has been read, which sets "not loaded" apart from "nobody blocked".
  const [blocked, setBlocked] = useState<readonly BlockedUser[]>()
  const [error, setError] = useState('')
  const [isLoading, setIsLoading] = useState(false)
  const [pending, setPending] = useState<ReadonlySet<string>>(new Set())

  const load = async () => {
    setIsLoading(true)
    const reply = await signedInTo(ctl).ask('GET', '/app/im/blocks')
    if (!isOpen.current || !reply) return
    const list = parseBlockList(reply.ok)
    // A failed reload leaves the earlier rows in place and only adds the error.
    if (list) setBlocked(list)
    // An answer may succeed and still hold no readable list; it then has no error of its own, and
    // the general text is shown.
    setError(list ? '' : reply.error || tr('拉取失败'))
    setIsLoading(false)
  }
  // Keeps load out of the effect's dependencies, so the list is read on opening and not after each
  // render.
  const begin = useEffectEvent(load)
  useEffect(() => {
    // Set again here because React's Strict Mode runs the cleanup and then the effect once more on
    // the same ref, which would otherwise stay false.
    isOpen.current = true
    void begin()
    return () => {
      isOpen.current = false
    }
  }, [])

  const unblock = async (username: string) => {
    if (pending.has(username)) return
    // Builds on the latest set, so that two people can be unblocked at once without one change
    // undoing the other.
    setPending((names) => new Set(names).add(username))
    const reply = await contacts.unblock(username)
    if (!isOpen.current || !reply) return
    const { error: failure, ok } = reply
    setPending((names) => new Set([...names].filter((name) => name !== username)))
    // The row goes only on success; after a failure it stays, and its button works again.
    if (ok) setBlocked((list) => list?.filter((other) => !sameAccount(other.username, username)))
    showToast(ok ? tr('已解除拉黑') : failure || tr('操作失败'))
  }

  return (
    <div className={styles.page}>
      <PageHeader title={tr('黑名单')} onBack={onBack} />
      <Listed
        list={{ rows: blocked ?? [], isLoaded: blocked !== undefined, isLoading, error }}
        scene="message"
        waiting={
          <p className={styles.waiting} role="status">
            <Spinner /> {tr('加载中…')}
          </p>
        }
        empty={tr('没有拉黑任何人')}
        onRetry={load}
      >
        {blocked?.map(({ username }) => {
          const name = displayNameOf(username)
          const isPending = pending.has(username)
          return (
            <PersonRow
              key={username}
              face={<ImAvatar ctl={ctl} username={username} name={name} size={40} />}
              name={name}
              note={name !== username && `@${username}`}
              actions={
                <Button
                  // The next row moves up to where this one was.
                  ref={ignoreEarlyTaps}
                  size="small"
                  aria-label={`${tr('解除拉黑')} ${name}`}
                  disabled={isPending}
                  onClick={() => unblock(username)}
                >
                  {tr(isPending ? '处理中…' : '解除拉黑')}
                </Button>
              }
            />
          )
        })}
      </Listed>
      <p className={styles.foot}>{tr('拉黑后,对方不能私聊你,你们互相看不到朋友圈;群里 TA 的消息会折叠。')}</p>
    </div>
  )
}

/** How many are blocked; nothing yet while it loads, null when it can't be told. A new revision counts anew. */
export function useBlockedCount(ctl: MultiNodeController, revision: number): number | null | undefined {
  // The count is kept with the revision it was made for, so an old one can be told from a current
  // one.
  const [counted, setCounted] = useState<{ revision: number; count: number | null }>()
  useEffect(() => {
    let wanted = true
    void signedInTo(ctl)
      .ask('GET', '/app/im/blocks')
      .then((reply) => {
        // An empty list counts as 0; null is left for a missing, failed or unreadable answer.
        if (wanted) setCounted({ revision, count: parseBlockList(reply?.ok)?.length ?? null })
      })
    return () => {
      wanted = false
    }
  }, [ctl, revision])
  // When the revision goes from 4 to 5, the count stored for 4 no longer matches, and undefined is
  // returned until the new answer is in.
  return counted?.revision === revision ? counted.count : undefined
}
