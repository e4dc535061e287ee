import { account } from './account'
import { community } from './community'
import type { Service } from './core/server'
import { desk } from './desk'
import { disease } from './disease'
import { herd } from './herd'
import { immune } from './immune'
import { pictures } from './pictures'
import { points } from './points'
import { prices } from './prices'

/** Every folder that answers requests. */
export const services: Service[] = [account, community, desk, disease, herd, immune, pictures, points, prices]
