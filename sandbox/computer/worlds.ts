/*
 * Decides which methods a command may call for the world it names. The lists of method names are
 * combined into one set for each side, "code", "workspace" and "none", and `checkWorld` looks the
 * method up in the set for its side. A method outside that set is refused or let through depending
 * on where the computer runs and whether another side knows the method.
 */
import { ShapeError } from '../core/shape.ts'

/**
 * Splits on any run of whitespace, so the lists may be wrapped and indented freely. The trim keeps
 * the template's outer line breaks from producing empty names.
 */
const names = (text: string) => text.trim().split(/\s+/)

/** Methods that serve a whole computer: they take either world, or none. */
const shared = names(`
  system.info notices.subscribe config.get config.setTts permission.set
  fs.list fs.read fs.write fs.stat fs.readChunk fs.writeChunk fs.mkdir fs.delete
  fs.createFile fs.rename fs.move fs.copy fs.readText fs.writeText media.read artifacts.scan
  audio.upload.begin audio.upload.chunk audio.upload.finish audio.transcribe audio.discard
  tasks.list tasks.get tasks.error tasks.cancel tasks.clearFinished
  services.list services.stop services.log services.clearFinished
  terminal.open terminal.attach terminal.input terminal.resize terminal.close
  skills.list skills.setEnabled skills.install skills.delete
  attention.list attention.get attention.answer
`)

/** Methods that are about one of the conversations, which live in either world. */
const conversational = names(`
  skills.storeCatalog skills.listPackages
  image.upload.begin image.upload.chunk image.upload.finish image.upload.status image.upload.abort image.readChunk
  agent.runWithImageRefs agent.insertWithImageRefs queue.addWithImageRefs
  sessions.list sessions.get sessions.block sessions.setPinned sessions.clearTodos sessions.newTopic
  sessions.lastTexts sessions.archive sessions.delete sessions.fork sessions.suggestionContext session.setModel
  agent.run agent.compact agent.runningSessions agent.status agent.subscribe agent.deliver agent.insert
  agent.deliverUserMessage agent.deliverUserMessageWithImages agent.deliveryStatus agent.permission agent.answer
  agent.abort agent.withdrawDelivery call.lease call.briefing call.recordDir call.saveRecord
  queue.list queue.add queue.shift queue.cancel queue.promote queue.updateText queue.resume queue.pause
  browser.viewer.open browser.viewer.frame browser.viewer.input browser.viewer.release browser.viewer.complete
  browser.viewer.video
`)

/** Methods of the assistant, which need not name its world. */
const assistants = names(`
  workspace.setModel memory.list memory.search memory.delete persona.get persona.save
  channels.list channels.listOutcome channels.bind channels.bindToken channels.bindApp channels.setEnabled
  channels.disconnect channels.allowAdd channels.allowRemove
  preview.detect http.request http.readChunk ws.open ws.send ws.close
`)

/**
 * In the cloud these need the world "workspace" spelled out, because the set for "none" leaves
 * them out.
 */
const onlyWorkspace = names(`
  skills.listDetailed skills.get skills.save skills.import
  memory.clear memory.reindex memory.export memory.import persona.default sessions.search
  workspace.meeting.append workspace.meeting.save workspace.meeting.discard workspace.config.get
  workspace.config.save workspace.models workspace.providerCheck workspace.embeddingStatus
  workspace.onboarding.get workspace.onboarding.seen workspace.home workspace.commandHelp
  workspace.pendingPrompts workspace.bgtaskFlush workspace.bgtaskAck workspace.skills.initWake
  cron.list cron.create cron.update cron.toggle cron.delete cron.runNow
  suggestions.list suggestions.seed suggestions.restore suggestions.dismiss suggestions.accept
  im.uploadSessionMedia
`)

/**
 * Naming the world "workspace" for one of these is an error everywhere, in the cloud or not.
 */
const onlyCode = names(`
  config.setReasoningEffort model.set
  sessions.mediaZip sessions.rename sessions.project.get sessions.project.save sessions.project.receipt
  kb.list kb.create kb.rename kb.delete kb.docs kb.docAdd kb.docOriginal kb.docDelete kb.prepareEnv kb.docRetry
  kb.docOcr kb.qaList kb.qaAdd kb.qaUpdate kb.qaDelete kb.search kb.semantic kb.embedStatus
  colleagues.list colleagues.create colleagues.promote colleagues.update colleagues.demote
  colleagues.draftPersona colleagues.skills colleagues.skillDelete colleagues.activity colleagues.mobility
  colleagues.migration
`)

/**
 * A new method belongs in one of the lists above, not here. As long as it is in none of them, the
 * cloud refuses it, while other computers let it pass in any world.
 */
const takenIn = {
  code: new Set([...shared, ...conversational, ...onlyCode]),
  workspace: new Set([...shared, ...conversational, ...assistants, ...onlyWorkspace]),
  none: new Set([...shared, ...assistants]),
}
/**
 * Covers "none" as well, whose two lists are both part of the workspace set.
 */
const known = new Set([...takenIn.code, ...takenIn.workspace])

/**
 * Throws when a command names the wrong side of the computer. An assistant in the cloud is stricter: it knows no
 * other methods than these, and most of them have to name their world.
 */
export function checkWorld(method: string, world: unknown, inCloud: boolean) {
  // A missing world and an unrecognised value are treated alike, and the error message then
  // reports "none".
  const side = world === 'code' || world === 'workspace' ? world : 'none'
  if (takenIn[side].has(method)) return
  // Outside the cloud only a known method with the wrong world is refused. `kb.list` with
  // "workspace" throws, `kb.list` without a world passes, and so does a name that no list has. In
  // the cloud all three throw.
  if (inCloud || (known.has(method) && side !== 'none'))
    throw new ShapeError(`${method} is unknown in the world "${side}"`)
}
