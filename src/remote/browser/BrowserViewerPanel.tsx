/*
 * Draws a viewer's snapshot as header, tabs, address bar, notice and live picture, and turns
 * presses into inputs for that viewer. The surface reports through onBusyChange whether something
 * is still on its way. Handing back and closing are first noted as state, and effects carry them
 * out once the surface is quiet. Trouble on the surface drops both wishes.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { useStore } from '#ui/useStore.ts'
import { BrowserDirectSurface } from '../surface/BrowserDirectSurface.tsx'
import { pageOf } from '../surface/browserFrame.ts'
import { AddressForm } from './AddressForm.tsx'
import { BrowserTabs } from './BrowserTabs.tsx'
import type { BrowserViewer } from './BrowserViewer.ts'
import styles from './BrowserViewerPanel.module.css'
import { normalizeBrowserAddress } from './normalizeBrowserAddress.ts'
import { ViewerNotice } from './ViewerNotice.tsx'
import { type BrowserViewerInput, emptyPage } from './viewerRecords.ts'
import { statusOf } from './viewerTexts.ts'

interface Props {
  viewer: BrowserViewer
  hostLabel: string
  /** Opens the page on the phone instead, where the computer can't show its browser. */
  onLegacyPreview?: (() => void) | undefined
  onClose: () => void
}

/**
 * Joined to the message after translation, so it reads the same in every language.
 */
const exampleAddress = 'example.com'

