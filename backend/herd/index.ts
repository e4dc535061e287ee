import type { Service } from '../core/server'
import { penPigs } from './batches'
import { breeding } from './breeding'
import { todos } from './confirm'
import { home } from './home'
import { housing } from './houses'
import { leavingHerd } from './leaving'
import { lists } from './lists'
import { duties } from './model/duties'
import { piglets } from './piglets'
import { profile } from './profile'
import { records } from './records'
import { register } from './register'
import { reporting } from './reports'

const parts: Service[] = [
  register,
  breeding,
  piglets,
  leavingHerd,
  todos,
  lists,
  records,
  profile,
  housing,
  penPigs,
  home,
  reporting,
]

export const herd: Service = (on, ctx, app) => {
  for (const part of parts) part(on, ctx, app)
  // The first list would else wait for three years of a large farm's diary.
  app.addHook('onReady', async () => {
    for (const farm of ctx.db.prepare<[], number>('select id from farm').pluck().all()) duties(ctx, farm)
  })
}
