import type { Translate } from '#shared/text/translate.ts'

/** How often somebody may ask a colleague for help, in the order in which they are offered. */
export const mentionPolicies = ['always', 'ask', 'quota', 'never'] as const
type MentionPolicy = (typeof mentionPolicies)[number]

const labels: Record<string, string> = { always: '始终', ask: '每次问', quota: '限次', never: '拒绝' }

export interface MentionGrant {
  policy: MentionPolicy | (string & {})
  /** How many times are left. */
  quota?: number
}

export const policyLabel = (policy: string, tr: Translate) => tr(labels[policy] ?? policy)

export const mentionGrantLabel = ({ policy, quota }: MentionGrant, tr: Translate) =>
  policy === 'quota' && quota !== undefined
    ? `${policyLabel(policy, tr)} · ${quota}`
    : policyLabel(policy, tr)

/** What was typed as the number of times: a whole one from 1 to 999. */
export const quotaOf = (typed: string) => Math.min(999, Math.max(1, Math.floor(Number(typed)) || 1))
