interface ToolGlyph {
  glyph: string
  /** To be translated. */
  verb: string
}

/**
 * A row does more than decorate: OperationCard treats a map_ tool as one only if it has a row
 * here. The name mcp__ is a prefix that toolGlyphOf asks for, so renaming that row would leave the
 * tools of extensions without a glyph and verb.
 */
const rows: readonly (readonly [name: string, glyph: string, verb: string])[] = [
  ['read_file', '📖', '读取'],
  ['edit_file', '✏️', '编辑'],
  ['multi_edit', '✏️', '编辑'],
  ['write_file', '📝', '写入'],
  ['bash', '⌨️', '运行'],
  ['grep', '🔎', '搜索'],
  ['glob', '🔎', '查找'],
  ['list_directory', '📂', '目录'],
  ['web_fetch', '🌐', '抓取'],
  ['web_search', '🌐', '搜索'],
  ['lsp', '🔧', '代码'],
  ['use_skill', '🧩', '技能'],
  ['screenshot', '📷', '截图'],
  ['browser', '🌐', '浏览器'],
  ['computer', '🖥️', '电脑'],
  ['check_tasks', '📋', '任务'],
  ['cancel_task', '✖', '任务'],
  ['get_task_result', '📋', '任务结果'],
  ['send_agent_message', '📨', '补充消息'],
  ['followup_agent', '🤖', '续派子代理'],
  ['list_agents', '👥', '子智能体'],
  ['wait_agents', '⏳', '等待子智能体'],
  ['interrupt_agent', '⏹', '中断子智能体'],
  ['close_agent', '✖', '关闭子智能体'],
  ['memory_write', '💾', '记住'],
  ['memory_read', '💾', '回忆'],
  ['memory_delete', '🗑️', '忘记'],
  ['save_skill', '🧩', '学技能'],
  ['search_history', '🕘', '翻记录'],
  ['read_conversation', '🕘', '看对话'],
  ['schedule_task', '⏰', '定时'],
  ['send_to_channel', '📨', '发消息'],
  ['show_widget', '🎨', '卡片'],
  ['delegate_to_colleague', '📮', '派活'],
  ['check_colleague_progress', '📋', '看委派'],
  ['list_colleagues', '👥', '同事'],
  ['ask_assistant', '🙋', '请示助理'],
  ['ask_user', '🙋', '提问'],
  ['message_colleague', '💬', '发同事消息'],
  ['map_geocode', '🗺️', '查地址'],
  ['map_reverse', '🗺️', '查这是哪'],
  ['map_search', '🗺️', '找地点'],
  ['map_place', '🗺️', '看地点详情'],
  ['map_suggest', '🗺️', '联想地名'],
  ['map_route', '🗺️', '查路线'],
  ['map_district', '🗺️', '查行政区划'],
  ['map_ip', '🗺️', 'IP 定位'],
  ['map_weather', '🗺️', '查天气'],
  ['map_traffic', '🗺️', '查路况'],
  ['map_convert', '🗺️', '转坐标'],
  ['mcp_search', '🔌', '找扩展'],
  ['mcp_inspect', '🔌', '看扩展'],
  ['mcp_call', '🔌', '用扩展'],
  ['mcp_manage', '📦', '装扩展'],
  ['mcp__', '🔌', '用扩展'],
  ['outbound_call_preference', '📞', '打电话要不要确认'],
]

/**
 * Being a Map, it finds nothing for a name such as constructor, which a plain object would
 * inherit. If a name stood in two rows, the later one would win.
 */
export const toolGlyphs: ReadonlyMap<string, ToolGlyph> = new Map(
  rows.map(([name, glyph, verb]) => [name, { glyph, verb }]),
)

/** How a tool is shown; the tools of extensions share one row. */
export const toolGlyphOf = (name: string) =>
  toolGlyphs.get(name) ?? (name.startsWith('mcp__') ? toolGlyphs.get('mcp__') : undefined)

/** Tools that work on the computer's files and command line. */
export const hudToolNames: ReadonlySet<string> = new Set([
  'bash',
  'run_shell_command',
  'read_file',
  'write_file',
  'edit_file',
  'multi_edit',
  'glob',
  'grep',
  'lsp',
])
