export const realNameStatusPath = '/account/realname/status'
export const realNameVerifyPath = '/account/realname/verify'

/** The code with which the relay refuses what only verified accounts may do. */
export const realNameRequiredCode = 'real_name_required'

const ideographs = '[\\u3400-\\u4dbf\\u4e00-\\u9fff\\uf900-\\ufaff]+'

/** Chinese characters, their groups joined by middle dots. */
export const realNamePattern = new RegExp(`^${ideographs}(?:·${ideographs})*$`)

/** Region, date of birth, sequence and check character of a mainland identity number. */
export const idNumberPattern = /^[1-9]\d{5}(?:19|20)\d{2}(?:0[1-9]|1[0-2])(?:0[1-9]|[12]\d|3[01])\d{3}[\dX]$/

/** The weights of the first 17 digits. Their weighted sum modulo 11 picks the check character. */
export const idCheckWeights: readonly number[] = Array.from({ length: 17 }, (_, at) => 2 ** (17 - at) % 11)
export const idCheckCharacters = '10X98765432'

const asText = (value: unknown) => String(value ?? '')

export const normalizeRealName = (value: unknown) =>
  asText(value)
    .replace(/[\s\p{Cf}]+/gu, '')
    .replace(/[•・●．.‧∙]/g, '·')

export const normalizeIdNumber = (value: unknown) =>
  asText(value)
    .replace(/[０-９]/g, (digit) => String(digit.charCodeAt(0) - 0xff10))
    .replace(/[ｘＸ]/g, 'X')
    .replace(/[\s\p{Cf}-]+/gu, '')
    .toUpperCase()