/** The browser that the assistant uses, to be watched, taken over and given back. */
export function BrowserViewerPanel({ viewer, hostLabel, onLegacyPreview, onClose }: Props) {
  const tr = useTr()
  const view = useStore(viewer)
  const { state, frame, video, error, suspended, uncertain, completing } = view
  const [typed, setTyped] = useState('')
  const [notice, setNotice] = useState<string>()
  /** Something that was done to the page is still on its way. */
  const [isTouched, setTouched] = useState(false)
  /** The browser is to go back, as soon as nothing is on its way any more. */
  const [handBack, setHandBack] = useState<{ knewDoubt: boolean }>()
  // Decides whether the hand-back button is there, and whether the surface holds the start of a
  // touch.
  const isHuman = state?.phase === 'human'

  // As an effect event it reads the uncertain of the latest render, while knewDoubt dates from the
  // press. Pressed at false, with the last touch then lost, it compares true with false and hands
  // nothing back. A second press notes true, which matches, and goes through.
  const finish = useEffectEvent(async (knewDoubt: boolean) => {
    // When something went wrong only now, the page has to be looked at first.
    if (uncertain === knewDoubt) await viewer.handBack()
    // Cleared also when nothing was handed back, or the button would stay busy.
    setHandBack(undefined)
  })
  // Fires at once if the surface is quiet, otherwise when isTouched turns false. Each press stores
  // a new object, so pressing again counts as a new wish even with the same knewDoubt.
  useEffect(() => {
    if (handBack && !isTouched) void finish(handBack.knewDoubt)
  }, [handBack, isTouched])

  /** The same for closing it, which gives it back as well. Whoever asks twice doesn't wait. */
  const [isLeaving, setLeaving] = useState(false)
  // The caller may pass a new onClose with each render. This calls the latest one without making
  // the effect below run again.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (isLeaving && !isTouched) close()
  }, [isLeaving, isTouched])
  // Turns false as soon as leaving has been asked for, which is why a second request closes at
  // once although isTouched still holds.
  const hasToWait = isTouched && !isLeaving
  const leave = () => {
    if (hasToWait) setLeaving(true)
    else onClose()
    return true
  }
  // Back is taken over only while there is something to wait for. After the first Back the panel
  // lets go of it, and the next one takes its usual way.
  useBackHandlerWhen(hasToWait, leave)

  // Before the first state has come, no capability counts as known.
  const knows = (type: BrowserViewerInput['type']) => state?.capabilities.includes(type) ?? false
  // Doubt closes the page to input just as an error does, since nobody knows what the last input
  // did to it.
  const isOpen = !suspended && !error && !uncertain && !completing
  // Controls are hidden by knows, but disabled by canDo, which also needs a frame and an open
  // page.
  const canDo = (type: BrowserViewerInput['type']) => knows(type) && frame !== undefined && isOpen
  const act = (input: BrowserViewerInput) => void viewer.inTurn(input)
  // The typed used here is the text at the time of the press, even if somebody writes on during
  // the wait.
  const openAddress = async () => {
    const url = normalizeBrowserAddress(typed)
    if (!url) return setNotice(tr('请输入网址，例如 ') + exampleAddress)
    setNotice(undefined)
    const result = await viewer.inTurn({ type: 'navigate', url })
    // Asked afresh, because the view of this render is older than the answer.
    const { error, refusal, uncertain } = viewer.snapshot()
    // Clears the field only if it still holds what was sent. With "a.com" sent and "a.com/x" there
    // by now, the longer text stays. The notice below is for an input that wasn't sent without the
    // snapshot giving a reason.
    if (result === 'sent') setTyped((now) => (now === typed ? '' : now))
    else if (!error && !refusal && !uncertain) setNotice(tr('没有打开，请再点一次'))
  }
  const button = (icon: IconName, label: string, type: 'back' | 'forward' | 'reload' | 'stop') => (
    <IconButton icon={icon} label={tr(label)} disabled={!canDo(type)} onClick={() => act({ type })} />
  )
  return (
    <div className={styles.panel}>
      <header className={styles.head}>
        <IconButton
          icon="close"
          label={tr('收起浏览器')}
          title={tr(isHuman ? '关闭并交回AI' : '收起浏览器')}
          data-once
          onClick={leave}
        />
        <div className={styles.who}>
          <h1 className={styles.host}>{hostLabel}</h1>
          <p className={styles.status} data-mine={isHuman || undefined} role="status">
            {tr(statusOf(view))}
          </p>
        </div>
        {isHuman && (
          <span ref={ignoreEarlyTaps}>
            <Button
              kind="primary"
              size="pill"
              icon="check"
              aria-label={tr('操作完成交回AI')}
              busy={handBack !== undefined || isLeaving}
              disabled={suspended}
              onClick={() => setHandBack({ knewDoubt: uncertain })}
            >
              {tr('交回AI')}
            </Button>
          </span>
        )}
      </header>
      {frame?.tabs && knows('tab_select') && (
        <div className={styles.tabs}>
          <BrowserTabs
            tabs={frame.tabs}
            canDo={canDo}
            knows={knows}
            onDo={(input) => {
              // A half-written address is dropped when the tabs are used, so it isn't opened in
              // another tab by mistake.
              setTyped('')
              act(input)
            }}
          />
        </div>
      )}
      <div className={styles.ways}>
        {button('arrowLeft', '后退', 'back')}
        {button('arrowRight', '前进', 'forward')}
        {frame?.loading && knows('stop')
          ? button('close', '停止加载', 'stop')
          : button('refresh', '刷新网页', 'reload')}
        <AddressForm
          typed={typed}
          address={frame?.url === emptyPage ? undefined : frame?.url}
          disabled={!canDo('navigate')}
          onType={(typed) => {
            setTyped(typed)
            // The complaint was about the old text, so the first change takes it away.
            setNotice(undefined)
          }}
          onOpen={() => void openAddress()}
        />
      </div>
      {notice && (
        <p className={styles.notice} role="alert">
          {notice}
        </p>
      )}
      <ViewerNotice
        view={view}
        onResume={viewer.resume}
        onReconnect={() => void viewer.reconnect()}
        onLegacyPreview={
          onLegacyPreview &&
          (() => {
            // Closes directly instead of through leave, so the preview doesn't wait for an
            // outstanding input.
            onClose()
            onLegacyPreview()
          })
        }
      />
      <div className={styles.stage}>
        {!frame ? (
          <p className={styles.empty}>
            {!error && <Spinner />}
            {tr(error ? '未连接浏览器' : '正在连接浏览器')}
          </p>
        ) : frame.url === emptyPage ? (
          <div className={styles.empty}>
            <h2>{tr('从这里打开一个网页')}</h2>
            <p>{hostLabel}</p>
          </div>
        ) : (
          <BrowserDirectSurface
            key={`${state?.leaseId}\0${pageOf(frame)}`}
            frame={frame}
            video={video}
            page={viewer}
            refresh={viewer.refresh}
            release={() => void viewer.reanchor()}
            onBusyChange={setTouched}
            onTrouble={() => {
              // Both wishes assumed that the last input would arrive. After trouble the person has
              // to ask again, having seen the page.
              setHandBack(undefined)
              setLeaving(false)
            }}
            enabled={knows('direct') && isOpen}
            supported={knows('direct')}
            editable={knows('edit')}
            holdTouchStart={!isHuman}
            paused={!isOpen}
          />
        )}
      </div>
    </div>
  )
}
