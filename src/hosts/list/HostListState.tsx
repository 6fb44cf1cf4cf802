/*
 * Picks the one placeholder that explains an empty list, by the order of its checks: a search
 * without a match, a lost relay, a list still awaited, a cloud failure, and last the advice on how
 * to get a computer online.
 */
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { EmptyState, ErrorState } from '#ui/kit/EmptyState.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import type { CloudHostList } from '../cloud/CloudHosts.ts'
import { useHostsState } from './useHosts.ts'

interface Props {
  ctl: MultiNodeController
  isSearching: boolean
  /** The assistants in the cloud, which would stand here too. */
  cloud: CloudHostList
  onAskCloud: () => void
}

/** What stands in place of the computers while there are none to show. */
export function HostListState({ ctl, isSearching, cloud, onAskCloud }: Props) {
  const tr = useTr()
  const state = useHostsState(ctl)
  if (isSearching) {
    const hint = tr('这里搜的是上面这份电脑列表，包括名称、系统和节点。换个词试试。')
    return <EmptyState scene="code" text={`${tr('没有匹配的电脑')}\n${hint}`} />
  }
  if (state === 'missing') {
    // This retry reconnects the relay, while the one for a cloud error goes through onAskCloud.
    return <ErrorState scene="code" message={tr('与中继的连接中断了。')} onRetry={() => ctl.reconnect()} />
  }
  // Both sources must have answered before the list may be called empty, so a settled relay still
  // waits for the cloud.
  if (state === 'awaited' || !cloud.isKnown) return <ConversationSkeleton />
  if (cloud.error) return <ErrorState scene="code" message={tr(cloud.error)} onRetry={onAskCloud} />
  const lines = [
    tr('暂无在线设备。'),
    tr('在电脑端用同一账号登录并保持在线，设备会自动出现在这里。'),
    tr('收发聊天消息不需要电脑，可直接使用“聊天”页。'),
  ]
  return <EmptyState scene="code" text={lines.join('\n')} />
}
