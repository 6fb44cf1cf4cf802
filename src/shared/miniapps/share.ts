import { hasOnlyKeys } from '../records.ts'
import { base64ToBytes, bytesToBase64 } from '../text/base64.ts'
import { withoutEnding } from '../text/withoutEnding.ts'
import { accepted, type Checked, refused } from './checked.ts'
import { canonicalJson, type LaunchParams, validateLaunchParams } from './launchParams.ts'
import { isPlainObject, miniAppShareLimits, type ShareTexts, validateShareDefaults } from './shareTexts.ts'

interface ShareFields extends ShareTexts {
  params?: LaunchParams
}

/** A mini app as it travels through chats: which one, what the card says, and what the app is opened with. */
export interface MiniAppShare extends ShareFields {
  appId: string
}

export const miniAppLinkStart = 'pemberlo://miniapp/'

/** Longer than the relay's own ids need be: a shorter app runs but can't be shared. */
const isMiniAppId = (value: unknown): value is string =>
  typeof value === 'string' && /^[\w-]{8,100}$/.test(value)

export function validateShareFields(value: unknown): Checked<ShareFields> {
  if (!isPlainObject(value) || !hasOnlyKeys(value, ['title', 'description', 'params']))
    return refused('Invalid share fields.')
  const { params, ...given } = value
  const texts = validateShareDefaults(given)
  if (!texts.ok || params === undefined) return texts
  const valid = validateLaunchParams(params)
  return valid.ok ? accepted({ ...texts.value, params: valid.value }) : valid
}

export function validateMiniAppShare(value: unknown): Checked<MiniAppShare> {
  const invalid = refused('Invalid mini-app share scope.')
  if (!isPlainObject(value) || !hasOnlyKeys(value, ['appId', 'title', 'description', 'params']))
    return invalid
  const { appId, ...given } = value
  if (!isMiniAppId(appId)) return invalid
  const fields = validateShareFields(given)
  return fields.ok ? accepted({ appId, ...fields.value }) : fields
}

/** Always the same text for the same fields: title, description, parameters. */
function encodeShareData({ title, description, params }: ShareFields): string {
  const members = Object.entries({ title, description, params }).flatMap(([name, value]) =>
    value === undefined ? [] : `"${name}":${canonicalJson(value)}`,
  )
  const base64 = bytesToBase64(new TextEncoder().encode(`{${members.join()}}`))
  return withoutEnding(base64.replaceAll('+', '-').replaceAll('/', '_'), '=')
}

/** The link; fails for a share that isn't valid or gets too long. */
export function miniAppShareUri(share: MiniAppShare): string {
  const valid = validateMiniAppShare(share)
  if (!valid.ok) throw new Error(valid.error)
  const { appId, ...fields } = valid.value
  const data = Object.keys(fields).length > 0 ? `?v=1&data=${encodeShareData(fields)}` : ''
  const link = `${miniAppLinkStart}${appId}${data}`
  if (link.length > miniAppShareLimits.uriChars) throw new Error('Mini-app share URI exceeds 4 KiB.')
  return link
}

/** The link with the title as its text, if there is one. */
export function miniAppShareMarkdown(share: MiniAppShare): string {
  const link = miniAppShareUri(share)
  return share.title ? `[${share.title.replace(/[\\[\]()]/g, '\\$&')}](${link})` : link
}

const linkPattern = /^pemberlo:\/\/miniapp\/([\w-]{8,100})(?:\?v=1&data=([\w-]+))?$/

/** What a link shares; nothing unless it is written exactly as `miniAppShareUri` writes it. */
export function parseMiniAppShareUri(text: unknown): MiniAppShare | undefined {
  if (typeof text !== 'string' || text.length > miniAppShareLimits.uriChars) return undefined
  const [, appId, data] = linkPattern.exec(text) ?? []
  if (!appId) return undefined
  if (!data) return { appId }
  try {
    const bytes = base64ToBytes(data.replaceAll('-', '+').replaceAll('_', '/'))
    const given: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes))
    const fields = validateShareFields(given)
    if (!fields.ok) return undefined
    const share = { appId, ...fields.value }
    return miniAppShareUri(share) === text ? share : undefined
  } catch {
    return undefined
  }
}
