import type { Receive } from '../link'

/** Others work on the farm too. */
const FRESH_MS = 60_000
/** Whoever taps has decided by what was there so long before. */
const READING_MS = 400

/**
 * What one page knows of the farm's records, and its person by it: whether they may have changed since the page asked,
 * whether it loads them again by itself, and how new those are that were seen.
 */
export class Records {
  /** When the back-end gave the newest records that were seen on any page, by its own clock. */
  static seen = 0
  /** The same as the entry on this page was begun: what was booked later, its sender couldn't know. */
  known = Records.seen
  /** Functions of the page that load again. A form has none: what it loads for itself shows no entries. */
  readonly reloads: Receive[] = []
  /** They may have changed since the page last asked. */
  outdated = false
  /** The page loads again by itself, and nobody has touched it since: it says nothing, and hears no bad news. */
  quiet = false
  /** Requests under way. */
  asking = 0
  /** By the clock of the day: the other one may stand still while the phone sleeps. */
  private lastAnswer = Date.now()
  /** When each part of what is shown was given: a page is as new as its oldest part. */
  private readonly parts = new Map<string, number>()
  private reading = 0

  constructor(private readonly isInSight: () => boolean) {}

  /** The page shows an answer. A question that comes again begins the page anew. */
  show(question: string, time: number) {
    this.lastAnswer = Date.now()
    if (this.parts.has(question)) this.parts.clear()
    this.parts.set(question, time)
    // What was there when the app started counts as seen.
    Records.seen ||= time
    this.read()
  }

  /** Records are known once they have been in sight for a moment, and no more are coming. */
  private read() {
    clearTimeout(this.reading)
    this.reading = window.setTimeout(() => {
      if (this.reloads.length && this.parts.size && !this.asking && this.isInSight())
        Records.seen = Math.max(Records.seen, Math.min(...this.parts.values()))
    }, READING_MS)
  }

  seenAgain() {
    if (Date.now() - this.lastAnswer >= FRESH_MS) this.outdated = true
    this.read()
  }

  loadAgain() {
    if (!this.reloads.length) return
    this.outdated = false
    this.quiet = true
    for (const reload of this.reloads) reload(undefined as never)
  }
}
