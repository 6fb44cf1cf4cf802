/*
 * Shows one browser takeover as a full page, from the first offer through touching the page to
 * handing it back. A single BrowserTakeover made on mount holds the lease, frame and failure, and
 * the card redraws from its store. Its connect brings a lease and a picture; taps then go from the
 * surface straight to it. Handing back has two steps: the press notes the current lease, and an
 * effect completes it once nothing done to the page is still under way. Losing focus, going to the
 * background or unmounting releases the browser without completing the request.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { BrowserDirectSurface } from '#remote/surface/BrowserDirectSurface.tsx'
import { pageOf } from '#remote/surface/browserFrame.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { OverPage } from '#ui/layers/OverPage.tsx'
import { useDialog } from '#ui/layers/useDialog.ts'
import { useStore } from '#ui/useStore.ts'
import type { BrowserTakeoverRequest } from '../answer/asks.ts'
import { BrowserTakeover } from './BrowserTakeover.ts'
import styles from './BrowserTakeoverCard.module.css'
import { browserName } from './browserName.ts'
import { FailurePanel } from './FailurePanel.tsx'
import { type TakeoverFailure, unknownRestriction } from './takeoverFailure.ts'

interface Props {
  host: string
  hostLabel: string
  /**
   * Turning true makes the takeover repeat what may have got lost; while false, the page can't be
   * touched.
   */
  isOnline: boolean
  request: BrowserTakeoverRequest
  /** Sends one command to that computer. */
  command: (method: string, params: object) => Promise<unknown>
  /** What the assistant needs done. */
  instructions: ReactNode
  /** The answer to the request is on its way. */
  submitting?: boolean
  /** The computer has the browser back. */
  onCompleted: () => void
  /** The user did it on the computer, without taking anything over. */
  onHandled: () => void
  onBack: () => void
}

/** Known before any command has failed. */
const computerIsAway: TakeoverFailure = { code: 'transport_error', message: '' }

