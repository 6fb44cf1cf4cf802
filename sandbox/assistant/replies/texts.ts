/*
 * Holds sample replies in Chinese and English, one pair for each kind of content a chat has to
 * render, and turns them into demos. All texts are built when the module loads, including those
 * that call the location and widget helpers. A demo then says one of its two finished texts,
 * whichever the turn's language asks for. Some samples are also embedded in the long essays, so a
 * change here shows up there.
 */
import { location } from '../history/markers.ts'
import type { Demo } from './demo.ts'
import { barsWidget } from './widget.ts'

/**
 * Backticks within the text are escaped because it is a template literal itself. The indented
 * items are there to show a list nested in another.
 */
export const formattedZh = `## 周末出行清单

先定大方向，再补细节。**路线**和**天气**最影响体验，*餐厅*可以边走边看。

### 出发前
1. 看一眼天气，最高温超过 32°C 就改成早上走
2. 给相机和充电宝充满电
   - 备用电池放侧袋
   - 数据线只带一根 \`USB-C\`
3. 把离线地图下好

### 带什么
- [x] 水壶
- [x] 防晒
- [ ] 薄外套（山上风大）

> 走得慢一点，看到的就多一点。

---

路线可以参考[公园的官方页面](https://example.org/park)，~~旧版路线图~~已经过期。`

export const formattedEn = `## A plan for the weekend

Settle the big things first. **Route** and **weather** matter most; *lunch* can wait until you are there.

### Before you leave
1. Check the forecast; above 32 °C, start early
2. Charge the camera and the power bank
   - Spare battery in the side pocket
   - One cable is enough: \`USB-C\`
3. Download the offline map

### What to bring
- [x] Water
- [x] Sunscreen
- [ ] A light jacket (it is windy up there)

> Go a little slower and you will see a little more.

---

The [park's own page](https://example.org/park) has the route; the ~~old map~~ is out of date.`

/**
 * In the sample the order is sound even if load settles at once: a finally callback runs in a
 * later microtask, so set comes before delete. Deleting on failure too is what makes the last
 * sentence about trying again true.
 */
export const codeZh = `下面这个函数把同一时刻的多次请求合并成一次：

\`\`\`ts
const inFlight = new Map<string, Promise<unknown>>()

/** 同一个 key 正在请求时，后来的人等同一个结果。 */
export function once<T>(key: string, load: () => Promise<T>): Promise<T> {
  const running = inFlight.get(key) as Promise<T> | undefined
  if (running) return running
  const result = load().finally(() => inFlight.delete(key))
  inFlight.set(key, result)
  return result
}
\`\`\`

用法很简单，\`once('user:42', () => fetchUser(42))\`。装依赖并跑测试：

\`\`\`bash
npm install
npm test -- --run once
\`\`\`

失败的请求不会留在表里，所以下一次会重新发出。`

export const codeEn = `This function merges requests that are made at the same moment:

\`\`\`ts
const inFlight = new Map<string, Promise<unknown>>()

/** While a key is being loaded, everybody else waits for the same result. */
export function once<T>(key: string, load: () => Promise<T>): Promise<T> {
  const running = inFlight.get(key) as Promise<T> | undefined
  if (running) return running
  const result = load().finally(() => inFlight.delete(key))
  inFlight.set(key, result)
  return result
}
\`\`\`

Call it as \`once('user:42', () => fetchUser(42))\`. To install and test:

\`\`\`bash
npm install
npm test -- --run once
\`\`\`

A failed request leaves nothing behind, so the next call tries again.`

/**
 * The second row sets the alignment: a colon at the right for numbers, colons on both sides for
 * the centred column. Each row needs the same five cells.
 */
export const tableZh = `三种存储方式放在一起看：

| 方式 | 容量 | 读取 | 离线可用 | 适合 |
|---|---:|---:|:---:|---|
| 内存 | 几十 MB | < 1 ms | 否 | 当前页面的状态 |
| 键值存储 | 5 MB | 1–2 ms | 是 | 设置和草稿 |
| 索引数据库 | 数百 MB | 5–20 ms | 是 | 历史消息、图片 |

结论：**草稿放键值存储，历史放索引数据库**，内存里只留眼前这一屏。`

export const tableEn = `Three ways to keep data, side by side:

| Where | Room | Read | Offline | Good for |
|---|---:|---:|:---:|---|
| Memory | tens of MB | < 1 ms | no | the state of one page |
| Key-value store | 5 MB | 1–2 ms | yes | settings and drafts |
| Indexed database | hundreds of MB | 5–20 ms | yes | history, pictures |

So: **drafts into the key-value store, history into the indexed database**, and only the current screen in memory.`

