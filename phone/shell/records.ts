import { newNumber } from '../http'
import type { Receive } from '../link'

/** Others work on the farm too. */
const FRESH_MS = 60_000

/** What the phone knows of one page and the farm's records. */
export class Records {
  /** Functions of the page that load again what it shows. */
  readonly reloads: Receive[] = []
  /** They may have changed since the page last asked. */
  outdated = false
  /** The page loads again by itself, and nobody has touched the phone since: it says nothing, and hears no bad news. */
  quiet = false
  /** Requests under way. */
  asking = 0
  /** By the clock of the day: the other one may stand still while the phone sleeps. */
  lastAnswer = Date.now()
  /** Another one when what is sent from now on belongs to no earlier entry. */
  page = newNumber()
  begunAt = Date.now()

  beginEntry() {
    this.page = newNumber()
    this.begunAt = Date.now()
  }

  seenAgain() {
    if (Date.now() - this.lastAnswer >= FRESH_MS) this.outdated = true
  }

  loadAgain() {
    if (!this.reloads.length) return
    this.outdated = false
    this.quiet = true
    for (const reload of this.reloads) reload(undefined as never)
  }
}
