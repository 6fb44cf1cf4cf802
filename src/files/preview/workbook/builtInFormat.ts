/**
 * The formats that workbooks name by a number only, as Chinese programs show them. Amounts go without a currency: it
 * would be that of each reader's country.
 */
const numbersOf: Readonly<Record<string, readonly number[]>> = {
  '0': [1],
  '0.00': [2],
  '#,##0': [3, 5, 6, 37, 38, 41, 42],
  '#,##0.00': [4, 7, 8, 39, 40, 43, 44],
  '0%': [9],
  '0.00%': [10],
  '0.00E+00': [11],
  '# ?/?': [12],
  '# ??/??': [13],
  'yyyy/m/d': [14, 30],
  'd-mmm-yy': [15],
  'd-mmm': [16],
  'mmm-yy': [17],
  'h:mm AM/PM': [18],
  'h:mm:ss AM/PM': [19],
  'h:mm': [20],
  'h:mm:ss': [21],
  'yyyy/m/d h:mm': [22],
  yyyy年m月: [27, 36, 50, 52, 57],
  m月d日: [28, 29, 51, 53, 54, 58],
  yyyy年m月d日: [31],
  h时mm分: [32],
  h时mm分ss秒: [33],
  '上午/下午h时mm分': [34, 55],
  '上午/下午h时mm分ss秒': [35, 56],
  'mm:ss': [45],
  '[h]:mm:ss': [46],
  'mm:ss.0': [47],
  '##0.0E+0': [48],
}

export const builtInFormat = (number: number) =>
  Object.keys(numbersOf).find((code) => numbersOf[code]!.includes(number))
