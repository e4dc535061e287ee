import { account } from './account'
import type { Service } from './core/server'
import { disease } from './disease'
import { immune } from './immune'
import { pictures } from './pictures'

/** Every folder that answers requests. */
export const services: Service[] = [account, disease, immune, pictures]
