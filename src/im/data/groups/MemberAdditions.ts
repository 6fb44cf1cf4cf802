/*
 * Runs the adding of members in the background and publishes its state as batches. A batch is
 * stored as pending before its first request, goes through its targets one by one, and ends with a
 * count and a list of failures. A retry works on the same batch, but asks for the group's record
 * first. After each wait that could outlast the sign-in, the run checks that it is still current
 * before it writes to the batch.
 */
import { tr } from '#i18n/locale.ts'
import { inTime } from '#platform/clock.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { sameAccount } from '#shared/account/names.ts'
import { Store } from '#shared/Store.ts'
import { outcomeWithinMs } from '#shared/sync/outcomeWithinMs.ts'
import type { Surroundings } from '../surroundings.ts'
import type { Group } from './Group.ts'
import { type GroupAgent, type GroupEvent, type ImGroupInfo, readGroupInfo } from './groupRecord.ts'
import { type MemberChoice, type MemberFailure, memberKeyOf } from './memberKeys.ts'
import { missedMembers } from './missedMembers.ts'

/**
 * How long a batch without failures stays in the list once it is done.
 */
const doneShownForMs = 4500

export interface MemberTarget extends MemberChoice {
  /** The AI colleague, for a key that names one. */
  agent?: GroupAgent
}

/** People on their way into a group, and what became of it. */
export interface MemberAddBatch {
  id: string
  conv: string
  /** The name of the group when it began. */
  title: string
  targets: readonly MemberTarget[]
  /**
   * Keeps the earlier failures while a retry is under way; the end of the run replaces them.
   */
  failed: readonly MemberFailure[]
  isPending: boolean
  /** How many are in by now. */
  added: number
}

interface Parts {
  groupOf: (conv: string) => Group
  signIn: Pick<Asker, 'isCurrent' | 'me'>
  surroundings: Pick<Surroundings, 'clock'>
}

/** Adds people to groups, one after the other, while the user goes on with something else. */
export class MemberAdditions extends Store<{ batches: readonly MemberAddBatch[] }> {
  constructor(private readonly parts: Parts) {
    super({ batches: [] })
  }

  /** Whether somebody is being added just now: whoever picks members leaves them out. */
  isUnderWay = (conv: string, key: string) =>
    this.snapshot().batches.some((batch) => {
      // During a retry all targets of the batch count, also those that got in the first time.
      return batch.isPending && batch.conv === conv && batch.targets.some((target) => target.key === key)
    })

  startMemberAdd = (conv: string, picked: readonly MemberTarget[]) => {
    // One entry for each key: a later duplicate replaces the earlier one but takes its place in
    // the order.
    const byKey = new Map(picked.map((target) => [target.key, target]))
    const targets = [...byKey.values()].filter(({ key }) => !this.isUnderWay(conv, key))
    if (targets.length === 0) return
    const title = this.parts.groupOf(conv).snapshot().info?.title || tr('群聊')
    const batch = { id: crypto.randomUUID(), conv, title, targets, failed: [], isPending: true, added: 0 }
    // Stored before the run starts, so that a second call with the same people finds them under
    // way and adds no batch.
    this.change({ batches: [...this.snapshot().batches, batch] })
    void this.#runMemberAdd(batch, targets)
  }

