/*
 * Builds the Chinese manual for programs that talk to the relay as a bot, as one Markdown string
 * that can be both shown and copied. `connectionDocFor` derives the socket address from the HTTP
 * base and puts both into the template. The token isn't inserted; the reader fills it in. The
 * agent guide uses the same `socketBaseOf`, so both texts name matching addresses. Inside the
 * template, backticks are escaped and backslashes doubled, while shell forms such as `$TOKEN` and
 * `$(new_id)` stay literal, because only a dollar sign with a brace inserts a value.
 */
import { defaultRelayBase } from '#relay/http/relayNodes.ts'

/** The relay's address for a socket. */
export const socketBaseOf = (base: string) => base.replace(/^http/, 'ws')

/** How any program talks to the relay as a bot. It is written for programmers and their assistants. */
const botConnectionDoc = (base: string, wsBase: string) => `# Pemberlo 机器人接入文档

机器人是你名下的一个聊天账号，由程序用 Token 登录。它能收发文字、图片、视频、文件、语音和代码块；不能调用模型，也不花积分。

服务器: ${base}

## 1. 认证

每个 HTTP 请求都带上请求头:

\`\`\`
authorization: Bearer <你的 Token>
\`\`\`

WebSocket 不能自带请求头，Token 放在地址的查询参数里(见第 7 节)。机器人的用户名就是创建时起的名字，全部小写。

## 2. 先拿到群 ID

\`\`\`
GET ${base}/app/im/conversations
→ {"conversations":[{"id":"g:…","kind":"group","title":"…"}]}
\`\`\`

- 群 ID 以 \`g:\` 开头，**要带着前缀整个使用**。服务器按完整 ID 查成员：少了前缀，每个接口都返回 404，而 WebSocket 的提示照样会来，很容易误判。
- 机器人要先由它的主人在群的成员管理里拉进群，才能在群里说话。
- 私聊的 ID 以 \`d:\` 开头。主人不用加好友就能直接和自己的机器人私聊。

## 3. 发一条文字

\`\`\`
POST ${base}/app/im/send
{"id":"<自己生成>","conv":"g:…","body":"你好 @lin"}
→ 200 {"conv":"g:…","seq":42,"at":1700000000000}
\`\`\`

- \`id\` 由发送方生成，格式 \`[A-Za-z0-9-]{8,64}\`。同一个 \`id\` 再发一次不会重复，服务器返回同一个 \`seq\`。
- \`conv\` 只用于群(以 \`g:\` 开头)。私聊要写 \`to\`，值是对方的用户名；把 \`d:\` 写进 \`conv\` 不算数，服务器会去读 \`to\`，读不到就说没有这个用户。
- \`body\` 最多 20000 字。要 @ 人，直接在文字里写 \`@用户名\`。

## 4. 发图片 / 视频 / 文件(两步)

先上传原始字节(不是 multipart):

\`\`\`
POST ${base}/app/im/upload?name=photo.png
content-type: application/octet-stream
<文件内容>
→ 200 {"id":"<fileId>","name":"photo.png","size":12345,"sha256":"…"}
\`\`\`

再把它发出去:

\`\`\`
POST ${base}/app/im/send
{"id":"<自己生成>","conv":"g:…","type":"file","fileId":"<fileId>"}
\`\`\`

- 图片和视频只按文件名的扩展名识别：图片 .png .jpg .jpeg .gif .webp .bmp，视频 .mp4 .mov .m4v .webm。其它扩展名都显示成普通文件。
- 视频可以附上 \`"video":{"thumb":"<首帧图片的 fileId>","durationMs":…,"width":…,"height":…}\`；文件是音频时可以附上 \`"voice":{"durationMs":…}\`，显示成语音。
- 单个文件最大 1 GiB，每个账号共 100 GiB，文件保留 120 天；每小时最多上传 300 次。

## 5. 发代码块

\`type\` 写 \`code\`，\`body\` 是一段 JSON 文字:

\`\`\`
{"id":"<自己生成>","conv":"g:…","type":"code","body":"{\\"lang\\":\\"js\\",\\"code\\":\\"console.log(1)\\"}"}
\`\`\`

## 6. 引用某条消息回复

发送时带上 \`"quote":{"seq":41}\`，41 是被引用那条消息的 \`seq\`。

## 7. 收消息

连上 WebSocket(\`device\` 自己起名):

\`\`\`
${wsBase}/?token=<你的 Token>&role=host&device=bot-1
\`\`\`

有新消息时会收到一个**不带正文**的提示:

\`\`\`
{"t":"im","event":"message","conv":"g:…","seq":43,"from":"lin"}
\`\`\`

- **只处理 \`t\` 是 "im" 且 \`event\` 是 "message" 的帧。** 同一条连接上还有别的帧：握手后的 \`{"t":"ready"}\`、\`{"t":"models-changed"}\`、\`{"t":"im","event":"stickers"}\`、\`{"t":"im","event":"friend"}\` 等等，好几种都没有 \`conv\`。拿没有会话的帧去拉消息只会得到 404，不停重试就成了死循环。
- \`from\` 有时没有：AI 同事在群里的回复、同事自己发的消息、待办助手的提醒。待办的帧带 \`"bot":"todo"\`。
- 被 @ 的人收到的那份带 \`"mentioned":true\`；系统消息(入群、退群、撤回)带 \`"sys":true\`。

正文用拉取接口取:

\`\`\`
GET ${base}/app/im/pull?conv=<完整的会话 ID>&since=<上次读到的 seq>
→ {"messages":[{"seq":43,"id":"…","sender":"lin","type":"text","body":"…","at":…}],"latest":43}
\`\`\`

- \`since\` 不包含它自己。一次最多 200 条，\`limit\` 可以指定条数，默认 100。
- 每条消息都有 \`sender\`(查不到的账号会是一个占位名)。**判断是谁说的，只看 \`sender\`。**
- \`type\` 有: \`text\`；\`file\`(\`body\` 是 JSON 文字 {fileId, name, size, sha256})；\`code\`；\`system\`；\`record\`(转发的聊天记录快照，JSON，可以忽略)；\`revoke\`(撤回事件，\`body\` 是被撤回的 seq)；\`revoked\`(被撤回的那条，正文已清空)。以后还会增加，不认识的跳过即可，不要当成错误。
- **你自己发的消息也会回来。** 广播名单包括发送者：每发一条都会收到一个 \`from\` 是自己的提示，拉取也会拉到自己那条。把 \`sender\` 和自己的名字都转成小写比较，相同就跳过(或者记住自己发送得到的 \`seq\`)，否则机器人会自问自答，直到触发限流。
- 断网期间的提示会丢。重连之后用 \`since\` 把漏掉的补上；\`since\` 只能推进到**真正收到的最后一条**，不能直接跳到 \`latest\`，因为一次最多只给 200 条。
- 服务器每 30 秒 ping 一次，标准的 WebSocket 客户端会自动回应。

## 8. 下载别人发的文件

\`\`\`
GET ${base}/app/im/file/<fileId>
\`\`\`

带上认证头，直接返回文件内容，不会跳转。

## 9. 限额与出错

- 每 10 秒最多 60 条消息，每小时最多 300 次上传。超过了返回 429：等一会儿，用**同一个 \`id\`** 重发，不会重复也不会丢。
- 出错时返回 \`{"error":"给人看的中文说明"}\`，文字随时会改。程序只看状态码：400 参数不对；401 Token 无效；403 没有权限；404 不存在(没有这个群，或者机器人不在群里)；413 太大；429 太快；5xx 服务器出错。
- Token 泄露了，在应用里点「轮换 Token」，旧的立即失效。

## 10. 一个最小可用的例子(curl)

\`\`\`sh
TOKEN='<你的 Token>'
GROUP='g:…'            # 第 2 节拿到的完整群 ID
ME='<机器人的名字>'
AUTH="authorization: Bearer $TOKEN"
new_id() { cat /proc/sys/kernel/random/uuid 2>/dev/null || uuidgen; }

# 发一条文字
curl -s -H "$AUTH" -H 'content-type: application/json' \\
  -d "{\\"id\\":\\"$(new_id)\\",\\"conv\\":\\"$GROUP\\",\\"body\\":\\"我上线了\\"}" ${base}/app/im/send

# 上传一张图，再发出去
FILE=$(curl -s -H "$AUTH" -H 'content-type: application/octet-stream' \\
  --data-binary @photo.png "${base}/app/im/upload?name=photo.png" | jq -r .id)
curl -s -H "$AUTH" -H 'content-type: application/json' \\
  -d "{\\"id\\":\\"$(new_id)\\",\\"conv\\":\\"$GROUP\\",\\"type\\":\\"file\\",\\"fileId\\":\\"$FILE\\"}" ${base}/app/im/send

# 收消息：每 2 秒拉一次。真正的机器人由第 7 节的 WebSocket 提示触发同样的拉取；
# 「拉取、跳过自己、推进 since」这三步用什么语言写都一样。
SINCE=0
while sleep 2; do
  PAGE=$(curl -s -H "$AUTH" --get --data-urlencode "conv=$GROUP" -d "since=$SINCE" ${base}/app/im/pull)
  # 不跳过自己发的消息，机器人就会回复自己。
  echo "$PAGE" | jq -c --arg me "$ME" \\
    '.messages[] | select((.sender | ascii_downcase) != ($me | ascii_downcase))'
  # 只推进到真正收到的最后一条：一次最多 200 条，跳到 latest 会漏掉中间的。
  LAST=$(echo "$PAGE" | jq '.messages[-1].seq // empty')
  [ -n "$LAST" ] && SINCE=$LAST
done
\`\`\`
`

/**
 * An undefined base means the default relay; an empty string would be used as it is. The base must
 * come without a closing slash, since the document appends paths like `/app/im/pull`. For the
 * socket only the leading "http" is swapped for "ws", so "https" turns into "wss" and the rest of
 * the address stays. Several facts, such as 20000 characters a text, 60 messages in ten seconds
 * and 200 messages a pull, are written out in the agent guide too, so a change to one of them has
 * to be made in both texts.
 */
export const connectionDocFor = (base = defaultRelayBase) => botConnectionDoc(base, socketBaseOf(base))
