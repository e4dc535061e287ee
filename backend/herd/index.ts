import type { Service } from '../core/server'
import { penPigs } from './penPigs'
import { breeding } from './breeding'
import { choices } from './choices'
import { confirming } from './confirm'
import { summary } from './summary'
import { todos } from './todos'
import { housing } from './houses'
import { leavingHerd } from './leaving'
import { sowList } from './sowList'
import { duties } from '../model/duties'
import { piglets } from './piglets'
import { sowHistory } from './sowHistory'
import { monthLists } from './monthLists'
import { reminding } from './reminders'
import { register } from './register'
import { reporting } from './reports'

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
]

export const herd: Service = (on, ctx, app) => {
  for (const part of parts) part(on, ctx, app)
  // The first list would else wait for three years of a large farm's diary.
  app.addHook('onReady', async () => {
    for (const farm of ctx.db.prepare<[], number>('select id from farm').pluck().all()) duties(ctx, farm)
  })
}
