/*
 * Creates a farm with what it needs for a start, and reads and changes its profile and the days of
 * its breeding cycle. `CYCLE` ties the form's fields to the columns and drives the insert, the
 * listing, the checks and the update. Edits to an existing farm pass through `corrected`, which
 * weighs the form against the stored values, so that an old form does not overwrite newer data.
 * The checks come after that step and before the write.
 */
import type { Farm, FieldFault } from '@contract/account'
import { ListUnits, UpdateUnits, updateUnitsBreedingTemp } from '@contract/account'
import type { Taken } from '@contract/action'
import { HouseType, houseTypeNames } from '@contract/codes'
import { cycle } from '@contract/cycle'
import { nearestPlaces, placeByNames } from '@contract/regions'
import { addMessage } from '../chat/channels'
import type { Context } from '../core/context'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import { corrected } from '../herd/checks'
import { addHouse } from '../herd/houses'
import type { CycleDays } from '../model/duties'
import { firstReminders, firstVaccines } from './newfarm'

interface FarmRow extends CycleDays {
  id: number
  name: string
  contact: string
  province: string
  city: string
  district: string
  /** Code of the district. */
  region: string
  address: string
  lat: number
  lng: number
}
/**
 * Undefined when there is no such farm, which callers use to recognise a person without one.
 */
export const farmOf = (ctx: Context, id: number) =>
  ctx.db.prepare<[number], FarmRow>('select * from farm where id = ?').get(id)

type Profile = Pick<
  FarmRow,
  'name' | 'contact' | 'province' | 'city' | 'district' | 'address' | 'lat' | 'lng'
>
/**
 * The names decide. Only if they match no place does the nearest one to the point supply the code.
 */
const regionOf = ({ province, city, district, lat, lng }: Profile) =>
  (placeByNames(province, city, district) ?? nearestPlaces(lat, lng)[0]).code

/** The breeding cycle's days: field of the form, column. */
const CYCLE = [
  ['lactationDays', 'weaning_days'],
  ['daysAfterLactation', 'empty_days'],
  ['childCareDays', 'nursery_days'],
  ['fattenDays', 'fatten_days'],
  ['estrusBreedingDays', 'gilt_days'],
  ['pregnantDays', 'pregnant_days'],
] as const

/** A farm that can be worked with at once: forms need a house, the home tab its reminders. */
export function createFarm(ctx: Context, owner: number, profile: Profile) {
  // The column names and the usual values are both generated from `CYCLE`, so they stay in the
  // same order. A field added there needs a column in the table and an entry in `cycle`.
  const farm = Number(
    ctx.db
      .prepare(
        `insert into farm (name, contact, province, city, district, region, address, lat, lng, created_at,
           ${CYCLE.map(([, column]) => column).join()})
         values (@name, @contact, @province, @city, @district, @region, @address, @lat, @lng, @now,
           ${CYCLE.map(([field]) => cycle[field].usual).join()})`,
      )
      .run({ ...profile, region: regionOf(profile), now: ctx.now() }).lastInsertRowid,
  )
  // Makes the creator the farm's administrator; through this row his later requests find the farm.
  ctx.db
    .prepare("insert into member (account_id, farm_id, role) values (?, ?, 'ORG_PG_ADMIN')")
    .run(owner, farm)

  const addReminder = ctx.db.prepare(
    `insert into reminder (farm, name, type, event, days, effect, text)
     values (@farm, @name, @type, @event, @days, @effect, @text)`,
  )
  for (const reminder of firstReminders) addReminder.run({ farm, ...reminder })

  const addVaccine = ctx.db.prepare('insert into vaccine (farm, model_id, name) values (?, ?, ?)')
  // The model ids count from 1, so a vaccine's place in `firstVaccines` decides its id. Reordering
  // that list would give new farms other ids for the same names.
  firstVaccines.forEach((name, i) => addVaccine.run(farm, i + 1, name))

  const channel = ctx.db
    .prepare('insert into channel (farm, name, subhead, intro) values (?, ?, ?, ?)')
    .run(farm, '丰栏客服', '使用中的问题可以在这里提问', '这里可以询问使用中的问题，客服看到后会在这里回复。')
  // The greeting is stored URI-encoded, unlike the channel's name and intro above.
  addMessage(ctx, Number(channel.lastInsertRowid), '丰栏客服', encodeURI('您好，有问题请在这里留言。'))

  const { Gilts, Mating, Pregnant, Farrowing, Nursery, Fattening } = HouseType
  // One house of each listed type, named after the type with the number 1.
  for (const locType of [Gilts, Mating, Pregnant, Farrowing, Nursery, Fattening])
    addHouse(ctx, farm, { locType, roomId: `${houseTypeNames[locType]}1舍`, colsQty: 10 })
  return farm
}

/**
 * The code of the region is worked out anew on each update, so it follows a changed address.
 */
const updateFarm = (ctx: Context, farm: number, profile: Profile) =>
  ctx.db
    .prepare(
      `update farm set name = @name, contact = @contact, province = @province, city = @city, district = @district,
         region = @region, address = @address, lat = @lat, lng = @lng where id = @farm`,
    )
    .run({ ...profile, region: regionOf(profile), farm })

