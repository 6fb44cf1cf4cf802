/** A value as one quoted cell. No text can act as a formula in the program that opens the table. */
export function attendanceCsvCell(value: string | number): string {
  if (typeof value === 'number' && !Number.isFinite(value)) {
    throw new RangeError('Invalid attendance CSV number')
  }
  const isFormula = typeof value === 'string' && /^\s*[=+@\t\r\n-]/.test(value)
  return `"${isFormula ? "'" : ''}${String(value).replaceAll('"', '""')}"`
}
