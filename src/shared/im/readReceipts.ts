import { normalizeAccount, sameAccount } from '../account/names.ts'

interface ReadPosition {
  username: string
  /** The last message that the member has read. */
  seq: number
}

export interface ReceiptMember extends ReadPosition {
  joinedAt: number
}

/** The others in a group whose progress is known. */
export function readReceiptMembers(
  members: readonly { username: string; joinedAt: number }[],
  reads: readonly ReadPosition[],
  me: string,
): ReceiptMember[] {
  const seqs = new Map(reads.map(({ username, seq }) => [normalizeAccount(username), seq]))
  return members.flatMap(({ username, joinedAt }) => {
    const seq = seqs.get(normalizeAccount(username))
    return seq === undefined || sameAccount(username, me) ? [] : { username, joinedAt, seq }
  })
}

/** How many of those who were there when a message was sent have read it. */
export function readReceiptCount(members: readonly ReceiptMember[], message: { at: number; seq: number }) {
  const present = members.filter(({ joinedAt }) => joinedAt <= message.at)
  return { read: present.filter(({ seq }) => seq >= message.seq).length, total: present.length }
}
