/*
 * Writes one long conversation in five blocks on a single Past, so each block continues on the
 * clock where the one before stopped. Text that did not come straight from the keyboard is wrapped
 * by the helpers of markers.ts before it is added. The welcome is pushed last and by hand, with
 * `now` as its time.
 */
import type { Computer } from '../../computer/computer.ts'
import { filesOf } from '../../computer/files.ts'
import { greeting } from '../replies/greeting.ts'
import { mainSessionId, type SessionTraits } from '../session.ts'
import {
  chatRecord,
  delegationReceipt,
  dictated,
  forwarded,
  location,
  queuedTogether,
  quoting,
  taskDone,
  taskFailed,
  withAttachments,
} from './markers.ts'
import { Past } from './past.ts'

const hour = 3_600_000
/**
 * Stays the same from run to run, unlike the ids of the other messages here, which Past counts up
 * as `main-1`, `main-2` and so on.
 */
export const welcomeId = 'workspace-welcome-v1'

/** The assistant's own conversation: days of small errands, and a welcome to the phone at their end. */
export function mainSession(computer: Computer, now: number): SessionTraits {
  const files = filesOf(computer)
  const budget = files.inHome('Documents/budget.csv')
  const report = files.inHome('Documents/周报.md')
  const hills = files.inHome('Pictures/hills.png')
  const by = computer.account.name
  // The gaps below add up to 2100 minutes and the 27 messages to about 11, so the talk ends some
  // 17 hours before `now`. Longer gaps have to stay within the 52 hours, or messages would be
  // dated after the welcome.
  const past = new Past('main', now - 52 * hour)

  // The reply rests on the numbers in the tool result: food falls from 1480 to 1350, hence 130,
  // and rent stays at 3200. The quote names '你' as speaker because it repeats the assistant's
  // words.
  past
    .user(withAttachments('看看这两个月的开销，哪里能省？', { files: [budget] }))
    .tools([['read_file', { path: budget }, 'month,rent,food\nJan,3200,1480\nFeb,3200,1350\n']])
    .reply('房租没变，吃饭二月少了 **130 元**。再往下省，先看外卖：一月有 11 单，二月 8 单。')
    .user(
      quoting(
        '你',
        '再往下省，先看外卖：一月有 11 单，二月 8 单。',
        '那就定个目标，三月不超过 5 单，月底提醒我',
      ),
    )
    .reply('记下了：三月外卖不超过 **5 单**，31 号晚上提醒你对一下账。')

  // Wrappers nest: the chat record becomes the body of the forwarded message, and the user's own
  // wish travels as its `note`.
  past
    .later(400)
    .user(
      forwarded({
        by,
        origin: '群「周末徒步」',
        sender: '阿远',
        body: chatRecord('周末徒步的聊天记录', [
          ['阿远', '周六八点断桥集合，走到宝石山'],
          ['小林', '我带水果，谁带垃圾袋？'],
          ['阿远', '下雨就改到周日'],
        ]),
        note: '帮我看看周六的天气，顺便把集合地点标出来',
      }),
    )
    .reply(
      `周六多云，18 到 25°C，下雨的可能性只有 10%，不用改期。集合地点在这里：\n\n${location(30.25866, 120.15102, '断桥残雪', '杭州市西湖区北山街')}\n\n垃圾袋还没有人认领，你可以带上。`,
    )
    .user(
      `我从这里出发，几点走合适？\n\n${location(30.24612, 120.16921, '龙翔桥地铁站', '杭州市上城区延安路')}`,
    )
    .reply('走路大约 20 分钟，**7:35** 出发就来得及。')

  // The three queued texts form one user message, and the reply answers them under the same
  // numbers. The delegation receipt also has the role `user`; only its text tells it apart.
  past
    .later(500)
    .user(queuedTogether('周报里把「离线重连」写到第一条', '顺便找一张山的照片当封面', '都弄好以后发我看看'))
    .reply(
      `三件事都做好了：\n\n1. 「离线重连」已经是第一条\n2. 封面用了傍晚的那张山\n3. 成品在下面\n\nMEDIA:${hills}\n\nMEDIA:${report}`,
    )
    .user(dictated('封面挺好看的就用这张吧周报发给小满让她再顺一遍'))
    .reply('好，封面定了，周报已经派给小满。')
    .user(delegationReceipt('小满：周报顺过一遍，三条都以结果开头，文件没有改名。'))
    .reply('小满改完了，可以直接发。')

  past
    .later(900)
    .user(withAttachments('这段视频里走廊的灯是不是在闪？', { videos: ['im:f-7c1e40 门店走廊.mp4'] }))
    .reply('是，第 4 秒和第 9 秒各闪了一下，都是靠近电梯的那盏。换灯管前先看看启辉器。')
    .user(
      withAttachments(
        forwarded({ by, origin: '私聊「小林」', sender: '小林', body: '[文件] 装修合同.pdf' }),
        { files: ['imfile:f-91ab02 装修合同.pdf'] },
      ),
    )
    .reply('合同我看了，付款节点写得清楚，只有一处要留意：**延期违约金没有上限**，建议补一句。')

  // Both task reports and the stop note begin with text that `previewOf` takes for a machine's, so
  // they get no line in the outline. The reply before the stop breaks off in mid-sentence because
  // the user ended that turn.
  past
    .later(300)
    .user(taskDone('bg-photos', '整理照片', '按年月分了文件夹，删掉 37 张重复的。'))
    .reply('照片理好了，重复的 37 张在回收站里，留了 30 天。')
    .user(taskFailed('备份相册到 NAS', 'mount -o username=backup,password=[credential omitted] 被拒绝'))
    .reply('备份没成功：NAS 拒绝了登录。密码可能改过，你在电脑上重新登录一次，我再接着传。')
    .user('先把上个月的传了')
    .reply('好，先传上个月的，')
    .user('[中断记录] 用户手动停止了这一轮。', { runStop: { reason: 'user-stop' } })

  // Bypasses `reply`, which would count up an id, use the clock of the past and add a model and
  // token usage.
  past.messages.push({
    id: welcomeId,
    role: 'assistant',
    content: [{ type: 'text', text: greeting(true) }],
    createdAt: now,
  })
  return {
    id: mainSessionId,
    world: 'workspace',
    title: '助理',
    cwd: computer.homeDir,
    messages: past.messages,
  }
}
