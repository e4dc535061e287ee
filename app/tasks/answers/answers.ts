/** What the form asks about a sow, by the kind of her to-do. */
import type { Component, ComputedRef } from 'vue'
import { Due, Overdue, type SowDue } from '@contract/codes'
import type { Feedback } from '@contract/herd'
import CheckAnswer from './CheckAnswer.vue'
import FarrowingAnswer from './FarrowingAnswer.vue'
import HeatAnswer from './HeatAnswer.vue'
import MatingAnswer from './MatingAnswer.vue'
import WeaningAnswer from './WeaningAnswer.vue'

/** What each of these components tells the form. What it keeps for the next sow is its own business. */
export interface Answer {
  /** The text of what is missing; empty when nothing is. */
  problem(): string | undefined
  feedback(): Feedback
  /** She isn't moved, so nobody is asked for a house. */
  staysInHouse?: ComputedRef<boolean>
}

const heat = { title: '发情反馈', fields: HeatAnswer }
interface Question {
  title: string
  fields: Component
}
export const answers: Record<SowDue, Question> & Record<number, Question> = {
  [Due.Breed]: heat,
  [Due.BreedInHeat]: heat,
  [Overdue.Breed]: heat,
  [Overdue.BreedAgain]: heat,
  [Due.BreedAgain]: { title: '配种反馈', fields: MatingAnswer },
  [Due.CheckPregnancy]: { title: '妊娠反馈', fields: CheckAnswer },
  [Due.Farrow]: { title: '生产信息', fields: FarrowingAnswer },
  [Due.Wean]: { title: '断奶反馈', fields: WeaningAnswer },
}