/** The page on which the assistant is stuck, in the user's hands. */
export function BrowserTakeoverCard(props: Props) {
  const { host, hostLabel, isOnline, request, command, instructions, submitting } = props
  const { onCompleted, onHandled, onBack } = props
  const tr = useTr()
  // Made once per mount, with the host, request and command of the first render. Later values of
  // these props don't reach it, so another request needs a new mount of the card.
  const [takeover] = useState(() => new BrowserTakeover({ host, request, command, clock: systemClock }))
  /** Something that was done to the page is still on its way. */
  const [isTouched, setIsTouched] = useState(false)
  /** The lease that is to end, as soon as nothing is on its way any more. */
  const [leaseToEnd, setLeaseToEnd] = useState<string>()
  const view = useStore(takeover)
  const { frame, video, leaseId, isFresh, isBusy, isConnecting, isReleasing, isOwed, isClosed } = view
  // The takeover's own failure comes first. Without one, being offline is shown at once as a
  // transport error, except on a closed request, where a connection would no longer help.
  const failure = view.failure ?? (isOnline || isClosed ? undefined : computerIsAway)

  // Blur and background call `release`, which keeps the local claim until the computer confirms.
  // Unmounting calls `leave`, which also drops the claim at once, so that another card for the
  // same request isn't refused. Coming back to the foreground takes nothing over again: the user
  // has to press the button.
  useEffect(() => {
    const release = () => void takeover.release()
    const stop = onAppActiveChange((isActive) => !isActive && release())
    window.addEventListener('blur', release)
    return () => {
      stop()
      window.removeEventListener('blur', release)
      takeover.leave()
    }
  }, [takeover])
  // Runs on mount too, where a new takeover has nothing to repeat. When the line returns, `resume`
  // asks again for pending frames and releases, and clears a transport error.
  useEffect(() => {
    if (isOnline) void takeover.resume()
  }, [isOnline, takeover])

  // An effect event, so it sees the newest `leaseId` without the effect running again for each
  // change of it. Clearing the state first doesn't alter `leaseToEnd` in this call. If the press
  // noted lease A, but a blur released it and the user now holds B, A and B differ and nothing is
  // completed. `onCompleted` needs a confirmed `complete`; on false the card stays open.
  const handBack = useEffectEvent(async () => {
    setLeaseToEnd(undefined)
    if (leaseId === leaseToEnd && (await takeover.complete())) onCompleted()
  })
  // With nothing under way this fires right after the press. Otherwise it waits for the surface to
  // report false through `onBusyChange`; trouble reported there clears the lease instead, and the
  // hand-back is dropped.
  useEffect(() => {
    if (leaseToEnd && !isTouched) void handBack()
  }, [leaseToEnd, isTouched])

  const title = `${hostLabel} · ${browserName(request, tr)}`
  // `||` rather than `??`, so an empty frame address also falls back to the one in the request. If
  // that gives no host either, a general name is shown.
  const site = hostOf(frame?.url || request.url) ?? tr('原浏览器')
  // The takeover itself refuses input on a stale or blocked picture, but doesn't check the
  // connection, a running refresh or an answer being submitted. Those are held off here.
  const canTouch = isOnline && isFresh && !isBusy && !submitting && !frame?.inputBlocked
  // Placed either in the notes or over the picture, depending on whether there is a frame, so it
  // never shows twice. The buttons need a live lease: refreshing keeps it, reconnecting gives it
  // back and claims anew. A failure that ended the lease leaves retrying to the large button
  // below.
  const failures = (
    <>
      {frame?.inputBlocked && <FailurePanel failure={frame.inputBlocked} fallback={unknownRestriction} />}
      {failure && (
        <FailurePanel failure={failure}>
          {leaseId && !isClosed && (
            <>
              {frame && (
                <Button disabled={isBusy} onClick={() => void takeover.connect()}>
                  {tr('刷新画面')}
                </Button>
              )}
              <Button disabled={isBusy} onClick={() => void takeover.reconnect()}>
                {tr('重新连接')}
              </Button>
            </>
          )}
        </FailurePanel>
      )}
    </>
  )
  // The header button completes the lease if there is one; without one it reports that the user
  // dealt with it elsewhere. It stays disabled while a lease is owed, since the computer may still
  // count this phone as the holder. The surface's key joins lease and page, so a change of either
  // mounts a new surface and no gesture state carries over. The large button's label reads
  // `view.failure`, not `failure`: merely being offline doesn't turn a first takeover into a
  // reconnect.
  return (
    <OverPage>
      <Page label={title} onBack={onBack}>
        <PageHeader
          title={title}
          note={
            <span className={styles.where}>
              <span className={styles.host}>
                <bdi dir="ltr">{site}</bdi>
              </span>
              {request.tabId && <span className={styles.tab}>· {request.tabId}</span>}
            </span>
          }
          onBack={onBack}
          actions={
            <span ref={ignoreEarlyTaps}>
              <Button
                kind="primary"
                size="pill"
                icon="check"
                busy={submitting || leaseToEnd !== undefined}
                disabled={isBusy || isOwed || isClosed}
                onClick={() => (leaseId ? setLeaseToEnd(leaseId) : onHandled())}
              >
                {tr('交回 AI')}
              </Button>
            </span>
          }
        />
        <div className={styles.notes}>
          {instructions}
          {!frame && failures}
        </div>
        {frame ? (
          <div className={styles.seen}>
            <BrowserDirectSurface
              key={`${leaseId}\0${pageOf(frame)}`}
              frame={frame}
              video={video}
              page={takeover}
              refresh={takeover.refresh}
              release={takeover.breakOff}
              onBusyChange={setIsTouched}
              onTrouble={() => setLeaseToEnd(undefined)}
              enabled={canTouch && frame.canTouch}
              supported={frame.canTouch}
              editable={frame.canEdit}
              paused={!isFresh || isBusy}
            />
            <div className={styles.over}>{failures}</div>
          </div>
        ) : (
          <div className={styles.stage}>
            <p>{tr(isClosed ? '当前请求不再接受操作' : '在这里点按、拖动电脑端网页')}</p>
            {isClosed ? (
              <Button size="tall" onClick={onBack}>
                {tr('返回待处理列表')}
              </Button>
            ) : (
              <Button
                size="tall"
                kind="primary"
                busy={isBusy || isReleasing}
                disabled={submitting}
                onClick={() => void takeover.connect()}
              >
                {tr(
                  isConnecting
                    ? '正在连接…'
                    : leaseId
                      ? '刷新画面'
                      : view.failure
                        ? '重新连接'
                        : '接管电脑端浏览器',
                )}
              </Button>
            )}
          </div>
        )}
      </Page>
    </OverPage>
  )
}

/** It stands in place of the list that Back leads to. */
function Page({ label, onBack, children }: { label: string; onBack: () => void; children: ReactNode }) {
  // The dialog hook gets this element and the same way back as the header's button.
  const page = useRef<HTMLDivElement>(null)
  useDialog(page, onBack)
  // The tabIndex of -1 lets code focus the container while keeping it out of the Tab order.
  return (
    <div ref={page} role="dialog" aria-modal="true" aria-label={label} tabIndex={-1} className={styles.page}>
      {children}
    </div>
  )
}

/**
 * Keeps a port that isn't the scheme's default. An address without a host, such as about:blank,
 * has an empty `host`, which becomes undefined so that the caller's `??` takes its fallback.
 */
function hostOf(url: string) {
  try {
    return new URL(url).host || undefined
  } catch {
    // `new URL` throws on empty or relative text; during rendering that would take the whole card
    // down.
    return undefined
  }
}
