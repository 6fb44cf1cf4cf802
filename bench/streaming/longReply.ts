export const reply = (n: number) => `## ${n}. 怎样把第 ${n} 个接口做快

先量一量，再动手。**第 ${n} 个接口**平均要 ${120 + n * 3} ms，其中 \`render()\` 占了大半，剩下的花在[连接池](https://example.org/pool/${n})上。池子空了的时候请求只能排队，而排队的时间不会出现在任何一张图里，所以大家总以为是数据库慢。把这两段时间分开记，原因往往自己就浮出来了。

If the pool is empty, the request waits in line, and *nobody* sees why. Write down when a request asks for a connection and when it gets one; the difference is the part that no query plan will ever show you. On a busy evening it was ${n + 2} times the query itself.

接下来分三步走，每一步都能单独撤回：

1. 打开慢查询日志，记下超过 ${n * 10} ms 的语句，连同当时的并发数
2. 给 \`orders_${n}\` 加索引
   - 先在副本上试，看执行计划有没有真的用上它
   - 再看一眼写入有没有变慢
3. 重新跑一遍压测，用同一份流量，别用新的

改完之后的对比如下，三种做法都跑了十分钟：

| 方案 | 平均 | 峰值 | 内存 |
|---|---:|---:|---:|
| 现在 | ${120 + n} ms | ${480 + n} ms | 96 MB |
| 加缓存 | ${30 + n} ms | ${95 + n} ms | 128 MB |
| 改写查询 | ${22 + n} ms | ${60 + n} ms | 97 MB |

缓存本身不复杂，难的是决定什么时候让它失效。这里选了最简单的办法：写入之后直接删掉，下一次读的人负责补上。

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
W_{${n}} = \\frac{\\lambda_{${n}}}{\\mu (\\mu - \\lambda_{${n}})}
$$

> 平均值会骗人，看第 95 百分位。

`

/** A reply with everything that a long answer holds, of so many bytes. */
export function longReply(bytes: number): string {
  let text = ''
  for (let n = 1, left = bytes; left > 0; n++) {
    const next = reply(n)
    text += next
    left -= new TextEncoder().encode(next).length
  }
  return text
}
