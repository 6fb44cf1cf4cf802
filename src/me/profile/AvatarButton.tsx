/*
 * Shows the user's face as a button and, once tapped, a large view from which another picture can
 * be picked. `useOver` holds the open state, and `Opened` hands the large view a `close` that goes
 * on to the face change, the button, the dialog hook and the taps beside the picture. Name and
 * username come from the shared profile, so both sizes show the same person.
 */
import { type ReactNode, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { uploadMyAvatar } from '#people/faces/avatars.ts'
import { useFaceChange } from '#people/faces/cropper/useFaceChange.tsx'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { OverPage } from '#ui/layers/OverPage.tsx'
import { useTapBeside } from '#ui/layers/tapBeside.ts'
import { useDialog } from '#ui/layers/useDialog.ts'
import styles from './AvatarButton.module.css'
import { useMyProfile } from './useMyProfile.ts'

/** The user's own face; a tap shows it large, to be changed. */
export function AvatarButton({ ctl }: { ctl: MultiNodeController }) {
  const tr = useTr()
  const { username, name } = useMyProfile(ctl)
  const large = useOver()
  const face = (size: number) => <ImAvatar ctl={ctl} username={username} name={name} size={size} />
  return (
    <>
      <button
        type="button"
        className={styles.face}
        aria-label={tr('查看头像')}
        onClick={() => large.open(true)}
      >
        {face(56)}
        <span className={styles.pencil}>
          <Icon name="pencil" size={12} full />
        </span>
      </button>
      <Opened over={large}>
        {(_, close) => (
          <LargeFace ctl={ctl} close={close}>
            {face(240)}
          </LargeFace>
        )}
      </Opened>
    </>
  )
}

interface LargeProps {
  close: Close
  children: ReactNode
}

function LargeFace({ ctl, close, children }: LargeProps & { ctl: MultiNodeController }) {
  const tr = useTr()
  // The profile page calls the same hook without `close`, as it has no layer of its own to leave.
  const change = useFaceChange((picture) => uploadMyAvatar(ctl, picture), close)
  // The cropper is a sibling of the page, not a child of the dialog, so its events don't bubble
  // through the viewer's handlers.
  return (
    <>
      <OverPage>
        <Viewer close={close}>
          {children}
          <div className={styles.actions}>
            <Button size="tall" onClick={change.pick}>
              {tr('更换头像')}
            </Button>
            <Button size="tall" onClick={close}>
              {tr('关闭')}
            </Button>
          </div>
        </Viewer>
      </OverPage>
      {change.cropper}
    </>
  )
}

/**
 * A component of its own, so that its hooks mount and unmount together with the dialog element
 * inside `OverPage`.
 */
function Viewer({ close, children }: LargeProps) {
  const tr = useTr()
  const dialog = useRef<HTMLDivElement>(null)
  useDialog(dialog, close)
  // `tabIndex={-1}` lets code focus the div while the Tab key passes over it.
  return (
    <div
      ref={dialog}
      role="dialog"
      aria-modal="true"
      aria-label={tr('头像')}
      tabIndex={-1}
      className={styles.viewer}
      {...useTapBeside(close)}
    >
      {children}
    </div>
  )
}
