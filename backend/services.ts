import { account } from './account'
import type { Service } from './core/server'

/** Every folder that answers requests. */
export const services: Service[] = [account]
