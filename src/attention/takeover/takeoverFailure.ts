/**
 * Gives whatever goes wrong in a takeover a code, and gives the codes words that a person can act
 * on. takeoverError attaches a code to an error, takeoverFailure recovers it from a caught value,
 * and browserTakeoverErrors supplies a title and guidance for it. The two constants at the end
 * hold general words that belong to no single code.
 */
export interface TakeoverFailure {
  code: string
  message: string
  /** Nobody knows what became of the last input: the page has to be looked at. */
  reconnectHint?: boolean
}

/**
 * The result is still an ordinary Error, so it can be thrown and keeps its stack.
 */
export const takeoverError = (code: string, message: string) => Object.assign(new Error(message), { code })

/**
 * Takes anything that was thrown. Without a code that is a string the failure counts as
 * transport_error; this covers a DOMException, whose code is a number, and values that are no
 * Error, which also get a general message. 'ended' becomes request_closed, so both share one entry
 * in the table. Other codes pass unchanged, even if the table lacks them.
 */
export function takeoverFailure(error: unknown): TakeoverFailure {
  const code = error instanceof Error && 'code' in error ? error.code : undefined
  return {
    code: typeof code !== 'string' ? 'transport_error' : code === 'ended' ? 'request_closed' : code,
    message: error instanceof Error ? error.message : '暂时无法读取，请稍后刷新',
  }
}

type Words = readonly [title: string, guidance: string]

/**
 * Shared by tab_closed and no_tab, since connecting again helps in neither case.
 */
const tabIsGone = '请返回任务重新发起接管；重新连接这张卡不会新建标签。'
/**
 * Two codes, debugger_unavailable and attach_failed, lead to these same words.
 */
const noConnection: Words = ['原标签暂时无法建立控制连接', '请检查原浏览器的控制状态后刷新画面。']

/** What each code means, and what can be done about it. */
export const browserTakeoverErrors: ReadonlyMap<string, Words> = new Map<string, Words>([
  ['request_closed', ['这次接管请求已结束', '返回待处理列表，查看是否有新的请求。']],
  ['already_claimed', ['另一台设备正在接管', '请先在那台设备结束接管，再重新连接。']],
  ['local_claimed', ['已在当前设备的另一张卡中打开', '请先返回那张卡，或结束那边的接管后重试。']],
  ['lease_expired', ['接管连接已失效', '重新连接后会获取原标签的最新画面。']],
  ['capture_failed', ['暂时无法获取浏览器画面', '可以刷新画面重试；重新连接会重新申请接管控制权。']],
  [
    'extension_popup_blocked',
    ['浏览器扩展弹层暂时阻止远程操作', '密码管理器等扩展弹层关闭或处理后，刷新画面再操作。'],
  ],
  ['browser_offline', ['原浏览器扩展未连接', '恢复原浏览器与电脑端的连接后，再刷新画面。']],
  ['unsupported_private_control', ['原浏览器接管暂不可用', '请检查原浏览器的连接和扩展版本。']],
  ['browser_changed', ['原浏览器实例已经变化', '请返回任务重新发起接管；重新连接这张卡不会切换浏览器。']],
  ['tab_closed', ['原浏览器标签已关闭', tabIsGone]],
  ['no_tab', ['找不到原浏览器标签', tabIsGone]],
  ['busy', ['原标签的控制连接正被占用', '其他工具结束占用后，再刷新画面。']],
  [
    'canceled_by_user',
    ['浏览器控制连接已被手动关闭', '请在原浏览器确认控制权限；刷新不会自动恢复已关闭的权限。'],
  ],
  ['no_debugger', ['原浏览器暂不支持远程操作', '请检查浏览器支持情况和扩展权限。']],
  ['restricted_target', ['浏览器限制了当前页面的远程操作', '请在原浏览器中处理当前页面。']],
  ['debugger_unavailable', noConnection],
  ['attach_failed', noConnection],
  [
    'private_transport_unconfirmed',
    ['原浏览器尚未返回确认结果', '请检查扩展连接并刷新画面，不要重复刚才的操作。'],
  ],
  ['private_command_failed', ['原浏览器未能完成操作', '请检查原标签状态后刷新画面。']],
  ['missing_document_identity', ['暂时无法确认原页面状态', '请等待页面加载后刷新画面。']],
  ['empty_capture', ['浏览器返回的截图为空', '请确认原标签可见后刷新画面。']],
  ['invalid_capture', ['浏览器返回的截图无效', '请刷新画面；持续失败时检查扩展版本。']],
  ['geometry_changed', ['截图时画面位置发生变化', '请等待页面大小和滚动位置稳定后刷新画面。']],
  ['input_unavailable', ['已取得画面，暂不能远程操作', '当前画面可缩放和平移；检查原浏览器状态后刷新画面。']],
  ['document_changed', ['页面正在变化', '请刷新画面，查看变化后的最新页面。']],
  ['stale_frame', ['当前画面已过期', '请重新连接查看最新画面，再重新操作。']],
  ['input_unconfirmed', ['操作结果尚未确认', '请重新接管并查看结果，不要重复刚才的操作。']],
  ['input_held', ['上一个操作还没确认结束', '这次操作没有发送。按下方原因处理后，重新连接再操作。']],
  ['invalid_gesture', ['这次操作未完成', '请在画面内重新操作，每次拖动不超过十秒。']],
  ['transport_error', ['与电脑的连接暂时中断', '连接恢复后可以刷新画面或重新连接。']],
  ['unsupported', ['这台电脑暂不支持浏览器接管', '请更新电脑端后重试。']],
])

export const unknownFailure: Words = ['浏览器操作暂未完成', '请查看具体原因，刷新画面或重新连接后再试。']
/**
 * The title is that of input_unavailable; the guidance differs, as it waits for a restriction to
 * be lifted.
 */
export const unknownRestriction: Words = [
  '已取得画面，暂不能远程操作',
  '当前画面可缩放和平移；限制解除后，刷新画面再操作。',
]
