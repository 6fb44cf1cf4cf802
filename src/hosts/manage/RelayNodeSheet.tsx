/*
 * Lists the relay regions below an automatic choice and switches to the one pressed. The marks
 * follow the controller through useController, and a press closes the sheet, asks mayEnd if the
 * choice is a new one, and only then calls chooseRegion.
 */
import { useEffect, useRef } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { type RelayNodeId, relayNodes } from '#relay/http/relayNodes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './RelayNodeSheet.module.css'
import { chooseRegion, regionLabel } from './relayRegions.ts'

interface Props {
  ctl: MultiNodeController
  mayEnd: () => Promise<boolean>
  close: Close
}

/** The relay's regions, and the automatic choice among them. */
export function RelayNodeSheet({ ctl, mayEnd, close }: Props) {
  const tr = useTr()
  const locale = useLocale()
  // undefined stands for the automatic choice, whose row then names the primary region as its
  // note.
  const preferred = useController(ctl, ({ preferredNode }) => preferredNode)
  const primary = useController(ctl, ({ primaryNode }) => primaryNode)
  const list = useRef<HTMLDivElement>(null)
  // Focus goes to the selected row once, on mount; the empty dependency list keeps later changes
  // from moving it.
  useEffect(() => {
    list.current?.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus()
  }, [])

  const choose = async (id?: RelayNodeId) => {
    close()
    // An unchanged choice stops before mayEnd, so nobody is asked about ending anything for it. A
    // refusal leaves the region as it was, with the sheet already closed.
    if (id !== preferred && (await mayEnd())) await chooseRegion(ctl, id)
  }
  return (
    <Sheet title={tr('主中转节点')} close={close}>
      <div ref={list} className={styles.list}>
        <Row
          title={tr('自动')}
          note={!preferred && regionLabel(primary, locale)}
          selected={!preferred}
          onClick={() => void choose()}
        />
        {relayNodes.map(({ id }) => (
          <Row
            key={id}
            title={regionLabel(id, locale)}
            selected={id === preferred}
            onClick={() => void choose(id)}
          />
        ))}
      </div>
    </Sheet>
  )
}
