import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'

export function MeTab(_: { ctl: MultiNodeController }) {
  const tr = useTr()
  return <PageHeader large title={tr('我的')} />
}
