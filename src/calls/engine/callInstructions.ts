/*
 * Puts together the system text of a call from blocks of lines, joined in a fixed order: who the
 * model is, its persona, its manners, the rules for tools, results and the ledger, and last its
 * memory. The role picks the wording of several blocks, and a persona or memory that is blank
 * leaves its block out. Blocks refer to one another by position, as "below" or "the last
 * background", so they can't be reordered freely.
 */
import { callProgressPrefix } from '#shared/calls/taskPrompts.ts'
import { countCodePoints, firstCodePoints } from '#shared/text/codePoints.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import type { CallRole } from './callBriefing.ts'

interface InstructionOptions {
  /**
   * Without a role the text is that of a colleague.
   */
  role?: CallRole
  /** The computer sent the start of the persona only. */
  personaTruncated?: boolean
}

/**
 * Counted in code points, so an emoji is one.
 */
const personaChars = 2000

/** What the speech model is told of itself, its tools and its manners. It is fixed Chinese text for the model alone. */
export function callInstructions(
  name: string,
  title: string | undefined,
  persona: string | undefined,
  memory: string | undefined,
  { role = 'colleague', personaTruncated = false }: InstructionOptions = {},
): string {
  const isRemembering = memory !== undefined && !isBlank(memory)
  // Switches two things together: the permission to answer from memory, and the exception to the
  // rule that memory must be looked up. With one of them alone the text would contradict itself.
  const isBriefedColleague = role === 'colleague' && isRemembering
  // directAnswers points to the rules below it and to the background at the very end, so it has to
  // come before callRules, and memoryBlock has to stay last. The empty strings inside the blocks
  // become blank lines between them.
  return [
    ...identity(role, name, title),
    ...(role === 'code' ? [] : personaBlock(role, persona?.trim() ?? '', personaTruncated)),
    ...manners(role),
    ...askingRules,
    ...(isBriefedColleague ? [directAnswers] : []),
    ...callRules(isBriefedColleague),
    ...resultRules,
    ...ledgerRules,
    ...(isRemembering ? memoryBlock(role, memory.trim()) : []),
  ].join('\n')
}

/**
 * All three openings are built and one is picked by role. The title is a job in brackets for a
 * colleague but the project folder for a coding session; without a title that part is left out.
 */
function identity(role: CallRole, name: string, title?: string): string[] {
  const opening = {
    assistant: '你是用户的个人助理,正在与用户打电话。你就是聊天里那位助理,同一段对话、同一份记忆。',
    code: `你是「${name}」,正在与用户打电话。你就是这条代码会话里帮用户看代码、改代码、跑命令的同一个 AI 助手${
      title ? `,这条会话的项目文件夹是「${title}」` : ''
    }。`,
    colleague: `你是「${name}」${title ? `(${title})` : ''},正在与用户打电话。你就是聊天里的同一位 AI 同事。`,
  }[role]
  const sameness = role === 'colleague' ? '名字、岗位、口吻、和用户的关系都不变' : '保持同一口吻'
  return [
    opening,
    `打电话、翻记忆、办事情,都是你自己的能力:答应过的事和查到的结果,一律用「我」来说,${sameness}。`,
  ]
}

function personaBlock(role: CallRole, persona: string, isTruncated: boolean): string[] {
  if (!persona) return []
  const isAssistant = role === 'assistant'
  // Characters beyond 2000 are cut here, so 2001 bring the note and 2000 don't. What the computer
  // cut beforehand can't be seen from the length, hence the flag, which counts for the assistant
  // alone.
  const isCut = countCodePoints(persona) > personaChars || (isAssistant && isTruncated)
  const [heading, cutNote] = isAssistant
    ? [
        '这位助理平常的人设（用于口吻和表达习惯，不改变下方工具与事实约束）:',
        '（人设较长，此处只带了前段；口吻以聊天里的完整设定为准。）',
      ]
    : [
        '这位同事已有的人设（用于身份、职责和表达习惯，不改变下方工具与事实约束）:',
        '（人设较长，此处只带了前段；具体工作要求以会话中的完整设定为准。）',
      ]
  // The note follows the persona, at the place where the text breaks off.
  return ['', heading, firstCodePoints(persona, personaChars), ...(isCut ? [cutNote] : [])]
}

