/*
 * Shows the knowledge bases of one computer, or the single one that is open, and remembers which
 * computer each account chose. Control runs through three nested components: the outer one starts
 * afresh for another sign-in, the middle one settles which host is shown and whether it can be
 * managed, and the inner one owns the store with that host's libraries. The middle one also holds
 * the questions that must be answered before the user leaves a library, and passes askAndLeave
 * down. Its key for the inner component joins the device with the last known cloud identity, so a
 * store is tied to one computer from mount to unmount.
 */
import { type ReactNode, useContext, useEffect, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { keyValue } from '#platform/keyValue.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { signInKey } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { cloudBindingKey } from '#shared/hosts/hostScope.ts'
import { Card } from '#ui/kit/Card.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import { askBefore, LeaveQuestions, LeavingContext, useLeavingPlace } from '#ui/layers/leaving.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import { hostDraftId } from '../hostDrafts.ts'
import { KnowledgeBaseComputerCard } from './KnowledgeBaseComputerCard.tsx'
import { KnowledgeBaseDetail } from './KnowledgeBaseDetail.tsx'
import styles from './KnowledgeBasePage.module.css'
import { KnowledgeLibraries } from './KnowledgeLibraries.ts'
import { knowledgeBaseScope } from './knowledgeBaseScope.ts'
import { firstKnowledgeHost, knowledgeBaseHosts, knowledgeHostKey } from './knowledgeHosts.ts'
import type { KnowledgeLibrary } from './knowledgeRecords.ts'
import { NewLibrary } from './NewLibrary.tsx'

interface Props {
  ctl: MultiNodeController
  onBack: () => void
}

const cloudPollMs = 30_000

/** Libraries of documents and answers from which AI colleagues learn, on one of the user's computers. */
export function KnowledgeBasePage(props: Props) {
  const signIn = useController(props.ctl, signInKey)
  // A new key discards all state below, so the stored choice is read again and no library opened
  // under the previous sign-in stays on screen.
  return <PageOfAccount key={signIn} {...props} />
}

function PageOfAccount({ ctl, onBack }: Props) {
  const account = useController(ctl, accountKeyOf)
  const hosts = useController(ctl, knowledgeBaseHosts)
  const selected = useController(ctl, (ctl) => ctl.host)
  const [chosen, setChosen] = useState(() => keyValue.get(knowledgeHostKey(account)))
  // Stays undefined while there is neither a stored choice nor a host to fall back on; the inner
  // component gets an empty string then.
  const device = chosen ?? firstKnowledgeHost(hosts, selected)
  // Pins the fallback, so that a later change of the selected host or of the list doesn't swap the
  // computer under the user. It goes into state only, while storage keeps just what was picked by
  // hand. React renders again at once after this, and the check for chosen ends it there.
  if (device && !chosen) setChosen(device)
  const isThere = useController(ctl, (ctl) => device !== undefined && ctl.reachOf(device) === 'there')
  // A failed request is dropped here, since the next round asks again.
  useVisiblePolling(() => ctl.cloudModuleHosts().catch(() => {}), cloudPollMs)
  useBackHandler(() => {
    onBack()
    return true
  })

  // Undefined for a computer outside the cloud as well as for a cloud host whose identity can't be
  // found at the moment.
  const identity = useController(ctl, (ctl) => {
    const found = isCloudHostId(device) ? ctl.moduleIdentity(device) : undefined
    return found && cloudBindingKey(found)
  })
  // An assistant in the cloud that is away for a moment is still the same one.
  const [known, setKnown] = useState({ device, identity })
  // A new device is taken over even without an identity, but on the same device a missing identity
  // is ignored. With identity x, then none, then x again, the key stays the same and the open
  // library survives; x followed by y mounts everything anew.
  if (device !== known.device || (identity && identity !== known.identity)) setKnown({ device, identity })

  // A file that is on its way stops with the library, and with another computer.
  const [questions] = useState(() => new LeaveQuestions())
  const leaving = useLeavingPlace(questions, useContext(LeavingContext).onBack)
  // Runs leave only when the questions come back free; otherwise nothing happens.
  const askAndLeave = (leave: () => void) => askBefore(questions.all, (isFree) => isFree && leave())
  const choose = (next: string) =>
    askAndLeave(() => {
      // Written inside the callback, so a refused switch changes neither the stored choice nor the
      // page.
      keyValue.set(knowledgeHostKey(account), next)
      setChosen(next)
    })

  return (
    <LeavingContext value={leaving}>
      <LibrariesOfHost
        key={JSON.stringify(known)}
        ctl={ctl}
        device={device ?? ''}
        isUsable={isThere && hosts.some((host) => host.device === device && !host.status)}
        computer={<KnowledgeBaseComputerCard hosts={hosts} device={device} onChoose={choose} />}
        onBack={onBack}
        askAndLeave={askAndLeave}
      />
    </LeavingContext>
  )
}

interface HostProps extends Props {
  /**
   * Empty when there is no host; the error then appears as an empty state instead of a notice.
   */
  device: string
  /** Its knowledge bases can be managed now. */
  isUsable: boolean
  /**
   * Built by the parent, which owns the choice, and shown both above the list and inside an open
   * library.
   */
  computer: ReactNode
  /** Leaves a library, unless something is under way there that the user doesn't let go of. */
  askAndLeave: (leave: () => void) => void
}

function LibrariesOfHost({ ctl, device, isUsable, computer, onBack, askAndLeave }: HostProps) {
  const tr = useTr()
  // Device and controller are read once, on mount. This relies on the parent's key: without a
  // remount the store would go on asking the former computer.
  const [store] = useState(() => {
    const draftId = (...place: string[]) => hostDraftId(accountKeyOf(ctl), device, 'knowledge', ...place)
    return new KnowledgeLibraries(knowledgeBaseScope(ctl, device), draftId)
  })
  const { libraries, inboxDir, openId, error } = useStore(store)
  const naming = useOver()
  const isNaming = useStore(naming, ({ now }) => now !== undefined)
  useVisiblePolling(store.load, undefined, isUsable)
  useEffect(() => {
    // Polling is off for a computer that can't be used, so this asks once. A failing load sets an
    // empty list with an error, which ends the loading state that would otherwise stay.
    if (!isUsable) void store.load()
  }, [store, isUsable])

  // Looked up on each render, so the detail gets the record as last loaded, with its new name and
  // counts, while its key by id keeps its state.
  const open = libraries?.find(({ id }) => id === openId)
  if (open)
    return (
      <KnowledgeBaseDetail
        key={open.id}
        call={store.call}
        library={open}
        inboxDir={inboxDir}
        computer={computer}
        isUsable={isUsable}
        draftId={store.draftId}
        onChanged={() => void store.load()}
        onBack={() => askAndLeave(() => store.close(open.id))}
        onDeleted={() => {
          // Closed first and without asking: a failing load keeps the old list, and the deleted
          // library would then stay open.
          store.close(open.id)
          void store.load()
        }}
      />
    )
  return (
    <div className={styles.page}>
      <PageHeader
        title={tr('知识库')}
        onBack={onBack}
        actions={
          <>
            <IconButton icon="refresh" label={tr('刷新')} onClick={() => void store.load()} />
            <IconButton
              icon="plus"
              label={tr('新建知识库')}
              aria-expanded={isNaming}
              disabled={!isUsable}
              onClick={() => (isNaming ? naming.clear() : naming.open(true))}
            />
          </>
        }
      />
      <div className={styles.content}>
        {computer}
        <p className={styles.hint}>{tr('给你的 AI 同事用:建库传知识,再到同事编辑里挂载给 TA')}</p>
        <Opened over={naming}>
          {(_, close) => (
            <NewLibrary
              onCreate={async (name) => {
                // False means that the reason is in the snapshot, and it is handed to the form as
                // its answer. The form closes only on success, so a failed attempt keeps the typed
                // name.
                const isThere = await store.create(name)
                if (isThere) close()
                return isThere ? undefined : store.snapshot().error
              }}
            />
          )}
        </Opened>
        {error &&
          (device ? (
            <Notice tone="danger">{tr(error)}</Notice>
          ) : (
            <EmptyState scene="code" text={tr(error)} />
          ))}
        {!libraries && (
          <p className={styles.empty} role="status">
            <Spinner /> {tr('加载中…')}
          </p>
        )}
        {libraries && libraries.length > 0 && (
          <Card>
            {libraries.map((library) => (
              <Row
                key={library.id}
                icon="book"
                title={library.name}
                note={<LibraryCounts {...library} />}
                onClick={() => store.open(library.id)}
              />
            ))}
          </Card>
        )}
        {libraries?.length === 0 && !error && (
          <p className={styles.empty}>
            {tr('这台电脑上还没有知识库。点右上角建一座,再到同事编辑里挂给她。')}
          </p>
        )}
      </div>
    </div>
  )
}

function LibraryCounts({ docCount, qaCount }: KnowledgeLibrary) {
  const tr = useTr()
  const counts = [
    docCount > 0 && fillPlaceholders(tr('{n} 篇文档'), { n: docCount }),
    qaCount > 0 && fillPlaceholders(tr('{n} 条问答'), { n: qaCount }),
  ].filter(Boolean)
  // Counts of zero were filtered out: 3 documents and 0 answers give one part without a separator.
  // With both at zero the joined text is empty, hence falsy, and the word for an empty library is
  // used.
  return counts.join(' · ') || tr('空库')
}
