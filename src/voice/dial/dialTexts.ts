/*
 * Holds the wording of the call cards as Chinese source texts, which components pass through a
 * `Translate` function before they show them. Texts with marks such as {n} go through
 * `formatText`, which translates first and fills in afterwards, so the marks have to survive
 * translation. There is a table each for the live card, the result and a callee's question, and
 * all three share the names of the speakers. `dialIssueText` maps a failed read to a text that
 * still needs translating.
 */
import type { ReadIssue } from '#shared/sync/FollowedRecords.ts'
import { fillPlaceholders, type PlaceholderValues, type Translate } from '#shared/text/translate.ts'

/** A text in the user's language, with the values in their places. */
export const formatText = (tr: Translate, text: string, values: PlaceholderValues) =>
  fillPlaceholders(tr(text), values)

/** One line of a call as the cards show it. */
export interface CallLine {
  /** One of the four speakers of `callCardTexts`. */
  speaker: string
  text: string
  interrupted?: boolean
  /** Added lines: the phone AI took it. */
  delivered?: boolean
  /** So much of its end is left out. */
  omittedChars?: number
  /** What the callee had asked. */
  question?: string
}

/**
 * Spread into all three tables below, so a speaker's key finds the same name in each.
 */
const speakers = { ai: 'AI', callee: '对方', owner: '你补充', ownerByAssistant: '助理补充' }

/**
 * The order here is the order of the rows on the card, since `briefRows` walks through these
 * entries. The keys must equal the field names of a brief, or the row goes missing.
 */
export const briefLabels = {
  onBehalfOf: '以谁的名义',
  opening: '开场白',
  relationship: '对方和你的关系',
  task: '要办的事',
  facts: '可以告诉对方',
  constraints: '不能说、不能答应',
  report: '要带回来的',
}

/**
 * The shared labels are spread first, so an entry below with the same key would silently replace
 * one of them.
 */
export const callCardTexts = {
  ...speakers,
  ...briefLabels,
  title: '打电话',
  running: '正在打电话…',
  noResult: '没有记录到结果',
  declined: '没有拨出 · 没有点「拨打」',
  notDialled: '没有拨出',
  unknown: '不确定有没有拨出',
  watchStopped: '没等到通话结束',
  maybeOngoing: '电话可能还在打，这里没等到结果。',
  failed: '没打通',
  noAnswer: '没人接听（或接了没人说话）',
  answered: '已打完',
  ended: '通话已结束',
  transcript: '通话记录',
  dialing: '拨号中…',
  inCall: '通话中',
  confirming: '电话已结束，正在确认结果…',
  noAnswerConfirmed: '没人接听',
  busy: '对方占线',
  rejected: '对方拒接',
  poweredOff: '对方关机或停机',
  voicemail: '转到了语音信箱',
  unconfirmed: '结果未确认',
  interrupted: '被对方打断',
  hangup: '挂断',
  hangingUp: '正在挂断…',
  hangupRequested: '已请求挂断，等电话断开…',
  readUnavailable: '暂时读不到通话状态',
  readMissing: '服务器上找不到这通电话',
  readSignedOut: '没有登录，读不到通话状态',
  resultArrives: '打完后结果会自己送到这条对话里',
  scheduled: '已约好时间，到点自动拨',
  cancelled: '已取消',
  awaitingConfirm: '等你确认是否拨打…',
  say: '插一句',
  sayPlaceholder: '插一句，例如：跟她说我七点半到',
  sayHint: 'AI 会在下一句里自然带上，不会说是你插话',
  send: '发送',
  sending: '正在转告…',
  ownerPending: '等 AI 下一句带上',
  ownerDelivered: '已转告',
  ownerUndelivered: '没来得及转告',
  cancel: '取消',
  cancelling: '正在取消…',
  cancelRetry: '不再重拨',
  secondsLeft: '还剩 {n} 秒',
  questionHint: '对方在电话里等着；超时没回，AI 会告诉对方稍后回复',
  attempt: '第 {n} 次',
  attemptOf: '第 {n} 次，共 {m} 次',
  retryPlan: '没人接：过 {m} 分钟再打，最多再打 {n} 次',
  nextRetry: '下一次 {time}',
  scheduledFor: '{time} 拨出',
  scheduledAt: '定时 {time}',
  beijingTime: '北京时间',
  brief: '任务书',
  batch: '一起确认的 {n} 通',
  batchOne: '一起打的几通之一',
  batchPlace: '一起打的 {n} 通里的第 {k} 通',
  liveTranscript: '实时对话',
  waitingSpeech: '接通后对话会出现在这里',
  minutesLater: '{m} 分钟后',
  askedBack: 'AI 问你：',
  consentOwnNumber: '打给你自己，无需确认',
  consentInstruction: '按你的吩咐直接拨打',
  consentPreference: '按你说过的「以后打电话不用确认」直接拨打',
  consentFullAuto: '按全自动模式直接拨打',
  consentSaid: '你说的：',
  actionSay: '通话中插一句',
  actionAnswer: '回答电话里的问题',
  actionCancel: '取消电话',
  actionFailed: '没有办成',
}

/**
 * Some keys also occur in `callCardTexts` with other words: `answered` is 「已打完」 there and 「已接通」
 * here. The tables can't be swapped for one another.
 */
export const callResultTexts = {
  ...speakers,
  title: '通话结果',
  answered: '已接通',
  noAnswer: '没人接听',
  busy: '对方占线',
  rejected: '对方拒接',
  poweredOff: '对方关机或停机',
  voicemail: '转到了语音信箱',
  failed: '没打通',
  unknown: '结果未确认',
  notFinal: '服务器没有确认通话已经结束，这是最后看到的状态',
  inferred: '按通话内容推断，平台没有确认',
  hangupAi: 'AI 挂断',
  hangupCallee: '对方挂断',
  hangupUser: '你挂断了电话',
  hangupTimeout: '到时间自动挂断',
  durationEstimated: '时长为估算',
  played: '线路上实际播放的内容',
  modelLog: 'AI 的记录（被打断的话对方可能没听全）',
  interrupted: '被对方打断',
  transcript: '通话记录',
  noSpeech: '没有录到说话',
  cancelled: '已取消',
  undelivered: '没来得及转告',
  retryPlanned: '按约定稍后会再打一次',
}

export const callQuestionTexts = {
  ...speakers,
  title: '电话里对方在问',
  waiting: 'AI 正在电话里等你的回答',
  closed: '这个问题已经过去了（已回答、超时或电话已结束）',
  answer: '回答',
  answerPlaceholder: '写下回答，AI 会转告对方',
  sending: '正在转告…',
  sent: '已转给电话里的 AI',
  soFar: '到目前为止',
}

/**
 * Looked up by the issue itself, so each kind of `ReadIssue` needs an entry; one without it would
 * give undefined and the card would show no reason.
 */
const issueTexts = {
  unavailable: callCardTexts.readUnavailable,
  missing: callCardTexts.readMissing,
  signedOut: callCardTexts.readSignedOut,
}

/** Why the state of a call can't be told right now. */
export const dialIssueText = (issue: ReadIssue | undefined) => issue && issueTexts[issue]
