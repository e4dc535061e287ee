import { account } from './account'
import type { Service } from './core/server'
import { immune } from './immune'
import { pictures } from './pictures'

/** Every folder that answers requests. */
export const services: Service[] = [account, immune, pictures]
