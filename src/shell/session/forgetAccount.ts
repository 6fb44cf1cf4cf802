import { type Rooms, SignOutNotes } from './SignOutNotes.ts'

/**
 * What each room keeps of an account on the phone, in memory or stored. A room that caches something exports a
 * `forget…` of its own, which takes the account, and has a line in one of the lists.
 */
const rooms: Rooms = {
  signOut: [
    async () => (await import('#agent/sessions/forgetSessions.ts')).forgetSessionCopies,
    async () => (await import('#drive/files/DriveUsage.ts')).forgetDriveCopies,
    async () => (await import('#drive/lists/cloudListCopies.ts')).forgetCloudLists,
    async () => (await import('#drive/uploads/uploadingFiles.ts')).forgetUploadingFiles,
    async () => (await import('#files/mediaCaches.ts')).forgetSeenMedia,
    async () => (await import('#im/data/forgetMessaging.ts')).forgetMessaging,
    async () => (await import('#mail/engine/forgetMail.ts')).releaseAllMailBackends,
    async () => (await import('#media/audio/player/audioSources.ts')).forgetAudioSources,
    async () => (await import('#media/viewer/longImages/forgetPictures.ts')).forgetPictures,
    async () => (await import('#miniapps/server/centreCache.ts')).forgetMiniAppCenter,
    async () => (await import('#people/forgetPeople.ts')).forgetPeople,
    async () => (await import('#voice/speech/speaker.ts')).forgetReadAloud,
    async () => (await import('#workbench/assistant/KeptThreads.ts')).forgetAssistantThreads,
    async () => (await import('#workbench/hub/WorkbenchHub.ts')).forgetWorkbenchSummary,
  ],
  deletion: [
    async () => (await import('#agent/chat/forgetConversations.ts')).forgetConversations,
    async () => (await import('#agent/hosted/forgetHostedChat.ts')).forgetHostedChat,
    async () => (await import('#agent/mirror/SessionMirror.ts')).forgetMirrors,
    async () => (await import('#agent/sessions/forgetSessions.ts')).forgetProjectGroups,
    async () => (await import('#calls/save/forgetCallSaves.ts')).forgetCallSaves,
    async () => (await import('#composer/sketch/keptSketches.ts')).forgetSketches,
    async () => (await import('#drive/shared/unsentWriting.ts')).forgetUnsentWriting,
    async () => (await import('#files/relay/downloadedFiles.ts')).forgetDownloadedFiles,
    async () => (await import('#hosts/hostDrafts.ts')).forgetHostDrafts,
    async () => (await import('#im/data/send/composer/composerDrafts.ts')).forgetChatDrafts,
    async () => (await import('#mail/compose/keptMail.ts')).forgetKeptMail,
    async () => (await import('#mail/engine/forgetMail.ts')).forgetUnsyncedServers,
    async () => (await import('#mail/screen/selectedAccount.ts')).forgetSelectedMailAccount,
    async () => (await import('#media/audio/forgetRecordings.ts')).forgetRecordings,
    async () => (await import('#media/capture/camera/InterruptedPhotos.ts')).forgetInterruptedPhotos,
    async () => (await import('#me/profile/profileDrafts.ts')).forgetProfileDrafts,
    async () => (await import('#moments/forgetPosts.ts')).forgetPosts,
    async () => (await import('#notebook/store/forgetNotebook.ts')).forgetNotebook,
    async () => (await import('#oa/approvals/submit/unsentFiles.ts')).forgetUnsentFiles,
    async () => (await import('#oa/attendance/field/pendingFieldPunch.ts')).forgetFieldPunches,
    async () => (await import('#oa/officeDrafts.ts')).forgetOfficeDrafts,
    async () => (await import('#people/reports/keptReports.ts')).forgetReports,
    async () => (await import('#pet/forgetPet.ts')).forgetPet,
    async () => (await import('#workbench/discussion/KeptNotes.ts')).forgetNotes,
    async () => (await import('#workbench/files/keptAttachments.ts')).forgetAttachments,
    async () => (await import('./forgetTraces.ts')).forgetTraces,
  ],
  ownerless: [
    async () => (await import('#agent/claude/settings/ClaudeSettings.ts')).forgetClaudeSettings,
    async () => (await import('#attention/answer/answerDrafts.ts')).forgetAnswerDrafts,
    async () => (await import('#forward/forgetForwards.ts')).forgetForwards,
    async () => (await import('#mail/accounts/renewedSignIns.ts')).forgetRenewedSignIns,
    async () => (await import('#media/audio/messages/heardVoices.ts')).forgetHeardVoices,
    async () => (await import('#people/forgetPeople.ts')).forgetFaces,
    async () => (await import('#voice/dial/callReplies.ts')).forgetCallReplies,
    async () => (await import('./forgetTraces.ts')).forgetDefaultAssistant,
  ],
}

export const signOutNotes = new SignOutNotes(rooms)