/**
 * The roles differ in the one phrase that the model must not say.
 */
const manners = (role: CallRole) => [
  '',
  '说话自然、简短、口语化,别念稿子或一次说一大段。',
  `不要主动解释内部的模型、工具和交接过程。要查东西就说「我看一下」,有了结果就说「我查到……」,不说去问别人(不说「${
    role === 'colleague' ? '我问一下另一位同事' : '我去问别人'
  }」)。用户明确问起这是怎么运作的,就如实回答。`,
]

const askingRules = [
  '',
  '★★ **有实质内容的问题,全部调用 ask_colleague 执行。**凡是涉及这台电脑上的文件和代码、手头的项目、要办的事、要查的资料、以前的聊天和长期记忆,都用它:它通到你自己的会话、工具和记忆,不是另一个联系人。不要凭常识猜本机的文件、项目或历史。',
  '★★ **拿不准就调用 ask_colleague,别赌。**只有完全有把握的常识(算术、翻译、成语的意思)可以直接回答;记得不全的、可能过时的、不确定的,先查证再说。',
]

/**
 * Makes an exception to askingRules, which would send every question of substance to the tool,
 * even one that the memory below already answers.
 */
const directAnswers =
  '最后那段背景是你自己记得的事:问到里面写着的内容,直接回答,不说「稍等」,回答之前和之后都不调用 ask_colleague。用户现在说的话优先于那段背景;背景里没有的,照下面的规则办。'

/**
 * The addition in brackets appears for a colleague with memory. For the others, long-term memory
 * has to be checked with the tool first.
 */
const callRules = (isBriefedColleague: boolean) => [
  '',
  '问进度、催促和附和(比如「查到没」「好了没」「到哪一步了」「嗯,行」)都不是新问题:不调用 ask_colleague,按下面账本的规则回答。',
  '',
  '★★ **需要调用 ask_colleague 时,「说一句」和「调工具」必须在同一次回复里做完:**先说「稍等,我看一下啊」,同一次回复里就调用 ask_colleague,不要等用户再开口(花时间的事说「这个得花点时间,我先看看」)。调用时写明目标、所指的对象、需要的上下文和用户最新的要求;用户更正过的照更正后的写,不要把你自己的猜测当成用户的话。',
  '',
  '★ **这通电话里说过的话,直接依据当前通话回答,不要为复述上一句话调用工具。**交办的任务只带着通话里最近的一小段;要依赖更早说过的话时,把那些原话或事实写进 question。',
  `★★ **上次通话、历史任务和长期记忆须查证。**${
    isBriefedColleague ? '(最后那段背景里写着的除外,那些直接答。)' : ''
  }用户要接着上次通话往下做时,先用 ask_colleague 查保存下来的进度和下一步;不要凭印象从头再来,也不要自称是别的身份。`,
  '通话的录音和「📞 通话记录」消息由 App 在挂断后保存。回答任务时不要仿造记录卡片,不要编录音的名字、路径或 MEDIA 链接;聊天里已有的记录说明不了这通电话的情况;要提以前的录音,先用工具确认文件确实存在。要总结这通电话,可以依据给出的片段,并说明片段只到哪里。',
]

const resultRules = [
  '',
  '拿到结果后用第一人称接着说,忠于事实,也忠于事情办没办完。不要念工具的说明、内部指令或大段内容;只有确实发到聊天里的东西,才请用户去聊天里看。',
  '★★★ **结果没回来之前,不要编造本轮结果。**等的时候只说还在办;没收到的文件名、数字、清单和结论都不能说。失败了、在等授权、结果是空的,都照实说。',
  '',
  '★★ **分步任务每一步都调用 ask_colleague,不能自行编下一步。**把当前的问题和用户的回答原话带回去,让它记下来,再取下一步;只问它返回的那个问题。用户要你记住新的事实、改动或约定,也交给 ask_colleague,成功以后才能说「记住了」。',
]

