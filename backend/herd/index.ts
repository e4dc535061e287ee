import type { Service } from '../core/server'
import { penPigs } from './batches'
import { breeding } from './breeding'
import { todos } from './confirm'
import { home } from './home'
import { housing } from './houses'
import { leavingHerd } from './leaving'
import { lists } from './lists'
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

export const herd: Service = (on, ctx, app) => parts.forEach(part => part(on, ctx, app))