function profileFrom(sent: Taken<typeof UpdateUnits>): Profile {
  // `refuse` does not return, so the first fault found ends the request, and the coordinates are
  // known to be numbers after the null check.
  if (!sent.unitName) refuse('请填写猪场名称')
  if (!sent.contactName) refuse('请填写联系人')
  if (!sent.address) refuse('请填写详细地址')
  if (sent.latitude === null || sent.longitude === null) refuse('请选择猪场位置')
  if (Math.abs(sent.latitude) > 90 || Math.abs(sent.longitude) > 180) refuse('请选择猪场位置')
  return {
    name: sent.unitName,
    contact: sent.contactName,
    province: sent.provinceName,
    city: sent.cityName,
    district: sent.districtName,
    address: sent.address,
    lat: sent.latitude,
    lng: sent.longitude,
  }
}

function correctedProfile(farm: FarmRow, sent: Taken<typeof UpdateUnits>) {
  // The stored values under the form's field names, so that they can be compared with what was
  // sent.
  const now = {
    unitName: farm.name,
    contactName: farm.contact,
    address: farm.address,
    latitude: farm.lat,
    longitude: farm.lng,
  }
  // The address and both coordinates describe one place, so a conflict in one of the three is told
  // with the same sentence.
  const place = `猪场地址已改为${farm.district}${farm.address}`
  const form = corrected(sent, now, {
    unitName: `猪场名称已改为${farm.name}`,
    contactName: `联系人已改为${farm.contact}`,
    address: place,
    latitude: place,
    longitude: place,
  })
  // Checked after merging, so the rules apply to what will be stored and not just to what was
  // typed.
  const profile = profileFrom({ ...sent, ...form })
  // The names of the region follow the point.
  const { province, city, district } = farm
  // An old form may carry the names of the former district. If the merged point equals the stored
  // one, the stored names are kept; if it has moved, the names sent with it are taken.
  const stays = profile.lat === farm.lat && profile.lng === farm.lng
  return stays ? { ...profile, province, city, district } : profile
}

type Days<Value> = Record<(typeof CYCLE)[number][0], Value>
/** The form marks the fields that are refused, but not these two: their fault is told as a message. */
const UNMARKED = ['estrusBreedingDays', 'pregnantDays']

export const farmProfile: Service = (on, ctx) => {
  on.read(ListUnits, (_input, who) => {
    const farm = farmOf(ctx, who.farm)
    if (!farm) return { data: [] }
    const profile: Farm = {
      unitName: farm.name,
      stateName: farm.province,
      cityName: farm.city,
      districtName: farm.district,
      address: farm.address,
      contactName: farm.contact,
      latitude: farm.lat,
      longitude: farm.lng,
      unitDays: CYCLE.map(([field, column]) => ({
        point_id: cycle[field].point,
        interval_start_days: farm[column],
      })),
      isEnableUpdateDays: '1',
    }
    return { data: [profile] }
  })

  on.ownEdit(UpdateUnits, (sent, who) => {
    if (who.role === 'ORG_PIG_VIEW') refuse('抱歉 观察员无此权限')
    // Comes before the choice between creating and changing, so an incomplete form does neither.
    const profile = profileFrom(sent)
    if (!who.farm) return { data: createFarm(ctx, who.account, profile) }
    // A creation that is repeated because its answer got lost changes the farm that it has made.
    if (!sent.unitId && who.role !== 'ORG_PG_ADMIN') refuse('您已加入其他猪场，请重新打开应用')
    // A form that names its farm is merged with the stored state. One without an id was filled in
    // before there was anything to compare, so it is written as it stands.
    updateFarm(ctx, who.farm, sent.unitId ? correctedProfile(farmOf(ctx, who.farm)!, sent) : profile)
    return { data: who.farm }
  })

  on.farmEdit(updateUnitsBreedingTemp, (form, who) => {
    const farm = farmOf(ctx, who.farm)!
    // Pairs of field and stored days, and below them the sentence for a conflict in that field;
    // `Object.fromEntries` turns both into records.
    const now = CYCLE.map(([field, column]) => [field, farm[column]])
    const says = CYCLE.map(([field, column]) => [field, `${cycle[field].label}已改为${farm[column]}天`])
    const sent = corrected(
      form,
      Object.fromEntries(now) as Days<number>,
      Object.fromEntries(says) as Days<string>,
    )
    // Both limits are allowed values. Empty and fractional days are faults as well. The faults are
    // collected in the order of `CYCLE`, so the first one there supplies the message.
    const faults: FieldFault[] = CYCLE.flatMap(([field]) => {
      const { label, least, most } = cycle[field]
      const days = sent[field]
      const fits = days !== null && Number.isInteger(days) && days >= least && days <= most
      return fits ? [] : [{ errField: field, errDiscript: `${label}应在${least}到${most}天之间` }]
    })
    // Comes first, because a fault the form cannot mark would go unnoticed behind marked ones. The
    // empty list keeps the form from marking anything.
    const unmarked = faults.find(({ errField }) => UNMARKED.includes(errField))
    if (unmarked) refuse(unmarked.errDiscript, { data: [] })
    if (faults.length) refuse(faults[0].errDiscript, { data: faults })
    ctx.db
      .prepare(
        `update farm set ${CYCLE.map(([field, column]) => `${column} = @${field}`).join(', ')} where id = @farm`,
      )
      .run({
        farm: who.farm,
        ...Object.fromEntries(CYCLE.map(([field]) => [field, sent[field]])),
      })
    return { data: who.farm }
  })
}
