/*
 * Checks what a link wants to hand to an app and rebuilds it as a new tree of plain JSON. One
 * `ParamsCopy` walks the tree recursively, counts as it goes and throws a `Refusal` at the first
 * offence, which `validateLaunchParams` turns into a result. The finished copy is then measured in
 * its canonical form.
 */
import canonicalize from 'canonicalize'
import { accepted, type Checked, refused, utf8Length } from './checked.ts'
import { hasShareControl, isPlainObject, isWellFormedText, miniAppShareLimits } from './shareTexts.ts'

/** What an app gets when it is opened from a link: plain JSON, the members of each object sorted. */
export type LaunchParams = Record<string, unknown>

/**
 * Bounds the values of the whole tree, the entries of one list, and the length of a string or key.
 */
const mostValues = 2048

/** Names under which an app might take what anybody has written for something that the host vouches for. */
const reservedNames = new Set(
  (
    'proto prototype constructor appid versionid runid launchid bridgenonce entryurl runtimeurl account accountid ' +
    'permissions networkorigins protectedhosts protectedaddresses authorization authorizationexpiresat token ' +
    'accesstoken refreshtoken authtoken tovratoken tovracredentials password secret apikey'
  ).split(' '),
)

/**
 * Case, "_" and "-" don't count: `Access_Token` becomes `accesstoken`, and `__proto__` becomes
 * `proto`, so the assignment to `copy[key]` never meets it.
 */
const isReservedLaunchParamKey = (key: string) => reservedNames.has(key.toLowerCase().replace(/[_-]/g, ''))

/** The text that RFC 8785 prescribes, with sorted members even where a JavaScript object keeps another order. */
export const canonicalJson = (value: unknown) => canonicalize(value) ?? ''

/**
 * Marks the errors whose message may be passed on as the reason; others get a general one.
 */
class Refusal extends Error {}

/**
 * `Number.isFinite` converts nothing, so it is false for NaN, infinities and whatever isn't a
 * number.
 */
const isScalar = (value: unknown) =>
  value === null ||
  typeof value === 'boolean' ||
  Number.isFinite(value) ||
  (typeof value === 'string' && value.length <= mostValues && isWellFormedText(value))

const isAllowedKey = (key: string) =>
  key !== '' && !hasShareControl(key) && isWellFormedText(key) && !isReservedLaunchParamKey(key)

/** Copies one tree of parameters and fails at the first thing in it that isn't allowed. */
class ParamsCopy {
  /**
   * Both counts run over the whole tree, so an instance serves for one copy only.
   */
  #values = 0
  #keys = 0
  /**
   * Holds just the objects that are being copied now, from the root down. An object used twice
   * side by side passes; one that contains itself is met again and refused.
   */
  readonly #path = new Set<object>()

  of(value: unknown, depth = 0): unknown {
    if (++this.#values > mostValues || depth > miniAppShareLimits.depth)
      throw new Refusal('Launch params exceed nesting or size limits.')
    if (isScalar(value)) return value
    if (typeof value !== 'object' || value === null || this.#path.has(value))
      throw new Refusal('Launch params must contain finite JSON without cycles.')
    this.#path.add(value)
    const copy = Array.isArray(value) ? this.#ofList(value, depth) : this.#ofObject(value, depth)
    this.#path.delete(value)
    return copy
  }

  #ofList(list: readonly unknown[], depth: number) {
    if (list.length > mostValues) throw new Refusal('Launch params exceed size limits.')
    // `Array.from` visits holes as undefined, which is then refused, so a sparse list can't pass.
    return Array.from(list, (entry) => this.of(entry, depth + 1))
  }

  #ofObject(object: object, depth: number) {
    if (!isPlainObject(object) || Object.getOwnPropertySymbols(object).length > 0)
      throw new Refusal('Launch params require plain JSON objects.')
    const keys = Object.keys(object)
    for (const key of keys) {
      if (++this.#keys > miniAppShareLimits.keys || key.length > mostValues)
        throw new Refusal('Launch params exceed 32 total object keys.')
      if (!isAllowedKey(key))
        throw new Refusal('Launch params cannot contain runtime identity, credentials or privileged keys.')
    }
    const copy: LaunchParams = {}
    for (const key of keys.sort()) {
      // Reading the descriptor doesn't run a getter, which might give another value each time.
      const member = Object.getOwnPropertyDescriptor(object, key)!
      if (!('value' in member)) throw new Refusal('Launch params cannot contain accessors.')
      copy[key] = this.of(member.value, depth + 1)
    }
    return copy
  }
}

export function validateLaunchParams(value: unknown): Checked<LaunchParams> {
  if (!isPlainObject(value)) return refused('Launch params must be a JSON object.')
  try {
    const copy = new ParamsCopy().of(value) as LaunchParams
    // Bytes count, not characters: 700 Chinese characters of three bytes each make 2100 and are
    // too many.
    const fits = utf8Length(canonicalJson(copy)) <= miniAppShareLimits.paramsBytes
    return fits ? accepted(copy) : refused('Launch params exceed 2 KiB UTF-8.')
  } catch (error) {
    return refused(error instanceof Refusal ? error.message : 'Invalid launch params.')
  }
}
