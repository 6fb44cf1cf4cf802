/*
 * Shows the browser of one conversation in a dialog. The hook turns scope and computer into a
 * viewer, and the dialog stays empty until there is one. Dialog, hook and panel share the same
 * close function.
 */
import { useTr } from '#i18n/locale.ts'
import type { Computer } from '#relay/hosts/computerOf.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { OverDialog } from '#ui/layers/OverDialog.tsx'
import { BrowserViewerPanel } from './BrowserViewerPanel.tsx'
import { useBrowserViewer } from './useBrowserViewer.ts'
import type { BrowserViewerScope } from './viewerRecords.ts'

interface Props {
  scope: BrowserViewerScope
  computer: Pick<Computer, 'command' | 'onBack'>
  hostLabel: string
  /**
   * Left out, the panel never offers the preview on the phone, whatever the error.
   */
  onLegacyPreview?: (() => void) | undefined
  close: Close
}

/** The browser of a conversation over everything else; the computer hears when it is closed. */
export function BrowserViewerModal({ scope, computer, hostLabel, onLegacyPreview, close }: Props) {
  const tr = useTr()
  const viewer = useBrowserViewer(scope, computer, close)
  return (
    <OverDialog label={tr('AI浏览器')} close={close}>
      {viewer && (
        <BrowserViewerPanel
          viewer={viewer}
          hostLabel={hostLabel}
          onLegacyPreview={onLegacyPreview}
          onClose={close}
        />
      )}
    </OverDialog>
  )
}
