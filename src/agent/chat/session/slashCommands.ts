/** Something that the conversation does by itself when it is typed. */
export interface SlashCommand {
  cmd: string
  desc: string
}

/** A command that a skill of the computer brings; it goes to the assistant as text. */
export interface SkillCommand extends SlashCommand {
  skill: string
}

/**
 * This entry and /balance are shared by both lists below, so a change of their wording shows in
 * each.
 */
const help: SlashCommand = { cmd: '/help', desc: '查看可用命令' }
const balance: SlashCommand = { cmd: '/balance', desc: '查看官方账号积分余额与消耗（需登录）' }

export const slashCommandsCode: readonly SlashCommand[] = [
  help,
  { cmd: '/stop', desc: '停止当前对话（与停止按钮 / Esc 相同）' },
  { cmd: '/new', desc: '开始新会话' },
  { cmd: '/model', desc: '选择或切换模型' },
  { cmd: '/image', desc: '附加图片' },
  { cmd: '/review', desc: '评审当前改动（不修改文件）' },
  { cmd: '/compact', desc: '立即压缩上下文，腾出空间' },
  balance,
]

/**
 * It differs from the list above in more than wording: /image, /review and /compact are absent,
 * while /status and /whoami exist only here.
 */
const slashCommandsWorkspace: readonly SlashCommand[] = [
  help,
  { cmd: '/new', desc: '开始新对话（旧对话留在电脑上）' },
  { cmd: '/stop', desc: '停止当前对话（真停；排队中的消息保留，下次开口时一起带上）' },
  { cmd: '/model', desc: '按编号切换模型,例:/model 2' },
  { cmd: '/status', desc: '查看当前模型与状态' },
  balance,
  { cmd: '/whoami', desc: '查看你的发送者身份（通道内）' },
]

/**
 * The workspace is checked first, so isColleague makes no difference there. Elsewhere a colleague
 * gets the code list without /new. That filtered list is a new array on each call, whereas the
 * other two cases return the shared constants.
 */
export function slashCommandsOf({
  isWorkspace,
  isColleague,
}: {
  isWorkspace: boolean
  isColleague: boolean
}) {
  if (isWorkspace) return slashCommandsWorkspace
  return isColleague ? slashCommandsCode.filter(({ cmd }) => cmd !== '/new') : slashCommandsCode
}

export interface SlashMenu {
  commands: readonly SlashCommand[]
  skills: readonly SkillCommand[]
  /** Commands of skills that show once more is typed. */
  hiddenSkills: number
}

/**
 * This limit holds only while the text is a bare "/". A skill with five commands then shows its
 * first two and adds three to hiddenSkills; with "/a" typed, every match shows.
 */
const shownPerSkill = 2
/**
 * While a run goes on, the menu opens only for these beginnings of /stop; "/n" gives undefined.
 */
const whileRunning = ['/', '/s', '/st', '/sto', '/stop']

/** What to offer for a text that begins like a command; nothing when it doesn't. */
export function slashMenu(
  text: string,
  {
    commands,
    skills,
    running,
  }: { commands: readonly SlashCommand[]; skills: readonly SkillCommand[]; running: boolean },
): SlashMenu | undefined {
  // Leading space and case don't matter, but a trailing space is kept. "/model 2" therefore fails
  // the pattern below, and the menu goes away once an argument begins.
  const query = text.trimStart().toLowerCase()
  // Letters and digits of any script are accepted, so skill commands with Chinese names match too.
  if (!/^\/[\p{L}\p{N}-]*$/u.test(query) || (running && !whileRunning.includes(query))) return undefined
  const begins = ({ cmd }: SlashCommand) => cmd.toLowerCase().startsWith(query)
  // Skills are left out during a run, which also makes hiddenSkills 0.
  const matching = running ? [] : skills.filter(begins)
  const counts = new Map<string, number>()
  // The callback counts as it filters, so the order of the skills decides which commands of a
  // skill are shown first.
  const shown = matching.filter(({ skill }) => {
    const count = (counts.get(skill) ?? 0) + 1
    counts.set(skill, count)
    return query !== '/' || count <= shownPerSkill
  })
  return { commands: commands.filter(begins), skills: shown, hiddenSkills: matching.length - shown.length }
}

/**
 * The paragraphs are parted by blank lines, while the numbered steps are joined by single line
 * breaks so that they stay one list.
 */
export const reviewPrompt = () =>
  [
    'Review the current uncommitted changes in this workspace for problems — do NOT modify any files, this is a review only.',
    [
      '1. Run `git status` and `git diff` to see what changed. If there are no uncommitted changes, review the files edited most recently in this conversation instead.',
      '2. Read enough surrounding code to judge each change in context.',
      "3. Look for: correctness bugs, unhandled edge cases, security issues, race conditions, and deviations from the project's existing conventions.",
    ].join('\n'),
    "Report findings grouped by severity (Critical / High / Medium / Low). For each: the file:line, what's wrong and how it manifests, and a concrete fix. If nothing is wrong, say so plainly. End with a one-line verdict.",
  ].join('\n\n')
