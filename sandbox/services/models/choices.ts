/*
 * Handles the two calls that choose a model, one for a single coding session and one for the
 * assistant as a whole. Both check the choice before touching any state, then store it under a
 * raised revision and announce it with that number.
 */
import { type Methods, world } from '../../computer/method.ts'
import { flag, optional, params, ShapeError, text } from '../../core/shape.ts'
import { findModel } from './catalogue.ts'
import { ownProvider } from './config.ts'
import { chooseCodeModel, raiseRevision, workspaceModel } from './sessionModels.ts'
import { changeDefaultModel, hostedProvider } from './settings.ts'

export const sessionModelMethods: Methods = {
  'session.setModel': (call) => {
    const { sessionId, providerId, model, updateDefault } = params(call, {
      sessionId: text,
      providerId: text,
      model: text,
      updateDefault: optional(flag),
      createIfMissing: optional(flag),
      cwd: optional(text),
      colleagueId: optional(text),
      world,
    })
    checkModel(providerId, model)
    const { computer } = call
    // Other changes to the session share this counter, so the number can jump by more than one
    // between two choices of model.
    const revision = raiseRevision(computer, sessionId)
    chooseCodeModel(computer, sessionId, { providerId, model, revision })
    if (updateDefault) changeDefaultModel(computer, providerId, model)
    computer.notify('__sessions__', { world: 'code', sessionId, providerId, model, revision })
    return { revision }
  },

  'workspace.setModel': (call) => {
    const { sessionId, providerId, model } = params(call, {
      sessionId: text,
      providerId: text,
      model: text,
      world,
    })
    checkModel(providerId, model)
    const { computer } = call
    const modelRevision = workspaceModel(computer).revision + 1
    // Changes the computer's one stored choice in place. Its revision starts at 0, so the first
    // choice answers 1.
    Object.assign(workspaceModel(computer), { providerId, model, revision: modelRevision })
    computer.notify('__sessions__', { world: 'workspace', sessionId, providerId, model, modelRevision })
    return { modelRevision }
  },
}

function checkModel(providerId: string, model: string) {
  // A relay model may be named by an alias, an own model only by its exact name, and any other
  // provider has none.
  const isKnown =
    providerId === hostedProvider
      ? findModel(model)
      : providerId === ownProvider.id && ownProvider.models.includes(model)
  if (!isKnown) throw new ShapeError(`there is no model ${model} of ${providerId}`)
}
