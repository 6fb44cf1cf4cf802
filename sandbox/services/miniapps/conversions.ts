/** `from` times `factor`, and `plus` on top, is `to`. */
interface Conversion {
  /**
   * Follows `convert-` in the app's id, so it must differ from row to row.
   */
  id: string
  name: string
  from: string
  to: string
  /**
   * How much `to` grows with each `from`: 5.08 cm times 1 / 2.54 is 2 inches.
   */
  factor: number
  /**
   * Added after multiplying, for scales whose zeros differ: 100 °C times 1.8 is 180, and 32 more
   * is 212 °F.
   */
  plus?: number
}

/**
 * Spreading false adds nothing, so a row without `plus` lacks the key instead of holding
 * undefined.
 */
const row = (
  id: string,
  name: string,
  from: string,
  to: string,
  factor: number,
  plus?: number,
): Conversion => ({
  ...{ id, name, from, to, factor },
  ...(plus !== undefined && { plus }),
})

/**
 * Converters are listed in this order. Factors lead from the first unit to the second: 2000 square
 * metres times 3 / 2000 are 3 亩.
 */
export const conversions: readonly Conversion[] = [
  row('inch', '英寸换算', '厘米', '英寸', 1 / 2.54),
  row('foot', '英尺换算', '米', '英尺', 1 / 0.3048),
  row('mile', '英里换算', '公里', '英里', 1 / 1.609344),
  row('sea-mile', '海里换算', '公里', '海里', 1 / 1.852),
  row('li', '华里换算', '公里', '里', 2),
  row('chi', '市尺换算', '米', '尺', 3),
  row('pound', '磅换算', '公斤', '磅', 1 / 0.45359237),
  row('ounce', '盎司换算', '克', '盎司', 1 / 28.349523125),
  row('jin', '市斤换算', '公斤', '斤', 2),
  row('liang', '市两换算', '克', '两', 1 / 50),
  row('carat', '克拉换算', '克', '克拉', 5),
  row('gallon', '加仑换算', '升', '美制加仑', 1 / 3.785411784),
  row('pint', '品脱换算', '升', '英制品脱', 1 / 0.56826125),
  row('cup', '量杯换算', '毫升', '杯', 1 / 240),
  row('spoon', '汤匙换算', '毫升', '汤匙', 1 / 15),
  row('mu', '亩换算', '平方米', '亩', 3 / 2000),
  row('acre', '英亩换算', '公顷', '英亩', 2.4710538147),
  row('ping', '坪换算', '平方米', '坪', 0.3025),
  row('fahrenheit', '华氏换算', '摄氏度', '华氏度', 1.8, 32),
  row('kelvin', '开氏换算', '摄氏度', '开尔文', 1, 273.15),
  row('calorie', '卡路里换算', '千焦', '千卡', 1 / 4.184),
  row('kwh', '度电换算', '兆焦', '度', 1 / 3.6),
  row('horse', '马力换算', '千瓦', '马力', 1 / 0.73549875),
  row('bar', '气压换算', '千帕', '巴', 0.01),
  row('psi', '胎压换算', '巴', '磅每平方英寸', 14.503773773),
  row('mercury', '血压换算', '千帕', '毫米汞柱', 7.5006157585),
  row('knot', '航速换算', '公里每小时', '节', 1 / 1.852),
  row('mach', '音速换算', '米每秒', '马赫', 1 / 340.29),
  row('mpg', '时速换算', '公里每小时', '英里每小时', 1 / 1.609344),
  row('mebibyte', '容量换算', '兆字节', 'MiB', 1e6 / 2 ** 20),
  row('degree', '角度换算', '度', '弧度', Math.PI / 180),
  row('hour', '工时换算', '小时', '工作日', 1 / 8),
]
