import { account } from './account'
import { chat } from './chat'
import { community } from './community'
import type { Service } from './core/server'
import { desk } from './desk'
import { disease } from './disease'
import { herd } from './herd'
import { immune } from './immune'
import { mall } from './mall'
import { pictures } from './pictures'
import { points } from './points'
import { prices } from './prices'

/** Every folder that answers requests. */
export const services: Service[] = [
  account,
  chat,
  community,
  desk,
  disease,
  herd,
  immune,
  mall,
  pictures,
  points,
  prices,
]
