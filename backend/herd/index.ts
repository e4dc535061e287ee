import type { Service } from '../core/server'
import { penPigs } from './batches'
import { home } from './home'
import { housing } from './houses'
import { reporting } from './reports'

const parts: Service[] = [housing, penPigs, home, reporting]

export const herd: Service = (on, ctx, app) => parts.forEach(part => part(on, ctx, app))
