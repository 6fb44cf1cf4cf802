import type { CloudHostRow } from '#relay/cloud/discovery.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { type CloudIdentity, isCloudHostId } from '#shared/hosts/cloudIdentity.ts'

export interface KnowledgeHost extends HostRow {
  /** Why its knowledge bases can't be managed now, in Chinese; empty when they can. */
  status: string
}

interface Directory {
  readonly hosts: readonly HostRow[]
  readonly moduleHosts: readonly CloudHostRow[]
  moduleIdentity(device: string): CloudIdentity | undefined
}

export const hasCloudKnowledge = (row: CloudHostRow) => row.cloudKnowledge === 1

/** Where knowledge bases can be: the user's computers, then their assistants in the cloud. */
export function knowledgeBaseHosts(ctl: Directory): readonly KnowledgeHost[] {
  const computers = ctl.hosts
    .filter(({ device }) => !isCloudHostId(device))
    .map((row) => ({ ...row, status: row.online ? '' : '离线' }))
  const assistants = ctl.moduleHosts.map((row) => ({ ...row, status: cloudStatus(ctl, row) }))
  return [...new Map([...computers, ...assistants].map((row) => [row.device, row])).values()]
}

function cloudStatus(ctl: Directory, row: CloudHostRow) {
  if (!row.online || !ctl.moduleIdentity(row.device)) return '离线'
  return hasCloudKnowledge(row) ? '' : '请升级云 Nimbra 以管理知识库。'
}

/** Which of them is shown while the user hasn't chosen one. */
export function firstKnowledgeHost(hosts: readonly KnowledgeHost[], selected: string | undefined) {
  const usable = hosts.filter(({ status }) => !status)
  return (usable.find(({ device }) => device === selected) ?? usable[0] ?? hosts[0])?.device
}

/** Where the account's choice is kept. */
export const knowledgeHostKey = (account: string) => `tovra.kb.computer${account && `.${account}`}`
