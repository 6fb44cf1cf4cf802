import type { MeetingReport } from '#media/audio/meeting/meetingCapture.ts'

/** What the assistant is asked to do with the recording of a meeting, in the language that its tools are described in. */
export function meetingPrompt({ totalDurationMs, segmentCount, paths }: MeetingReport) {
  const minutes = Math.max(1, Math.round(totalDurationMs / 60_000))
  return [
    `【会议记录】录音结束，共 ${segmentCount} 段、总时长约 ${minutes} 分钟：`,
    ...paths.map((path) => `- ${path}`),
    '',
    '请整理这场会议：',
    '1. 逐段调用 transcribe_audio（diarize: true）转写（已按 18MB 限制分卷）；',
    '2. 各段的说话人编号相互独立，跨段请按语境和说话习惯对齐成同一个人；',
    '3. 输出：① 参会人数；② 按人归并的发言记录（能从对话推断出名字就用名字，否则用 Speaker 1/2/…）；③ 会议纪要（讨论要点、结论/决定、待办事项）。',
  ].join('\n')
}