  /** Tries those once more that didn't get in. */
  retry = (id: string) => {
    const batch = this.#find(id)
    // This batch isn't pending here, so a match can only come from another batch that is adding
    // the same person to the same group.
    if (!batch || batch.isPending || batch.failed.some(({ key }) => this.isUnderWay(batch.conv, key))) return
    const failed = new Set(batch.failed.map(({ key }) => key))
    // Set before anything is awaited, so a second retry right after this one is turned away.
    this.#edit(id, { isPending: true })
    void this.#retry(
      batch,
      batch.targets.filter(({ key }) => failed.has(key)),
    )
  }

  close = (id: string) => this.change({ batches: this.snapshot().batches.filter((batch) => batch.id !== id) })

  #find = (id: string) => this.snapshot().batches.find((batch) => batch.id === id)

  #edit(id: string, changes: Partial<MemberAddBatch>) {
    this.change({
      batches: this.snapshot().batches.map((batch) => (batch.id === id ? { ...batch, ...changes } : batch)),
    })
  }

  /** Somebody may have got in although the answer was lost, so the group is looked at first. */
  async #retry(batch: MemberAddBatch, targets: readonly MemberTarget[]) {
    const reply = await this.parts.groupOf(batch.conv).askForInfo()
    if (!reply) return
    // Also undefined for an answer without members or about another group; then nobody is invited,
    // since it is unclear who is in.
    const info = readGroupInfo(reply.ok, batch.conv)
    if (info) return this.#runMemberAdd(batch, targets, info)
    const error = reply.error || tr('暂时无法确认群成员，请稍后重试')
    // The targets all get the same error, while `added` keeps its value from the runs before.
    this.#edit(batch.id, { isPending: false, failed: targets.map(({ key, name }) => ({ key, name, error })) })
  }

  /**
   * `known` comes from a retry only: whoever is in that record is counted without another request.
   */
  async #runMemberAdd(
    { added, conv, id, title }: MemberAddBatch,
    targets: readonly MemberTarget[],
    known?: ImGroupInfo,
  ) {
    const { groupOf, signIn, surroundings } = this.parts
    const group = groupOf(conv)
    const unfinished = missedMembers.begin(
      signIn.me,
      targets.map(({ name }) => name),
      title,
    )
    const refused: MemberFailure[] = []
    // Goes on from earlier runs: with 3 of 4 in, a retry that brings in the last one ends at 4.
    let count = added
    for (const target of targets) {
      const error = known && isIn(known, target) ? undefined : await this.#add(group, target)
      if (!signIn.isCurrent()) return
      if (error === undefined) {
        count++
        unfinished.reached(target.name)
      } else refused.push({ key: target.key, name: target.name, error })
    }
    const failed = await this.#stillOut(group, refused)
    if (!signIn.isCurrent()) return
    // Refused people who turn out to be in are counted after all: with nobody counted, one refused
    // and none still out, it is 0 + 1 - 0 = 1.
    this.#edit(id, { isPending: false, added: count + refused.length - failed.length, failed })
    unfinished.end()
    // A batch with failures gets no timer, so it stays for a retry or until it is closed.
    if (failed.length === 0) surroundings.clock.after(doneShownForMs, () => this.close(id))
    await group.refreshAll()
  }

  /** Whoever is in is in, whatever the answer. */
  async #stillOut(group: Group, refused: readonly MemberFailure[]) {
    if (refused.length === 0) return refused
    const { clock } = this.parts.surroundings
    // When no record comes in time, `info` is undefined and all refusals stand.
    const info = await inTime(clock, outcomeWithinMs, group.loadGroupInfo(), undefined)
    return refused.filter((one) => !info || !isIn(info, one))
  }

  async #add(group: Group, { agent, key }: MemberTarget) {
    const { username } = memberKeyOf(key)
    const reply = await (agent ? group.askToAddAgent(agent.colleagueId) : group.askToInvite(username))
    // Only a body whose own `ok` is true counts; a missing reply becomes an error text too.
    if (reply?.ok?.ok !== true) return reply?.error || tr('添加成员失败')
    const at = this.parts.surroundings.clock.now()
    const event: GroupEvent = agent ? { kind: 'agent-add', agent } : { kind: 'invite', username, at }
    // Shows the newcomer at once, before the refresh at the end of the run.
    group.apply(event)
    return undefined
  }
}

/**
 * A colleague is matched by the exact id, a person by `sameAccount`, so that another spelling of
 * the same account still counts.
 */
export function isIn({ agents, members }: ImGroupInfo, { key }: MemberChoice) {
  const { colleagueId, username } = memberKeyOf(key)
  return colleagueId
    ? agents.some((agent) => agent.colleagueId === colleagueId)
    : members.some((member) => sameAccount(member.username, username))
}
