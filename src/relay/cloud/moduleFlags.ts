/** What a cloud host has confirmed to offer; a flag is 1 or missing. */
export interface CloudModuleFlags {
  cloudCode?: 1
  cloudColleagues?: 1
  cloudCodeSkills?: 1
  cloudCodeBrowser?: 1
  cloudKnowledge?: 1
  cloudCalls?: 1
  cloudAssistantCalls?: 1
  cloudCodeCalls?: 1
  sessionsFullDisplayDelta?: 1
  cloudWorkspaceSessionsDelta?: 1
  sessionsDelta?: 1
}

type Info = Record<string, unknown>

const flagsWhere = (conditions: Record<string, boolean>): CloudModuleFlags =>
  Object.fromEntries(Object.entries(conditions).flatMap(([name, holds]) => (holds ? [[name, 1]] : [])))

export const deltaModuleFlags = (info: Info) =>
  flagsWhere({
    sessionsFullDisplayDelta: info.sessionsFullDisplayDelta === 1,
    cloudWorkspaceSessionsDelta: info.cloudWorkspaceSessionsDelta === 1,
  })

/** The flags of a "system.info" result; `cloudCalls` stands in it only when the call route was confirmed. */
export const moduleFlags = (info: Info): CloudModuleFlags => {
  const code = info.cloudCode === 1
  const calls = info.cloudCalls === 1
  return {
    ...flagsWhere({
      cloudCode: code,
      cloudColleagues: info.cloudColleagues === 1,
      cloudCodeSkills: code && info.cloudCodeSkills === 1,
      cloudCodeBrowser: code && info.cloudCodeBrowser === 1,
      cloudKnowledge: code && info.cloudKnowledge === 1,
      cloudCalls: calls,
      cloudAssistantCalls: calls && info.assistantCalls === 1,
      cloudCodeCalls: calls && info.codeCalls === 1,
      sessionsDelta: info.sessionsDelta === 1,
    }),
    ...deltaModuleFlags(info),
  }
}
