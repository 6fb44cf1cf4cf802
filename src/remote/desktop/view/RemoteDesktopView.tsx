/*
 * Keeps one OpenDesktop for as long as the view is mounted and connects it through an effect. Its
 * state and the measured screen go into the layout, which places the header, tools, keyboard and
 * picture; after drawing, the resulting arrangement goes back to the desktop, whose input handling
 * needs it. Ways out that ask first go through leave, which closes only after a yes when somebody
 * is being assisted.
 */
import { type CSSProperties, useEffect, useLayoutEffect, useState } from 'react'
import { bottomBar } from '#ui/KnownElements.ts'
import { useLedAwayQuestion } from '#ui/layers/leaving.ts'
import { OverDialog } from '#ui/layers/OverDialog.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { useRemoteTr } from '../../remoteTr.ts'
import { SoftKeyboard } from '../input/keyboard/SoftKeyboard.tsx'
import { followOffset } from '../layout/TypingPicture.ts'
import { useViewLayout } from '../layout/useViewLayout.ts'
import type { ScreenFacts, ViewLayout } from '../layout/viewLayout.ts'
import type { RemoteDesktopCommand } from '../session/Viewing.ts'
import { ConnectionCard } from './ConnectionCard.tsx'
import { DesktopHeader } from './DesktopHeader.tsx'
import { DesktopStage } from './DesktopStage.tsx'
import { DesktopToolbar } from './DesktopToolbar.tsx'
import type { NamedComputer } from './desktopText.ts'
import { MousePad } from './MousePad.tsx'
import { canInput, OpenDesktop } from './OpenDesktop.ts'
import styles from './RemoteDesktopView.module.css'
import { SessionNotices } from './SessionNotices.tsx'
import { ControlsSheet } from './sheets/ControlsSheet.tsx'
import { DisplaySheet } from './sheets/DisplaySheet.tsx'
import { QualitySheet } from './sheets/QualitySheet.tsx'

interface Props {
  hostLabel: string
  /** How the app calls the computer when it tells what that says; not always by the name that it has given itself. */
  computer: NamedComputer
  /** Stays the same for one computer. */
  command: RemoteDesktopCommand
  /** Tells when the computer can be reached again; the answer ends it. */
  onBack: (listener: () => void) => () => void
  /** Leaving ends what only a friend can begin again. */
  isAssisting: () => boolean
  screen: ScreenFacts
  fullscreen: boolean
  fullscreenNotice: string | undefined
  /**
   * Only asks for the change; what is drawn follows the fullscreen prop.
   */
  onFullscreenChange: (enabled: boolean) => void
  onClose: () => void
}

