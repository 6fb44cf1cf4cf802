/*
 * Puts approval data into words for the screen: statuses, people and times.
 */
import type { Locale } from '#i18n/locale.ts'
import type { OaMember, OaPerson } from '#shared/office/members.ts'
import { needsYear } from '#shared/text/changeTimes.ts'
import type { Translate } from '#shared/text/translate.ts'

const statusLabels = new Map([
  ['pending', '审批中'],
  ['approved', '已通过'],
  ['rejected', '已拒绝'],
  ['cancelled', '已撤销'],
  ['skipped', '已跳过'],
])

/**
 * A status without an entry in the map goes to `tr` as it is, so it still gets a text.
 */
export const approvalStatusLabel = (status: string, tr: Translate) => tr(statusLabels.get(status) ?? status)

/**
 * An agent goes by its username. For others a `name` of blanks is trimmed to '' and falls through
 * to `realName`, which `??` would not do.
 */
export const oaPersonName = ({
  agent,
  name,
  realName,
  username,
}: Omit<OaPerson, 'agent'> & { agent?: boolean }) => (agent ? username : name?.trim() || realName || username)

/** Who exactly, where two may have the same name. */
export const oaPersonWithAccount = ({ agent, realName, username }: OaMember | OaPerson) =>
  !agent && realName ? `${realName} (${username})` : username

/**
 * The year is left out unless `needsYear` asks for it.
 */
export const approvalTimeText = (time: number, locale: Locale, now = Date.now()) =>
  new Intl.DateTimeFormat(locale === 'zh' ? 'zh-CN' : 'en-US', {
    ...(needsYear(time, now) && { year: 'numeric' }),
    month: 'numeric',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  }).format(time)
