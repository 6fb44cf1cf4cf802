/*
 * Puts together the whole screen of one conversation: header, messages, composer and the sheets
 * that open over them. `useConversation` turns the props into a `chat`, which nearly every part
 * receives and through which they act on the same conversation. Layers made with `useOver` hold
 * which sheet is open; the header, the thread and the conversation itself open them, and the
 * `Opened` elements at the end show them. Contexts carry down what rows deep in the list need. The
 * screen can stay mounted while another one is shown, so `paused` has to reach whatever should
 * rest meanwhile.
 */
import { type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { delegationStoreFor } from '#agent/delegations/DelegationStore.ts'
import { DelegationStoreContext } from '#agent/delegations/useDelegationLookup.ts'
import {
  AssistantNameContext,
  ChatCtlContext,
  ColleagueSessionContext,
  EditingContext,
  LeanBlockContext,
  OpsCollapseStateContext,
} from '#agent/render/contexts.ts'
import { ColleagueApiKeySheet } from '#colleagues/api/ColleagueApiKeySheet.tsx'
import { ImageSourceSheet } from '#composer/attachments/ImageSourceSheet.tsx'
import { type ComposerField, writeOn } from '#composer/composerText.ts'
import { useWritingByKeys } from '#composer/useWritingByKeys.ts'
import { DocumentViewerProvider } from '#files/preview/host/DocumentViewerProvider.tsx'
import type { AiColleague } from '#people/roster/colleague.ts'
import { isNativeApp } from '#platform/native.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import type { Quote } from '#shared/transcript/quotes.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import { SplitParallelContext } from '#ui/panes/SplitParallelContext.ts'
import { openRoom } from '#ui/rooms.ts'
import { SelectionToolbar } from '#ui/selection/SelectionToolbar.tsx'
import { useStore } from '#ui/useStore.ts'
import { DialProvider } from '#voice/dial/DialProvider.tsx'
import { ConversationFrame } from './ConversationFrame.tsx'
import { ComposerDock } from './dock/ComposerDock.tsx'
import { editingIn } from './editingIn.ts'
import { ChatHeader } from './header/ChatHeader.tsx'
import { ColleagueMovedBanner } from './header/ColleagueMovedBanner.tsx'
import { HostMediaProvider } from './hostMedia/HostMediaProvider.tsx'
import { hostFiles } from './hostMedia/hostFiles.ts'
import { MessageNavigator } from './navigator/MessageNavigator.tsx'
import { ConversationPages, conversationPages } from './pages/ConversationPages.tsx'
import { ForwardProvider } from './replies/ForwardProvider.tsx'
import { ReplyActionsProvider } from './replies/ReplyActionsProvider.tsx'
import { MessageList } from './rows/MessageList.tsx'
import { PhoneAppLabels } from './rows/PhoneAppLabels.tsx'
import { AssistantSwitchSheet } from './sheets/AssistantSwitchSheet.tsx'
import { FusionSettingsSheet } from './sheets/FusionSettingsSheet.tsx'
import { ModelSheet } from './sheets/ModelSheet.tsx'
import { NewTopicSheet } from './sheets/NewTopicSheet.tsx'
import { ChatThread } from './thread/ChatThread.tsx'
import { useConversation } from './useConversation.ts'
import { useConversationHost } from './useConversationHost.ts'
import { useGreetingSeen } from './useGreetingSeen.ts'
import { useOpenGroups } from './useOpenGroups.ts'

/**
 * The dynamic import loads the browser viewer apart from this screen, and the function picks the
 * named export out of the loaded module.
 */
const BrowserViewerModal = onDemand(
  async () => (await import('#remote/browser/BrowserViewerModal.tsx')).BrowserViewerModal,
)

/**
 * Optional callbacks also decide what is passed on: without `onNewChat` the header gets no such
 * action, and without `cloud` it gets no restart.
 */
interface Props {
  /**
   * Reaches the parts below both as a prop and through `ChatCtlContext`.
   */
  ctl: MultiNodeController
  /** The session's id. */
  id: string
  /**
   * Offering the switch of assistants in the thread depends on this being `workspace`.
   */
  world?: World
  /** The computer that has it. */
  host: string
  /** The computer doesn't know the session yet. */
  isNew?: boolean
  /** The working folder until the computer tells it. */
  initialCwd?: string
  /**
   * Also steps in where `onOpenColleague` is missing, and serves as the way to all assistants in
   * the switch sheet.
   */
  onBack: () => void
  /** Begins another conversation in that folder. */
  onNewChat?: (cwd: string) => void
  /** It was opened as a new conversation, but the computer goes on with the old one. */
  isOldAfterAll?: boolean
  /** Opens the conversation of an AI colleague on the computer to which it has moved. */
  onOpenColleague?: (colleague: AiColleague) => void
  /** The tab bar, while it belongs under the composer. */
  bottom?: ReactNode
  /** The assistants to choose from; without them those of all computers. */
  assistantHosts?: readonly HostRow[]
  /**
   * Gets the choice made in the switch sheet. This screen doesn't change its own host, so without
   * the callback a choice leads nowhere.
   */
  onSwitchHost?: (host: HostRow) => void
  /** The assistant in the cloud is on its way back; nothing can be sent. */
  restoring?: boolean
  /** What the parent has to say of the connection. */
  connectionNotice?: ReactNode
  /** For the assistant in the cloud, which can be started anew and deleted. */
  cloud?: { restart?: () => void; unregister: () => void }
  /** The screen is kept, but another one is shown. */
  paused?: boolean
  /** For a conversation that may move to another computer: whether a message would still find it there. */
  isThere?: (session: string, host: string) => Promise<boolean>
}

/** The conversation with an assistant on one computer, which stays the same for the life of the screen. */
export function AgentChatScreen(props: Props) {
  // `restoring` and `paused` become plain booleans here, so the parts below needn't deal with
  // `undefined`.
  const { ctl, id, world, initialCwd, onBack, onNewChat, restoring = false, paused = false } = props
  // Each sheet has a layer of its own. Those opened here get `true` merely to count as open; the
  // functions that render them ignore the value and use only `close`.
  const choosingModel = useOver()
  const addingImage = useOver()
  const switching = useOver()
  const browsing = useOver()
  const makingKey = useOver()
  const changingTopic = useOver()
  // `conversationPages` is handed over uncalled, so React runs it for the first render and keeps
  // the result. Calling it here would make a new object each time.
  const [pages] = useState(conversationPages)
  // Shared by three users: the dock receives it for its text field, `useWritingByKeys` works on
  // that field, and quoting turns to it.
  const field = useRef<ComposerField>(null)
  // `props.host` goes in here and isn't read again below; from then on the computer is taken from
  // `chat.binding`.
  const { chat, position, startNewChat } = useConversation({
    ctl,
    id,
    world,
    host: props.host,
    isNew: props.isNew,
    initialCwd,
    paused,
    restoring,
    // Opens the same layer as the header's button, so both ways lead to one sheet.
    onChooseModel: () => choosingModel.open(true),
    // The header has no button for this sheet. What is picked there goes to `chat.pictures`, under
    // the account and draft key of the binding.
    onAddImage: () => addingImage.open(true),
    onNewChat,
    isOldAfterAll: props.isOldAfterAll,
    isThere: props.isThere,
  })
  const groups = useOpenGroups()
  // True where the screen stands beside the list, in which case the thread needn't offer a switch
  // of its own.
  const isBesideList = useContext(SplitParallelContext)
  // The fallback for the switch sheet when the parent gives no `assistantHosts`. An empty list
  // from the parent is kept, since `??` replaces only null and undefined.
  const hosts = useController(ctl, (ctl) => ctl.hosts)
  // Supplies the name shown in several sheets and whether the computer is in the cloud, which
  // rules out the older preview in the browser viewer.
  const host = useConversationHost(ctl, chat.binding)
  const delegations = useController(ctl, delegationStoreFor)
  // `colleagueId` is undefined in a conversation without an AI colleague, and then the key sheet
  // renders nothing. Once `moved` is set the composer is disabled and the browser viewer closes,
  // while the messages stay readable.
  const { id: colleagueId, moved, person } = useStore(chat.colleague)
  useGreetingSeen(ctl, chat, paused)
  // The selector reduces the layer to a boolean for the header; a `now` of undefined means closed.
  const isSwitching = useStore(switching, ({ now }) => now !== undefined)
  const openAssistants = () => switching.open(true)
  // All three conditions have to hold. For a tablet that shows the list after being turned,
  // `isBesideList` becomes true, so the thread loses its `onSwitch` and the effect below closes
  // the sheet.
  const canSwitch = world === 'workspace' && !chat.binding.isPhone && !isBesideList
  // A tablet that is turned and turned back mustn't bring it up again.
  useEffect(() => {
    if (!canSwitch) switching.clear()
  }, [switching, canSwitch])
  // A paused screen stays mounted, so leaving it doesn't take the browser viewer down by itself.
  // The model and image sheets have no such rule here.
  const canBrowse = !paused && !moved
  useEffect(() => {
    // Clears the layer instead of just hiding the viewer, so returning to the screen doesn't bring
    // it up again. Running this with nothing open is normal, as on a first render that is already
    // paused.
    if (!canBrowse) browsing.clear()
  }, [browsing, canBrowse])
  useWritingByKeys(field)

  // Both ways of quoting end here, a whole message from the list and a selected passage from the
  // toolbar. Inside, the parameter hides the function's own name, so `quote` means the quotation
  // there.
  const quote = (quote: Quote) => {
    chat.quote(quote)
    // Comes after the quote is stored in the chat, so that writing goes on in the composer with
    // the quote already there.
    writeOn(field.current)
  }
  // The role is read from the `data-quote-body` attribute of the element that holds the selection.
  // Only the value `user` gives the role `user`; another value, or none, counts as the assistant's
  // words.
  const quoteSelected = ({ dataset }: HTMLElement, text: string) =>
    quote({ role: dataset.quoteBody === 'user' ? 'user' : 'assistant', text })
  // Built once because the tree below places it in one of two spots, within `PhoneAppLabels` for a
  // phone and bare otherwise. The name falls back with `||`, so an empty name of a colleague is
  // replaced as well as a missing one.
  const messages = (
    <AssistantNameContext value={person?.name || 'Pemberlo'}>
      <MessageList chat={chat} restoring={restoring} onQuote={quote} />
    </AssistantNameContext>
  )
  // The nesting decides who can read what. The outer contexts, from the controller to editing,
  // also reach the composer and the sheets. The providers inside `ChatThread`, for documents,
  // media, forwarding, reply actions and delegations, reach only the messages, so a sheet that
  // needs one of them can't simply read it from its place here. The message guides are handed to
  // `ChatThread` as a function because they need its scroller.
  return (
    <ChatCtlContext value={ctl}>
      <DialProvider ctl={ctl}>
        <LeanBlockContext value={chat.leanBlocks}>
          <OpsCollapseStateContext value={groups}>
            <EditingContext value={editingIn(chat)}>
              <ConversationPages
                ctl={ctl}
                chat={chat}
                pages={pages}
                onUnregisterCloud={props.cloud?.unregister}
              >
                <ConversationFrame>
                  <ChatHeader
                    ctl={ctl}
                    chat={chat}
                    restoring={restoring}
                    notice={
                      <>
                        {props.connectionNotice}
                        <ColleagueMovedBanner
                          ctl={ctl}
                          chat={chat}
                          onOpen={props.onOpenColleague ?? onBack}
                        />
                      </>
                    }
                    isSwitching={isSwitching}
                    onSwitch={openAssistants}
                    onChooseModel={() => choosingModel.open(true)}
                    onFiles={() => pages.open('files')}
                    onNewTopic={() => changingTopic.open(true)}
                    onBrowser={() => browsing.open(true)}
                    onSettings={() => pages.open('settings')}
                    onApi={() => makingKey.open(true)}
                    onRestartCloud={props.cloud?.restart}
                    onNewChat={onNewChat && (() => void startNewChat())}
                    onBack={onBack}
                  />
                  <ChatThread
                    position={position}
                    onSwitch={canSwitch ? openAssistants : undefined}
                    guide={(scroller) => (
                      <>
                        <MessageNavigator chat={chat} scroller={scroller} position={position} />
                        <SelectionToolbar thread={scroller} onQuote={quoteSelected} />
                      </>
                    )}
                  >
                    <DocumentViewerProvider
                      host={hostFiles(ctl, chat, host.name)}
                      scope={chat.binding.cacheKey}
                      active={!paused}
                    >
                      <HostMediaProvider ctl={ctl} chat={chat}>
                        <ForwardProvider ctl={ctl} chat={chat} hostName={host.name}>
                          <ReplyActionsProvider ctl={ctl} chat={chat}>
                            <DelegationStoreContext value={delegations}>
                              <ColleagueSessionContext value={colleagueId !== undefined}>
                                {chat.binding.isPhone ? (
                                  <PhoneAppLabels chat={chat}>{messages}</PhoneAppLabels>
                                ) : (
                                  messages
                                )}
                              </ColleagueSessionContext>
                            </DelegationStoreContext>
                          </ReplyActionsProvider>
                        </ForwardProvider>
                      </HostMediaProvider>
                    </DocumentViewerProvider>
                  </ChatThread>
                  <ComposerDock
                    ctl={ctl}
                    chat={chat}
                    field={field}
                    disabled={restoring || moved !== undefined}
                    paused={paused}
                    bottom={props.bottom}
                  />
                  <FusionSettingsSheet ctl={ctl} chat={chat} />
                  <Opened over={switching}>
                    {(_, close) => (
                      <AssistantSwitchSheet
                        hosts={props.assistantHosts ?? hosts}
                        current={chat.binding.host}
                        isCloud={host.isCloud}
                        onSwitch={(next) => props.onSwitchHost?.(next)}
                        onAll={onBack}
                        close={close}
                      />
                    )}
                  </Opened>
                  <Opened over={choosingModel}>
                    {(_, close) => <ModelSheet ctl={ctl} chat={chat} hostName={host.name} close={close} />}
                  </Opened>
                  <Opened over={addingImage}>
                    {(_, close) => (
                      <ImageSourceSheet
                        composer={[chat.binding.account, chat.binding.imageDraftKey]}
                        onPhoto={(files) => void chat.pictures.add(files)}
                        onAlbum={() => void chat.pictures.addImagesFromSource()}
                        close={close}
                      />
                    )}
                  </Opened>
                  <Opened over={makingKey}>
                    {(_, close) =>
                      colleagueId && (
                        <ColleagueApiKeySheet ctl={ctl} colleagueId={colleagueId} onClose={close} />
                      )
                    }
                  </Opened>
                  <Opened over={browsing}>
                    {(_, close) => (
                      <BrowserViewerModal
                        scope={{ world: chat.binding.world, sessionId: id }}
                        computer={chat.binding.computer}
                        hostLabel={host.name}
                        onLegacyPreview={
                          isNativeApp && !host.isCloud
                            ? () => openRoom({ room: 'preview', host: chat.binding.host })
                            : undefined
                        }
                        close={close}
                      />
                    )}
                  </Opened>
                  <Opened over={changingTopic}>
                    {(_, close) => (
                      <NewTopicSheet onStart={() => void chat.actions.startNewTopic()} close={close} />
                    )}
                  </Opened>
                </ConversationFrame>
              </ConversationPages>
            </EditingContext>
          </OpsCollapseStateContext>
        </LeanBlockContext>
      </DialProvider>
    </ChatCtlContext>
  )
}