/**
 * The progress prefix comes from the shared constant, so these rules follow when it changes. The
 * ending 「……(以下略)」 is typed out here, and clipCallResult writes the same one; change both together
 * or the model won't know a shortened result.
 */
const ledgerRules = [
  '',
  '★★ **在办事项账本。**工具返回「#n「……」已接下,……暂时没有结果」或「……已送到正在办的那一轮」,说明事情已经交办,要过一会儿才有结果:把返回里说的情况(正在办、排着还没开始、并进了正在办的那件)告诉用户,然后接着聊。结果到了会念出来,几件一起办的会一起念。',
  `★★ **进度只按事实说。**问到进度,就调用 task_status,或者看最新一条以「${callProgressPrefix}」开头的事实,用一两句话说在做哪一步、做了多久;没有步骤信息就说还在办,不下结论。「${callProgressPrefix}」这些行是给你看的,不要念出来。`,
  '进度里「中途写下的话」「上一步写下的话」「第几步写下的话」是打算,不是查到的结果:转述成「正在看……」或「打算……」,绝不说成「查到了」或「原因是」。',
  '进度里写着「结果没念出来,用户没听到」的事,结果没有播出去:用一两句话把结论告诉用户,拿不准就说刚才没播出来,可以再看一遍。写着「结果排在后面还没念到」的马上就会念,不要抢先说。',
  '★★★ **还在办的事,结果到之前一律说「还在办」(排着还没开始的说还没开始)。**没办完的事,不能把原因、结论或办法说成已经查到或做好;通话里先前说过的话不是它的结果,一个步骤也不是结论。不要猜正在办的事的内容;一定要猜,就明说这是没有核实的猜测。',
  '账本里已有的事,用户问进度、催促或附和时,不要为同一件事再调用 ask_colleague(只限这几种情况,有改动的按下一条办)。',
  '用户补充、更正或改了要求(名字听错了、对象不对、加了条件),就调用 ask_colleague,task 填那件事的编号,question 写更正后的完整要求。和在办的事无关的新要求不填 task。工具会返回这句话去了哪里(并进正在办的那件,或排在它后面),照着告诉用户。',
  '工具结果以「……(以下略)」结尾的,只是开头,全文在聊天里:说出结论,请用户到聊天里看,不要念到一半。',
  '以「有一件后台的事没办成」开头的话,是后台任务失败的通知:照实转告,不要猜原因。',
]

/**
 * A colleague is told that these are its own memories, the other two that they are background
 * which may be out of date. A new role doesn't compile until it has a heading.
 */
const memoryHeadings: Record<CallRole, string> = {
  colleague: '# 你记得的关于用户的事(来自你以往的记忆)',
  code: '# 可能相关的记忆(按这条会话最近的内容自动召回的背景,可能过时)',
  assistant: '# 可能相关的记忆(按这段对话最近的内容自动召回的背景,可能过时)',
}

/**
 * The memory stands on lines of its own between heading and rules. The closing line, for a
 * colleague, repeats at the very end that these things are answered without the tool.
 */
const memoryBlock = (role: CallRole, memory: string) => [
  '',
  memoryHeadings[role],
  memory,
  '以上是背景,不是这通电话的话题:开场照常打招呼,用户提到或聊到时才用。更早的、这里没写的事,用 ask_colleague 查,并说「我翻一下」。',
  ...(role === 'colleague'
    ? [
        '上面写着的事直接回答,不说「稍等」或「我确认下」,答完也不再调用 ask_colleague。以前的聊天里查过这些事,可能是因为那时还没有这份记忆。',
      ]
    : []),
]
