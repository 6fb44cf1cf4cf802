/*
 * Turns an inbox item and the list of hosts into the words that name a request: its title, its
 * conversation and the computer it comes from. `itemSource` builds on `hostDisplayLabel` and
 * `cloudProblem`, so a host is named alike wherever these are used. The functions keep no state.
 */
import { fillPlaceholders, translateViewerText } from '#i18n/locale.ts'
import type { AttentionItem } from '#shared/hosts/attentionItems.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import type { Translate } from '#shared/text/translate.ts'
import type { HostState } from './HostLists.ts'

export const attentionItemTitle = ({ state, kind }: AttentionItem, tr: Translate) =>
  state === 'interrupted'
    ? tr('任务已中断')
    : translateViewerText(kind === 'permission' ? '需要操作确认' : '需要你回答')

/** The conversation that waits. */
export function attentionSessionLabel({ label, world, sessionId }: AttentionItem, tr: Translate) {
  // A label of blanks counts as none.
  const name = label?.trim()
  if (name) return name
  if (world === 'workspace') return translateViewerText('助理会话')
  // An id `abcdef123456` is shown as `abcdef12`.
  return sessionId ? fillPlaceholders(tr('会话 · {id}'), { id: sessionId.slice(0, 8) }) : tr('待确认')
}

/**
 * `||` lets an empty name fall back as well, not just a missing host.
 */
export const hostDisplayLabel = (host: string, hosts: readonly HostState[], tr: Translate) =>
  hosts.find(({ id }) => id === host)?.name || tr(isCloudHostId(host) ? '云 Nimbra' : '原电脑')

const worldLabel = ({ world }: AttentionItem) => (world === 'workspace' ? '助理' : '代码 / AI 同事')

/** Where the request comes from: the computer, and what part of it. */
export function itemSource(host: string, item: AttentionItem, hosts: readonly HostState[], tr: Translate) {
  // A host that isn't listed has no row: it gets a fallback name and counts as offline.
  const row = hosts.find(({ id }) => id === host)
  const world = tr(worldLabel(item))
  if (row?.isCloud && !row.online) return `${cloudProblem(row, tr)} · ${world}`
  const source = `${hostDisplayLabel(host, hosts, tr)} · ${world}`
  return row?.online ? source : fillPlaceholders(tr('{source} · 离线'), { source })
}

/**
 * An error outweighs a running attempt, so a host that retries after a failure shows as
 * unreachable.
 */
export const cloudProblem = ({ isConnecting, error }: HostState, tr: Translate) =>
  tr(isConnecting && !error ? '正在连接云 Nimbra…' : '云 Nimbra 暂时连不上')
