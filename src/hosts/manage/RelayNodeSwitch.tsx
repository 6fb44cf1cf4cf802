import { useLocale, useTr } from '#i18n/locale.ts'
import { isWebBuild } from '#platform/native.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { RelayNodeSheet } from './RelayNodeSheet.tsx'
import { regionLabel } from './relayRegions.ts'

interface Props {
  ctl: MultiNodeController
  /** Whether what is under way over the region in use may end. */
  mayEnd: () => Promise<boolean>
}

/** Shows and changes the relay region in use. A web page has none to choose: its relay is its own host. */
export const RelayNodeSwitch = (props: Props) => (isWebBuild ? null : <RelayNodeButton {...props} />)

export function RelayNodeButton({ ctl, mayEnd }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const preferred = useController(ctl, ({ preferredNode }) => preferredNode)
  const choosing = useOver()
  const choice = preferred ? regionLabel(preferred, locale) : tr('自动')
  return (
    <>
      <Button
        size="pill"
        icon="globe"
        chevron
        aria-label={`${tr('主中转节点')} · ${choice}`}
        aria-haspopup="dialog"
        onClick={() => choosing.open(true)}
      >
        {choice}
      </Button>
      <Opened over={choosing}>
        {(_, close) => <RelayNodeSheet ctl={ctl} mayEnd={mayEnd} close={close} />}
      </Opened>
    </>
  )
}
