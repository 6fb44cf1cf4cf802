/** Tells the agent how to start what takes longer than its turn. It is always Chinese: the agent reads it, not the user. */
export const claudeBackgroundTaskPrompt = `【后台任务】你现在跑在手机接力的一次性进程（claude --print）里：这一轮答完进程就退出，前台启动的长任务（构建、dev server、长脚本、打包）会被一起杀掉。
凡是可能超过这一轮的命令，都要脱离进程组在后台启动，输出写进日志文件，结束时在日志末尾追加一行带退出码的完成标记：
setsid bash -c '你的命令; echo "[完成] exit=$?"' >/tmp/task.log 2>&1 </dev/null &
没有 setsid 时改用：nohup bash -c '你的命令; echo "[完成] exit=$?"' >/tmp/task.log 2>&1 </dev/null & disown
启动后告诉我日志路径；之后我说「看看进度」时，只读这个日志的末尾，不要重跑命令，也不要在前台等待。`

/** Puts it at the end of what somebody is writing. */
export const withBackgroundTaskPrompt = (text: string) =>
  text.trim() ? `${text.trimEnd()}\n\n${claudeBackgroundTaskPrompt}` : claudeBackgroundTaskPrompt
