import type { AttentionItem } from '#shared/hosts/attentionItems.ts'

/** A computer, or an assistant in the cloud, that may wait for the user. */
export interface AttentionHost {
  id: string
  name: string
  online: boolean
  isCloud?: boolean
  /** An assistant in the cloud that should be there in a moment. */
  isConnecting?: boolean
  /** Why one in the cloud isn't there. */
  problem?: string
  version?: string
}

export interface AttentionRecord {
  host: string
  item: AttentionItem
}

/** What an answer says beside the request and its revision; nothing clears the notice of an interrupted one. */
export interface AttentionAnswer {
  answer?: { selected: readonly string[]; freeText?: string }
  decision?: { behavior: 'allow' | 'deny'; scope: 'once' }
}

/** Everything that the inbox asks of the hosts. Each request fails with an Error that says why. */
export interface AttentionAdapter {
  hosts(): readonly AttentionHost[]
  onHosts(listener: () => void): () => void
  /** The lists of hosts are still on their way: one that is missing may turn up. */
  areAwaited(): boolean
  /** The account has no such host any more, that much is known. */
  isGone(host: string): boolean
  list(host: string): Promise<unknown>
  get(host: string, id: string): Promise<unknown>
  answer(host: string, params: { id: string; revision: number } & AttentionAnswer): Promise<unknown>
  /** Sends one of the commands with which the user takes over a browser of the host. */
  takeover(host: string, method: string, params: object): Promise<unknown>
  /** Calls back whenever something about the host's requests may have changed. */
  watch(host: string, listener: () => void): () => void
  /** Calls back with what the relay tells, live or belatedly. */
  onMetadata(listener: (records: readonly AttentionRecord[]) => void): () => void
  /** Calls back when what was missed can be asked for. */
  onResume(listener: () => void): () => void
  /** Takes on a host that isn't listed yet; false when it can't be one. */
  claimHost(host: string): boolean
  /** Shows the conversation that the request belongs to; false when it can't be shown. */
  onOpenRequest(host: string, item: AttentionItem, isCurrent: () => boolean): Promise<boolean>
}
