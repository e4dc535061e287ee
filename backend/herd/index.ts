/*
 * Joins the herd's services into one. Each part gets the same `on`, `ctx` and `app` to register
 * its own actions, and a hook tries `prepareHerd` for the farm of the request's account before the
 * handler runs. A request without an account goes straight on.
 */
import { inOneRead } from '../core/database'
import type { Service } from '../core/server'
import { memberOf, sentBy } from '../core/sessions'
import { penPigs } from './penPigs'
import { breeding } from './breeding'
import { choices } from './choices'
import { confirming } from './confirm'
import { summary } from './summary'
import { todos } from './todos'
import { housing } from './houses'
import { leavingHerd } from './leaving'
import { sowList } from './sowList'
import { herdReader, watchHerds } from '../model/memory'
import { piglets } from './piglets'
import { sowHistory } from './sowHistory'
import { monthLists } from './monthLists'
import { reminding } from './reminders'
import { register } from './register'
import { reporting } from './reports'
import { subjects } from './subjects'

const parts: Service[] = [
  register,
  breeding,
  piglets,
  leavingHerd,
  confirming,
  sowList,
  choices,
  monthLists,
  sowHistory,
  housing,
  penPigs,
  summary,
  reminding,
  todos,
  reporting,
  subjects,
]

export const herd: Service = (on, ctx, app) => {
  for (const part of parts) part(on, ctx, app)
  watchHerds(ctx.db)
  const prepareHerd = herdReader(ctx)
  app.addHook('preHandler', async request => {
    const account = sentBy(ctx, request)
    if (account === null) return
    try {
      // `memberOf` is called inside the `try` too, so an account it throws for doesn't stop the
      // request here; the handler still runs.
      await inOneRead(ctx.db, () => prepareHerd(memberOf(ctx, account).farm))
    } catch {
      // In a damaged file. Requests that need what can't be read fail by themselves, and all others are answered.
    }
  })
}
