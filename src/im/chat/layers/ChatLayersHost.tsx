/*
 * Draws the open layers of the visit, each with the component registered for its kind, and hands
 * each one its own close function. The host follows the layers through `useStore`, while the
 * components are imported on demand. The kind `search` has no component here: it is drawn as
 * nothing, and `ChatPages` reacts to it instead.
 */
import type { ComponentType } from 'react'
import type { Close } from '#ui/layers/Over.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import { useStore } from '#ui/useStore.ts'
import { useVisit } from '../ChatContext.ts'
import type { ChatLayer, LayerOf } from './ChatLayers.ts'
import styles from './ChatLayersHost.module.css'

/**
 * `Kind` narrows the layer to one member of the union, so a component for `chips` can read `text`
 * without checking the kind first.
 */
export interface LayerProps<Kind extends ChatLayer['kind']> {
  layer: LayerOf<Kind>
  onClose: Close
}

/**
 * Shared by the two kinds whose components live in this module. A module is evaluated once, so the
 * second kind to open gets the one already loaded.
 */
const assistance = () => import('../assistance/AssistanceLayers.tsx')
/**
 * The same for the four kinds that show pictures, videos, files and places.
 */
const viewers = () => import('../viewers/ChatViewers.tsx')

/** Their components, loaded when first needed. */
const components: { [Kind in ChatLayer['kind']]?: ComponentType<LayerProps<Kind>> } = {
  actions: onDemand(async () => (await import('../message/MessageActions.tsx')).MessageActions),
  forward: onDemand(async () => (await import('../message/ForwardLayers.tsx')).ForwardLayer),
  forwardToAi: onDemand(async () => (await import('../message/ForwardLayers.tsx')).ForwardToAiLayer),
  report: onDemand(async () => (await import('../message/ForwardLayers.tsx')).ReportLayer),
  groupMenu: onDemand(async () => (await import('../group/GroupMenu.tsx')).GroupMenu),
  todos: onDemand(async () => (await import('../group/TodoSheet.tsx')).TodoSheet),
  todoHelper: onDemand(async () => (await import('../group/TodoHelperSheet.tsx')).TodoHelperSheet),
  readers: onDemand(async () => (await import('../group/ReadReceiptSheet.tsx')).ReadReceiptSheet),
  text: onDemand(async () => (await import('../message/TextSheet.tsx')).TextSheet),
  chips: onDemand(async () => (await import('../message/ChipsPage.tsx')).ChipsPage),
  words: onDemand(async () => (await import('../message/SelectedWords.tsx')).SelectedWords),
  colleague: onDemand(
    async () => (await import('../colleagues/ColleagueGroupSheet.tsx')).ColleagueGroupSheet,
  ),
  colleagueWork: onDemand(
    async () => (await import('../colleagues/BackgroundWork.tsx')).BackgroundWorkDialog,
  ),
  handover: onDemand(async () => (await import('../colleagues/HandoverLayer.tsx')).HandoverLayer),
  askAssistance: onDemand(async () => (await assistance()).AskAssistanceLayer),
  assistance: onDemand(async () => (await assistance()).AssistanceLayer),
  ai: onDemand(async () => (await import('../info/AiCardLayer.tsx')).AiCardLayer),
  images: onDemand(async () => (await viewers()).ImageLayer),
  video: onDemand(async () => (await viewers()).VideoLayer),
  preview: onDemand(async () => (await viewers()).PreviewLayer),
  place: onDemand(async () => (await viewers()).PlaceLayer),
  result: onDemand(async () => (await import('../viewers/ResultLayer.tsx')).ResultLayer),
}

/** Draws the sheets and viewers over the chat, whichever page of it is open. */
export function ChatLayersHost() {
  const { layers } = useVisit()
  const { open } = useStore(layers)
  return (
    <div className={styles.layers}>
      {open.map(({ what: layer, number, close }) => {
        // The cast is needed because TypeScript can't tie the looked-up component to the type of
        // this very layer; the mapped type of `components` is what guarantees that they match. The
        // entries are optional there, so undefined stays possible.
        const Component = components[layer.kind] as ComponentType<LayerProps<ChatLayer['kind']>> | undefined
        // The key is the layer's number and not its kind: when one colleague's sheet replaces
        // another's, React then mounts a new one instead of passing on the old one's state. This
        // counts on numbers not being reused.
        return Component && <Component key={number} layer={layer} onClose={close} />
      })}
    </div>
  )
}