/**
 * Backslashes are doubled, since a template literal would turn a single one before "frac" into a
 * form feed. A dollar sign is plain text unless a brace follows. The figures hold: 1.0035 to the
 * power of 240 is about 2.31297, so M = 2100 × 2.31297 / 1.31297 ≈ 3699.42. The interest uses the
 * unrounded M; 240 × 3699.42 would give 287,860.80.
 */
export const formulaZh = `每月等额还款是这样算的。贷款 $P$，月利率 $r$，共 $n$ 期：

$$
M = P \\cdot \\frac{r(1+r)^n}{(1+r)^n - 1}
$$

代入 $P = 600000$、$r = 0.0035$、$n = 240$，得到 $M \\approx 3699.42$ 元。总利息是

$$
\\sum_{k=1}^{n} M - P = nM - P \\approx 287862
$$`

export const formulaEn = `An equal monthly payment comes from the loan $P$, the monthly rate $r$ and the number of months $n$:

$$
M = P \\cdot \\frac{r(1+r)^n}{(1+r)^n - 1}
$$

With $P = 600000$, $r = 0.0035$ and $n = 240$ that is $M \\approx 3699.42$. The interest adds up to

$$
\\sum_{k=1}^{n} M - P = nM - P \\approx 287862
$$`

/**
 * The last edge leads back to the phone, so the chart contains a loop. Shape comes from the
 * brackets: square for a box, round for a rounded one, braces for a decision.
 */
const diagramZh = `一条消息从手机到电脑要走这几步：

\`\`\`mermaid
flowchart LR
  A[手机] -->|加密| B(中继)
  B --> C{电脑在线?}
  C -->|是| D[助理开始处理]
  C -->|否| E[手机上保留草稿]
  D -->|逐字返回| A
\`\`\`

中继只转发密文，看不到内容。`

const diagramEn = `A message takes these steps from the phone to the computer:

\`\`\`mermaid
flowchart LR
  A[Phone] -->|encrypted| B(Relay)
  B --> C{Computer online?}
  C -->|yes| D[Assistant starts]
  C -->|no| E[Draft stays on the phone]
  D -->|word by word| A
\`\`\`

The relay passes cipher text on and can't read it.`

/**
 * Latitude comes first, then longitude. Both languages give the same point and differ in the name
 * and address alone.
 */
const placeZh = `断桥在西湖的东北角，傍晚人会少一些：

${location(30.25866, 120.15102, '断桥残雪', '杭州市西湖区北山街')}

从地铁龙翔桥站走过去大约 20 分钟。`

const placeEn = `The Broken Bridge is at the north-east corner of West Lake, quieter towards the evening:

${location(30.25866, 120.15102, 'Broken Bridge', 'Beishan Street, West Lake, Hangzhou')}

It is a walk of 20 minutes from Longxiangqiao station.`

/** A reply that consists of words alone. */
const textDemo = (words: RegExp, zh: Demo['zh'], en: Demo['en'], textZh: string, textEn: string): Demo => ({
  words,
  zh,
  en,
  // Both texts exist already; the turn just chooses between them. What the user typed beyond the
  // matching word has no influence.
  play: (turn) => turn.say(turn.text(textZh, textEn)),
})

/**
 * The page demo hands over four names because barsWidget pairs them by position with four fixed
 * times; a missing one would appear as "undefined". The widths are ms / 5 percent, so 480 ms fills
 * 96% and 35 ms fills 7%.
 */
export const textDemos: Demo[] = [
  textDemo(
    /排版|格式|\bformat/i,
    ['排版', '标题、列表、引用'],
    ['format', 'headings, lists, a quote'],
    formattedZh,
    formattedEn,
  ),
  textDemo(/代码|\bcode\b/i, ['代码', '带高亮的代码块'], ['code', 'blocks of code'], codeZh, codeEn),
  textDemo(/表格|\btable\b/i, ['表格', '一张对比表'], ['table', 'a comparison'], tableZh, tableEn),
  textDemo(
    /公式|formula|\bmath\b/i,
    ['公式', '行内和整行的公式'],
    ['formula', 'in a line and on its own'],
    formulaZh,
    formulaEn,
  ),
  textDemo(
    /流程图|图表|diagram|chart/i,
    ['流程图', '一张图'],
    ['diagram', 'a flow chart'],
    diagramZh,
    diagramEn,
  ),
  textDemo(
    /小页面|\bpage\b/i,
    ['小页面', '边写边出现'],
    ['page', 'one that grows as it is written'],
    `搜索一步步快起来：

${barsWidget('搜索用时', ['原来', '加索引', '加缓存', '预读'])}

最大的一步是加索引。`,
    `The search got faster step by step:

${barsWidget('Search time', ['Before', 'With an index', 'With a cache', 'Read ahead'])}

The index helped most.`,
  ),
  textDemo(
    /地点|位置|\bplace\b|location/i,
    ['地点', '一张位置卡片'],
    ['place', 'a card with a location'],
    placeZh,
    placeEn,
  ),
]
