const section = (n: number) => `## ${n}. 怎样把第 ${n} 个接口做快

先量一量，再动手。**第 ${n} 个接口**平均要 ${120 + n * 3} ms，其中 \`render()\` 占了大半，剩下的花在 [连接池](https://example.org/pool/${n}) 上。If the pool is empty, the request waits in line, and *nobody* sees why.

1. 打开慢查询日志，记下超过 ${n * 10} ms 的语句
2. 给 \`orders_${n}\` 加索引
   - 先在副本上试
   - 看一眼写入有没有变慢
3. 重新跑一遍压测

| 方案 | 平均 | 峰值 | 内存 |
|---|---:|---:|---:|
| 现在 | ${120 + n} ms | ${480 + n} ms | 96 MB |
| 加缓存 | ${30 + n} ms | ${95 + n} ms | 128 MB |
| 改写查询 | ${22 + n} ms | ${60 + n} ms | 97 MB |

\`\`\`ts
export async function load${n}(id: string): Promise<Order> {
  const known = cache.get(id)
  if (known) return known
  const order = await db.orders.find((row) => row.id === id && row.year === ${2000 + n})
  cache.set(id, order) // 留十分钟
  return order
}
\`\`\`

等待时间可以这样估算，其中 $\\lambda_{${n}}$ 是每秒请求数：

$$
W_{${n}} = \\frac{\\lambda_{${n}}}{\\mu (\\mu - \\lambda_{${n}})} + \\sum_{k=1}^{${n}} \\frac{1}{k^2}
$$

> 平均值会骗人，看第 95 百分位。

`

/** A reply with everything that a long answer holds, of so many characters. */
export function longReply(length: number): string {
  let text = ''
  for (let n = 1; text.length < length; n++) text += section(n)
  return text.slice(0, length)
}
