/** Records that the pages of houses hand to each other. */

/** A house whose name is to be changed, under `houseRevampObj`. */
export interface RenamedHouse {
  houseReviseTitle: string
  houseFullName: string
  houseType: string
  houseTypeId: number
  /** What was typed of the name. */
  houseName: string
  houseId: string | number
  colTotal: number
}

/** The house whose page opens, under `houseDetails`. */
export interface HouseDetails {
  houseId: string | number
  roomName?: string
}
