/*
 * Turns the relay's replies about AI consent into one of three results: a parsed state,
 * `unsupported` or `error`. The transport sends each request through the call it is given and
 * hands the status and body to `aiConsentResult`, which parses a 200 and sorts the other statuses.
 * Parsing refuses a body without a valid version or a boolean `accepted`; other bad fields are
 * dropped or defaulted, so callers get trimmed, unique and bounded names.
 */
import { isRecord } from '../records.ts'
import { isConsentVersion } from './identity.ts'

/** The relay's record of whether the user agreed to the use of AI. */
export interface AiConsentState {
  version: string
  accepted: boolean
  acceptedAt?: number
  surface?: string
  withdrawnAt?: number
  /** False when the relay can't store agreements. */
  recorded: boolean
  providers: { name: string; models: string[] }[]
  services: { name: string; features: AiFeature[] }[]
}

const aiFeatures = ['image', 'video', 'speech', 'search', 'video-understanding', 'phone-call'] as const
type AiFeature = (typeof aiFeatures)[number]

export type AiConsentResult =
  | { kind: 'ok'; state: AiConsentState }
  /** The relay is too old to know of agreements. */
  | { kind: 'unsupported'; detail: string }
  | { kind: 'error'; detail: string }

export interface AiConsentTransport {
  get(): Promise<AiConsentResult>
  agree(version: string, surface: string): Promise<AiConsentResult>
  withdraw(): Promise<AiConsentResult>
}

/** A request to the relay's account API, which answers in a record whatever happens. */
type AccountCall = (
  method: 'GET' | 'POST',
  path: string,
  body?: object,
) => Promise<{ ok: boolean; status?: number; body?: unknown; code?: string; error?: string }>

const aiConsentPath = '/account/ai-consent'
const aiConsentWithdrawPath = `${aiConsentPath}/withdraw`
export const aiConsentTimeoutMs = 15_000

export function aiConsentTransport(call: AccountCall): AiConsentTransport {
  const request = async (...args: Parameters<AccountCall>): Promise<AiConsentResult> => {
    const { ok, status, body, code, error = '' } = await call(...args)
    // Without a status there was no HTTP answer to judge, so this must not be taken for an
    // unsupported relay.
    if (status === undefined) return { kind: 'error', detail: error }
    // A failed reply carries its code and error beside the body, so they are put together in the
    // shape `aiConsentResult` reads.
    return aiConsentResult(status, ok ? body : { code, error })
  }
  return {
    get: () => request('GET', aiConsentPath),
    agree: (version, surface) => request('POST', aiConsentPath, { version, surface }),
    withdraw: () => request('POST', aiConsentWithdrawPath, {}),
  }
}

export function aiConsentResult(status: number, body: unknown): AiConsentResult {
  if (status === 200) {
    const state = parseAiConsentState(body)
    return state ? { kind: 'ok', state } : { kind: 'error', detail: 'bad response' }
  }
  if (status === 404 || status === 405) return { kind: 'unsupported', detail: `HTTP ${status}` }
  const { code, error } = isRecord(body) ? body : {}
  const text = typeof error === 'string' ? error.trim() : ''
  // Other 503 replies are plain errors; only this code marks a relay that can't handle consent.
  if (status === 503 && code === 'identity_unsupported') return { kind: 'unsupported', detail: text || code }
  return { kind: 'error', detail: text || `HTTP ${status}` }
}

const mostEntries = 64
const nameMaxLength = 64

function parseAiConsentState(body: unknown): AiConsentState | undefined {
  if (!isRecord(body) || !isConsentVersion(body.version) || typeof body.accepted !== 'boolean') return
  const { version, accepted, acceptedAt, surface, withdrawnAt, recorded, providers, services } = body
  // An overlong surface is left out, not cut short.
  const hasSurface = typeof surface === 'string' && surface !== '' && surface.length <= nameMaxLength
  return {
    version,
    accepted,
    ...(isMoment(acceptedAt) && { acceptedAt }),
    ...(hasSurface && { surface }),
    ...(isMoment(withdrawnAt) && { withdrawnAt }),
    recorded: recorded !== false,
    providers: namedEntries(providers).map(({ name, entry }) => ({ name, models: namesOf(entry.models) })),
    services: namedEntries(services)
      .map(({ name, entry }) => ({ name, features: featuresOf(entry.features) }))
      .filter(({ features }) => features.length > 0),
  }
}

const isMoment = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0

/**
 * Gives an empty string for whatever can't be used, which callers filter out as if it were
 * missing.
 */
const nameOf = (value: unknown) => {
  const name = typeof value === 'string' ? value.trim() : ''
  return name.length <= nameMaxLength ? name : ''
}

function namedEntries(list: unknown) {
  const byName = new Map<string, Record<string, unknown>>()
  // The cut comes before the checks, so invalid and repeated entries use up places among the 64.
  for (const entry of Array.isArray(list) ? list.slice(0, mostEntries) : []) {
    const name = isRecord(entry) && nameOf(entry.name)
    // The first entry of a name wins; the models or features of a later one are not merged in.
    if (name && !byName.has(name)) byName.set(name, entry)
  }
  return [...byName].map(([name, entry]) => ({ name, entry }))
}

/**
 * Here the cut comes last, so blanks and duplicates take no places.
 */
const namesOf = (list: unknown) =>
  [...new Set(Array.isArray(list) ? list.map(nameOf).filter(Boolean) : [])].slice(0, mostEntries)

/**
 * Unknown features are dropped, and a service left with none disappears from the state:
 * `['speech', 'tea', 'speech']` gives `['speech']`, while `['tea']` removes its service.
 */
const featuresOf = (list: unknown) => [
  ...new Set(
    Array.isArray(list) ? list.filter((value): value is AiFeature => aiFeatures.includes(value)) : [],
  ),
]
