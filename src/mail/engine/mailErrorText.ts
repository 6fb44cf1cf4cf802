/*
 * Turns an error into one translated sentence for the user. It tries the error's code first, then
 * its exact message, then shows the message itself, and ends with a general text. The order
 * matters: a known code wins over whatever the message says.
 */
import { tr } from '#i18n/locale.ts'
import { mailCodeOf } from './MailDirectError.ts'

/**
 * Keys must match a code exactly, including case, as both upper and lower case codes occur.
 * Several codes may share one text.
 */
const texts: Record<string, string> = {
  MAIL_DIRECT_UNSUPPORTED: '浏览器/PWA 不支持本机直连邮箱，请使用 Android 或 iOS App。',
  MAIL_DIRECTORY_UNAVAILABLE: '当前版本尚未接入邮箱账号同步。',
  ACCOUNT_NOT_FOUND: '这个邮箱账号已被移除。',
  mail_account_conflict: '手动邮箱设置已更新，请重新打开后再保存',
  MAIL_DIRECT_STALE: '邮箱账号已切换，这条旧结果已丢弃。',
  MAIL_DIRECT_TIMEOUT: '读取邮件超时，请重试。',
  MAIL_OAUTH_UNSUPPORTED: '当前版本不支持网页授权，请升级 Pemberlo 后重试。',
  mail_oauth_unavailable: '当前版本不支持网页授权，请升级 Pemberlo 后重试。',
  mail_oauth_route_missing: '网页授权暂时不可用，请先用授权码添加邮箱；稍后再试网页授权。',
  mail_oauth_not_configured: '网页授权暂时不可用，请先用授权码添加邮箱；稍后再试网页授权。',
  mail_oauth_network: '网页授权暂时不可用，请先用授权码添加邮箱；稍后再试网页授权。',
  mail_oauth_http: '网页授权暂时不可用，请先用授权码添加邮箱；稍后再试网页授权。',
  mail_oauth_invalid_response: '网页授权暂时不可用，请先用授权码添加邮箱；稍后再试网页授权。',
  mail_oauth_invalid_base: '网页授权暂时不可用，请先用授权码添加邮箱；稍后再试网页授权。',
  unauthorized: '请先登录 Pemberlo 账号，再授权邮箱。',
  mail_oauth_unauthorized: '请先登录 Pemberlo 账号，再授权邮箱。',
  mail_oauth_pending: '网页授权尚未完成，请在浏览器中继续。',
  mail_oauth_reauth_required: '邮箱授权已过期，请重新授权。',
  mail_oauth_credential_invalid: '这个账号不是可撤销的 OAuth 邮箱，或凭据已失效。',
  mail_oauth_not_found: '网页授权已过期，请重新发起。',
  mail_oauth_expired: '网页授权已过期，请重新发起。',
  MAIL_GRAPH_REAUTH_REQUIRED: '微软邮箱授权已过期，请重新进行网页授权。',
  MAIL_GRAPH_PERMISSION_DENIED: '微软邮箱拒绝访问，请检查网页授权的邮件权限。',
  MAIL_GRAPH_THROTTLED: '微软邮箱请求过于频繁，请稍后重试。',
  MAIL_TRAFFIC_LIMIT: '客户端收发流量已达上限，请按邮箱服务商通知的时间重试。',
  AUTH_FAILED: '服务器拒绝了客户端登录。请先查看网页邮箱有无访问限制通知，再核对客户端授权码。',
  TLS_UNTRUSTED: '邮箱服务器证书或 TLS 校验失败，已停止连接。',
  TLS_UNSUPPORTED: '邮箱服务器证书或 TLS 校验失败，已停止连接。',
  SEND_OUTCOME_UNKNOWN: '发送结果未知，请先核对已发送；这封草稿不能重发。',
  MAIL_UIDVALIDITY_CHANGED: '邮箱文件夹标识已变化，请同步后重试。',
  MAIL_UIDVALIDITY_UNAVAILABLE: '邮箱文件夹标识已变化，请同步后重试。',
  MAIL_DIRECT_CANCELLED: '已取消读取。',
  MAIL_DNS_RESTRICTED: '邮件服务器解析到了受限地址，请核对收发服务器设置。',
  MAIL_DNS_UNAVAILABLE: '无法解析邮件服务器，请检查服务器地址或网络。',
  UNREACHABLE: '无法连接邮件服务器，请检查网络、端口和加密方式。',
}

/** Failures whose code says too little. */
const textsOfMessages: Record<string, string> = {
  'Mail provider returned a protocol error': '邮件服务器拒绝了操作，请核对端口、加密方式和客户端授权。',
  'Mail recipients must be valid email addresses': '请输入有效的邮箱地址。',
  'Message was not found': '这封邮件已不在邮箱里。',
  'Microsoft rejected this send; review authorization and recipients':
    '微软邮箱拒绝了发送，请核对授权和收件人。',
  'Delivery outcome is unknown; check Sent before sending again': '投递结果未知，再次发送前请先核对已发送。',
}

/** What a failure of any part of the mail tells the user. */
export function mailErrorText(error: unknown): string {
  const code = mailCodeOf(error) ?? ''
  const message = error instanceof Error ? error.message : ''
  // Only the table's own keys count. With a plain lookup, a code such as "constructor" would find
  // a function inherited from Object and hand it to the translation.
  if (Object.hasOwn(texts, code)) return tr(texts[code]!)
  // The whole message must match; one with an extra word falls through and is shown as it is.
  if (Object.hasOwn(textsOfMessages, message)) return tr(textsOfMessages[message]!)
  // A thrown value that isn't an Error has an empty message here, so without a known code it ends
  // in the general text.
  return tr(message || '读取邮件失败')
}
