/** A number of China in the groups that people read it in; any other as it is. */
export function formatPhoneNumber(digits: string) {
  if (/^1\d{10}$/.test(digits)) return digits.replace(/^(...)(....)/, '$1 $2 ')
  if (/^0\d{9,11}$/.test(digits)) return digits.replace(/^(010|02\d|....)/, '$1-')
  return digits
}
