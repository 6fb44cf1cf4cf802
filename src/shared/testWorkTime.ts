/** How many milliseconds this process has worked so far. Waiting for a busy machine doesn't count. */
export function workTime() {
  const { system, user } = process.cpuUsage()
  return (system + user) / 1000
}
