import { accountRequest } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import {
  idCheckCharacters,
  idCheckWeights,
  idNumberPattern,
  normalizeIdNumber,
  normalizeRealName,
  realNamePattern,
  realNameStatusPath,
} from '#shared/account/realName.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'

const statusTimeoutMs = 6000
const chinaAheadMs = 8 * 3_600_000

/** What the server makes a condition of what only verified people may do. */
interface RealNameStatus {
  /** The server verifies names at all. */
  enabled: boolean
  required: boolean
  verified: boolean
  /** In milliseconds. */
  verifiedAt: number | null
  exempt: boolean
  reason: string | null
}

/** The reply of a server that says clearly how things stand. */
export function readRealNameStatus(reply: Record<string, unknown>): RealNameStatus | undefined {
  const { enabled, required, verified, verifiedAt, exempt, reason } = reply
  if (typeof enabled !== 'boolean' || typeof required !== 'boolean' || typeof verified !== 'boolean') return
  const isTime = typeof verifiedAt === 'number' && Number.isFinite(verifiedAt) && verifiedAt > 0
  return {
    enabled,
    required,
    verified,
    verifiedAt: isTime ? verifiedAt : null,
    exempt: exempt === true,
    reason: (typeof reason === 'string' && reason.trim()) || null,
  }
}

type Ctl = Pick<MultiNodeController, 'httpAuth'>

async function fetchStatus(ctl: Ctl) {
  const options = { hints: true, timeoutMs: statusTimeoutMs }
  const reply = await accountRequest(ctl, 'GET', realNameStatusPath, undefined, options)
  return reply.ok ? readRealNameStatus(reply.body) : undefined
}

/** Whether the user's name is proven: the answer to its check may have got lost. */
export const isRealNameVerified = async (ctl: Ctl) => (await fetchStatus(ctl))?.verified === true

/** Whether the user has to prove their name first. Without a clear answer the server decides when it is asked to act. */
export async function fetchRealNameRequirement(ctl: Ctl) {
  const status = await fetchStatus(ctl)
  return status?.required ? { required: true, reason: status.reason ?? '' } : { required: false, reason: '' }
}

/** The cleaned text, or what is wrong with it, to be translated. */
type Checked = { ok: true; value: string } | { ok: false; error: string }

export function checkRealName(typed: string): Checked {
  const value = normalizeRealName(typed)
  const length = countCodePoints(value)
  if (length >= 2 && length <= 30 && realNamePattern.test(value)) return { ok: true, value }
  return { ok: false, error: '请输入与身份证一致的真实姓名（2-30 位中文，少数民族姓名可使用间隔号 ·）。' }
}

export function checkIdNumber(typed: string, now = Date.now()): Checked {
  const value = normalizeIdNumber(typed)
  const isValid = idNumberPattern.test(value) && isBirthday(value.slice(6, 14), now) && isWhole(value)
  return isValid ? { ok: true, value } : { ok: false, error: '请输入有效的 18 位二代居民身份证号码。' }
}

/** A day that the calendar has, and that has begun in China. */
function isBirthday(digits: string, now: number) {
  const [year, month, day] = [digits.slice(0, 4), digits.slice(4, 6), digits.slice(6)]
  const date = Date.parse(`${year}-${month}-${day}T00:00:00Z`)
  return !Number.isNaN(date) && new Date(date).getUTCDate() === Number(day) && date <= now + chinaAheadMs
}

const isWhole = (id: string) => {
  const sum = idCheckWeights.reduce((sum, weight, at) => sum + weight * Number(id[at]), 0)
  return idCheckCharacters[sum % 11] === id[17]
}
