/** A line of the report. */
export interface Measured {
  what: string
  figure: string
  goal: string
  met: boolean
}

export const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]
