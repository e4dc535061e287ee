import type { UpdateUnits, updateUnitsBreedingTemp } from '@contract/account'
import type { Input } from '@contract/action'
import { currentFarm, keepCycleDays, keepFarm, type CycleDays } from '@/framework/storage'
import { farmId, service } from './operations'

interface FarmOfSession {
  unitId: string | number
  farmName: string
  /** The address within the district. */
  farmAddrs: string
  provinceName: string
  cityName: string
  districtName: string
  farmContact: string
  latitude: string | number
  longitude: string | number
  /** Days, as the profile's fields hold them. */
  cycleData?: CycleDays
}

/** The farm's profile and its breeding days. */
export class bizPigFarm {
  private farm = service('QX_PigRecord', 'pigrecord')
  unitId = farmId()

  GetPigFarm = this.farm.get('ListUnits', () => ({ unitId: farmId() }))
  /** Without a current farm it makes the account's first one. */
  UpdateFarm = this.farm.post(
    'UpdateUnits',
    (farm: Omit<Input<typeof UpdateUnits>, 'typeId' | 'unitId'>) => ({
      ...farm,
      typeId: 0,
      unitId: farmId(),
    }),
  )
  updateUnitsBreedingTemp = this.farm.post(
    'updateUnitsBreedingTemp',
    (days: Omit<Input<typeof updateUnitsBreedingTemp>, 'unitId'>) => ({ unitId: farmId(), ...days }),
  )

  /** Keeps the farm as the session's current one, so that the next request already belongs to it. */
  setCurFarm = (farm: FarmOfSession) => {
    const { unitId, farmName, farmAddrs, farmContact, provinceName, cityName, districtName, cycleData } = farm
    keepFarm({
      ...currentFarm(),
      curPigfarmId: String(unitId),
      curPigfarmName: farmName,
      address: farmAddrs,
      provinceName,
      cityName,
      districtName,
      contactName: farmContact,
      latitude: String(farm.latitude),
      longitude: String(farm.longitude),
    })
    if (cycleData) keepCycleDays(cycleData)
  }
  Refresh = () => {
    this.unitId = farmId()
  }
}