/** A computer's desktop over the whole app, with all that it takes to work on it. */
export function RemoteDesktopView(props: Props) {
  const { hostLabel, computer, command, onBack, isAssisting, screen } = props
  const { fullscreen, fullscreenNotice, onFullscreenChange, onClose } = props
  const tr = useRemoteTr()
  // Built on the first draw only, so a command or onBack that changes later is not taken up by
  // this desktop.
  const [desktop] = useState(() => new OpenDesktop(command, onBack, new Audio()))
  // What open returns is the effect's cleanup: on unmounting it stops the listeners, lets go of
  // held input and closes the controller, in that order.
  useEffect(desktop.open, [desktop])
  const { snapshot, videoSize, mode, transform, cursor, ...view } = useStore(desktop)
  const { keyboardOpen, sheet, controlsHidden, releaseVersion } = view
  // A store of its own, so it needs its own subscription for the picture to move along as typing
  // changes.
  const typing = useStore(desktop.typing)

  const display = snapshot.displays.find(({ id }) => id === snapshot.displayId)
  // The real size of the video wins, then the listed size of the display, then 16 by 9, so the
  // layout has an aspect ratio before any picture arrives. When the stream goes, videoSize is
  // cleared and the fallbacks apply again.
  const { width, height } = videoSize ?? display ?? { width: 16, height: 9 }
  const { layout, stage, stageRef, headerRef, changeRoom } = useViewLayout({
    screen,
    keyboardOpen,
    aspect: width / height,
  })
  const { rotation, landscape, geometryChanged, toolbar } = layout
  // The desktop tells its cursor when the keyboard opens and then only while the picture follows
  // it, so in between this value can be older than the pointer on the screen.
  const pointedAt = mode === 'mouse' ? cursor : typing.cursor
  // The same offset is drawn by the stage and handed to arranged, so that a second finger takes
  // the picture over from where it is seen.
  const follow = followOffset(typing, transform, pointedAt, layout.video, stage)
  // Runs after every draw, since follow can change with any of them, and before the browser
  // paints. Repeating it is cheap: arranged stores the values and goes on to release input and
  // reset the zoom only if rotation or landscape differs.
  useLayoutEffect(() => desktop.arranged({ rotation, landscape, geometryChanged, follow, changeRoom }))

  const isConnected = snapshot.phase === 'connected'
  // Input is let go before onClose, while the controller is still there to send it.
  const disconnect = () => {
    desktop.releaseKeys()
    onClose()
  }
  const confirm = useConfirm()
  // Gives true at once when nobody is being assisted, otherwise the answer of the dialog. Held
  // keys are released first, because the dialog comes between the hands and the computer.
  const askToLeave = () => {
    if (!isAssisting()) return true
    desktop.releaseKeys()
    return confirm({
      message: tr('离开会结束这次协助，再次连接需要新的邀请。'),
      confirmText: tr('结束协助'),
    })
  }
  // Hands over the question alone; a yes given there does not run disconnect from here.
  useLedAwayQuestion(computer.isFriends, askToLeave)
  const leave = async () => {
    if (await askToLeave()) disconnect()
  }
  // Going back takes two steps while the keyboard is open: the first closes it, the next one
  // leaves. The close button in the header leaves directly.
  const goBack = () => (keyboardOpen ? desktop.closeKeyboard() : void leave())
  const toggleFullscreen = () => {
    desktop.releaseKeys()
    onFullscreenChange(!fullscreen)
  }
  return (
    <OverDialog label={`${tr('远程桌面')} · ${hostLabel}`} back={goBack}>
      <div className={styles.ground}>
        <div
          ref={desktop.scene.ref}
          className={styles.scene}
          data-landscape={landscape || undefined}
          data-edge={layout.edgeToEdge || undefined}
          data-keyboard={keyboardOpen || undefined}
          data-turned={rotation === 90 || undefined}
          style={placesOf(layout)}
        >
          <DesktopHeader
            ref={headerRef}
            closeButton={desktop.closeButton.ref}
            latency={isConnected ? snapshot.latency : undefined}
            controlsHidden={controlsHidden}
            onToggleControls={desktop.toggleControls}
            onClose={() => void leave()}
          />
          {!controlsHidden && (
            <>
              {!keyboardOpen && <MousePad desktop={desktop} {...placeMousePad(layout)} />}
              <DesktopToolbar desktop={desktop} place={toolbar} />
              {keyboardOpen && (
                <div
                  ref={bottomBar}
                  className={styles.keyboard}
                  data-beside={!toolbar.aboveKeys || undefined}
                >
                  <SoftKeyboard
                    platform={snapshot.platform}
                    send={desktop.send}
                    connected={canInput(snapshot)}
                    releaseVersion={releaseVersion}
                    sideKeyboard={rotation === 90}
                    preference={desktop.keyboard}
                    layoutKey={layout.layoutKey}
                    imeHeight={layout.imeHeight}
                    bottomSafeArea={screen.safeAreaInsets?.bottom}
                    // It may say so while it is being drawn.
                    onClose={() => queueMicrotask(desktop.closeKeyboard)}
                  />
                </div>
              )}
            </>
          )}
          {/* Last, since Tab goes no further from the picture: the computer gets it. */}
          <div className={styles.workspace}>
            {!controlsHidden && (
              <SessionNotices
                snapshot={snapshot}
                computer={computer}
                fullscreenNotice={fullscreenNotice}
                onOpenSheet={desktop.openSheet}
              />
            )}
            {!isConnected && (
              <ConnectionCard
                snapshot={snapshot}
                computer={computer}
                onReconnect={desktop.reconnect}
                onBack={() => void leave()}
              />
            )}
            <DesktopStage desktop={desktop} measure={stageRef} size={layout.video} follow={follow} />
          </div>
          {sheet === 'displays' && <DisplaySheet desktop={desktop} />}
          {sheet === 'quality' && <QualitySheet desktop={desktop} />}
          {sheet === 'controls' && (
            <ControlsSheet
              desktop={desktop}
              hostLabel={hostLabel}
              fullscreen={fullscreen}
              onToggleFullscreen={toggleFullscreen}
              onDisconnect={disconnect}
            />
          )}
        </div>
      </div>
    </OverDialog>
  )
}

/**
 * Transforms apply from right to left, so the scene is turned first and then shifted along the
 * window's own x axis. Measured from the transform origin, a point at (10, 20) turns to (-20, 10),
 * and a visible width of 390 brings it to (370, 10). Without a rotation no transform is set.
 */
function placesOf({ visible, scene, rotation, insets, header, toolbar }: ViewLayout) {
  const px = (length: number) => `${length}px`
  return {
    ...scene,
    top: visible.top,
    transform: rotation ? `translateX(${visible.width}px) rotate(90deg)` : undefined,
    '--inset-top': px(insets.top),
    '--inset-right': px(insets.right),
    '--inset-bottom': px(insets.bottom),
    '--inset-left': px(insets.left),
    '--header-top': px(header.top),
    '--header-left': px(header.left),
    '--header-right': px(header.right),
    '--toolbar-room': px(toolbar.right + toolbar.width + 4),
  } as CSSProperties
}

/**
 * The pad is not measured; this fixed height, in pixels, decides whether it would meet the
 * toolbar.
 */
const mousePadHeight = 140
const besideToolbarPx = 64
const besideTwoColumnsPx = 120

/** In the corner, unless the toolbar reaches down to there. */
function placeMousePad({ scene, toolbar }: ViewLayout) {
  // Compares the toolbar's lower end with the pad's upper edge. In a scene 800 high with a bottom
  // of 12 that edge is at 648: a toolbar from 100 with a height of 520 ends at 620 and leaves the
  // corner free, one with a height of 560 ends at 660 and moves the pad aside. Ending exactly at
  // the edge still counts as free.
  const reachesDown = toolbar.top + toolbar.height > scene.height - toolbar.bottom - mousePadHeight
  // A compact toolbar moves the pad aside however far down it reaches: with a right of 8 the pad
  // stands 128 from the edge, against 72 beside a long toolbar and 8 in the free corner.
  const beside = toolbar.compact ? besideTwoColumnsPx : reachesDown ? besideToolbarPx : 0
  return { right: toolbar.right + beside, bottom: toolbar.bottom }
}
