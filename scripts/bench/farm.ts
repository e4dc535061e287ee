/** A farm with three years of records, written straight into a data file: entry by entry it would take minutes. */
import { addAccount } from '../../backend/account/accounts'
import { createFarm } from '../../backend/account/farm'
import { hashAtStart } from '../../backend/account/passwords'
import { makeContext, type Context } from '../../backend/core/context'
import { openDatabase } from '../../backend/core/database'
import { PASSWORD } from '../../tests/system'

export const OWNER = '13900000001'
/** From mating to mating: 114 days pregnant, 21 with her litter, 8 empty. */
const CYCLE = 143
const CYCLES = 7

export const daysSinceMating = (sow: number) => (sow * 89) % CYCLE
/** The ids of so many pregnant sows. */
export const pregnantSows = (count: number) =>
  Array.from({ length: 2 * count }, (_, place) => place + 1)
    .filter(id => daysSinceMating(id) < 114)
    .slice(0, count)

/** Each sow is so many days past her latest mating; `ago` counts days back from today. */
const tables = `
create temp table cow (id integer primary key, past integer);
insert into cow with recursive n(id) as (select 1 union all select id + 1 from n where id < @sows)
  select id, id * 89 % ${CYCLE} from n;
create temp table round (number integer);
insert into round with recursive n(number) as (select 0 union all select number + 1 from n where number < ${CYCLES})
  select number from n;
create temp table birth as
  select row_number() over (order by number desc, past desc, id) litter, id sow, ${CYCLES} + 1 - number parity,
    past + number * ${CYCLE} - 114 ago, 9 + (id + number) % 5 live
  from cow, round where past + number * ${CYCLE} >= 114;
-- Five litters that are weaned on one day share a pen.
create temp table penned as
  select litter, live, ago - 21 ago, dense_rank() over (order by ago desc, place / 5) batch from (
    select *, row_number() over (partition by ago order by litter) - 1 place from birth where ago >= 24);
create temp table pigs as select batch, ago, sum(live) heads from penned group by batch;
`

const animals = `
insert into sow (id, farm, tag, breed, entered_on, parity0)
  select id, @farm, 'A' || id, id % 5 + 1, date(@today, '-1100 days'), id % 3 from cow;
insert into litter (id, farm, sow_id, code, normal, weak, dead, mummy, weight)
  select litter, @farm, sow, 'A' || sow || '-' || parity, live, 0, litter % 3 = 0, 0, live * 1.5 from birth;
insert into house (id, farm, type, name)
  select 1000 + id, @farm, 4 + id % 2, iif(id % 2, '育肥', '保育') || (id + 10) || '舍' from cow where id <= 1 + @sows / 100;
insert into pen (id, house_id, name) select 10000 + id, 1001 + (id - 1) / 20 % (1 + @sows / 100), 'P' || id from cow
  where id <= @sows / 4;
insert into batch (id, farm, pen_id, code, stage, stage_on, opened_on, closed_on, born_on, weight)
  select batch, @farm, 10001 + batch % (@sows / 4), 'B' || batch, iif(ago < 49, 120, 130),
    date(@today, iif(ago < 49, -ago, 49 - ago) || ' days'), date(@today, -ago || ' days'),
    iif(ago > 139, date(@today, (139 - ago) || ' days'), null), julianday(@today) - 2440587.5 - ago - 21, 25
  from pigs;
`

/** In the order in which it happened, since a sow's latest event tells her stage. */
const diary = `
insert into event (farm, account_id, day, at, kind, sow_id, litter_id, batch_id, to_id, stage, house_id, pig_kind, qty,
    weight, result, text)
  select @farm, @account, date(@today, -ago || ' days'), @now - ago * 86400000, kind, sow, litter, batch, taker,
    stage, house, pig_kind, qty, weight, result, text
  from (
    select 0 step, ${CYCLE * (CYCLES + 1)} ago, 'enter' kind, id sow, null litter, null batch, null taker, 6 stage,
      @house house, null pig_kind, null qty, null weight, null result, null text from cow
    union all select 1, past + number * ${CYCLE}, 'mating', id, null, null, null, 3, @house, null, null, null, null, 'D01'
      from cow, round
    union all select 2, past + number * ${CYCLE} - 34, 'check', id, null, null, null, null, null, null, null, null, 1, null
      from cow, round where past + number * ${CYCLE} >= 34
    union all select 3, ago, 'farrow', sow, litter, null, null, 4, @house, null, null, null, null, null from birth
    union all select 4, ago - 21, 'wean', sow, litter, null, null, 6, @house, null, live, live * 6.5, null, null
      from birth where ago >= 21
    union all select 5, ago, 'litterin', null, litter, null, batch, null, null, null, live, 6.5, null, null from penned
    union all select 6, ago - 49, 'finish', null, null, batch, null, null, null, null, null, 25, 45, null
      from pigs where ago >= 49
    union all select 7, ago - 139, 'sale', null, null, batch, null, null, null, 4, heads, 110, null, null
      from pigs where ago > 139)
  order by ago desc, step;
update litter set farrow_id = (select id from event where litter_id = litter.id and kind = 'farrow' and void = 0);
`

const immunisation = `
insert into plan_item (id, farm, vaccine_id, kind, type, days, month_day, dose, valid_days) values
  (1, @farm, 1, 2, 1, 14, null, 1, 10), (2, @farm, 2, 1, 3, 90, null, 2, 10), (3, @farm, 3, 1, 4, 15, null, 2, 10),
  (4, @farm, 4, 1, 2, null, strftime('%m-%d', @today, '+3 days'), 2, 10), (5, @farm, 5, 3, 1, 35, null, 2, 10),
  (6, @farm, 6, 4, 1, 90, null, 2, 10);
create temp table given as select *, dense_rank() over (order by day, plan) shot from (
  select 1 plan, 2 kind, litter_id obj, 0 basis, date(day, '+14 days') day from event where kind = 'farrow'
  union all select 2, 1, sow_id, id, date(day, '+90 days') from event where kind = 'mating'
  union all select 3, 1, sow_id, id, date(day, '+15 days') from event where kind = 'farrow'
  union all select 5, 3, batch, 0, date(@today, (14 - ago) || ' days') from pigs
  union all select 6, 4, batch, 0, date(@today, (69 - ago) || ' days') from pigs)
  where day < date(@today, '-2 days');
insert into shot (id, farm, plan_id, vaccine, kind, day, plan_day, dose, given)
  select shot, @farm, plan, '猪瘟疫苗', kind, day, day, 2, count(*) from given group by shot;
insert into shot_obj (shot_id, plan_id, obj_id, basis, given, qty) select shot, plan, obj, basis, 1, 1 from given;
`

/** SQL of several statements that share one set of values. */
function runAll(ctx: Context, sql: string, values: Record<string, unknown>) {
  for (const statement of sql.split(/;\n/)) if (statement.trim()) ctx.db.prepare(statement).run(values)
}

/** Tables of a farm, and their columns that name rows of it. A shot's basis is an event, or 0. */
const ownRows = {
  account: ['id'],
  farm: ['id'],
  member: ['account_id', 'farm_id'],
  house: ['id', 'farm'],
  pen: ['id', 'house_id'],
  sow: ['id', 'farm'],
  litter: ['id', 'farm', 'sow_id', 'farrow_id', 'house_id'],
  batch: ['id', 'farm', 'pen_id'],
  event: ['id', 'farm', 'account_id', 'sow_id', 'litter_id', 'batch_id', 'to_id', 'house_id'],
  reminder: ['id', 'farm'],
  vaccine: ['id', 'farm'],
  plan_item: ['id', 'farm', 'vaccine_id'],
  shot: ['id', 'farm', 'plan_id'],
  shot_obj: ['id', 'shot_id', 'plan_id', 'obj_id', 'basis'],
}

/** Further farms with the same herd and diary; the ids of each lie a million above those of the one before. */
function addNeighbours({ db }: Context, farms: number) {
  const indexes = db
    .prepare<[], { name: string; sql: string }>(
      "select name, sql from sqlite_schema where type = 'index' and sql is not null",
    )
    .all()
  for (const { name } of indexes) db.exec(`drop index ${name}`)
  db.exec(`create temp table neighbour (shift integer);
    insert into neighbour with recursive n(id) as (select 1 union all select id + 1 from n where id < ${farms - 1})
      select id * 1000000 from n`)
  for (const [table, own] of Object.entries(ownRows)) {
    const columns = db.prepare<[], string>(`select name from pragma_table_info('${table}')`).pluck().all()
    const values = columns.map(column =>
      own.includes(column)
        ? `${column} + iif(${column}, shift, 0)`
        : column === 'mobile'
          ? 'mobile + shift / 1000000'
          : column,
    )
    db.exec(`insert into ${table} select ${values.join()} from neighbour, (select * from ${table})`)
  }
  for (const { sql } of indexes) db.exec(sql)
}

export function writeFarm(file: string, sows: number, farms = 1) {
  const ctx = makeContext(openDatabase(file), {} as Context['settings'])
  const account = addAccount(ctx, OWNER, hashAtStart(PASSWORD))
  const farm = createFarm(ctx, account, {
    name: '大猪场',
    contact: '张三',
    province: '湖南省',
    city: '长沙市',
    district: '长沙县',
    address: '1号',
    lat: 28.2,
    lng: 113.1,
  })
  const house = ctx.db.prepare('select min(id) from house').pluck().get()
  const values = { sows, farm, account, house, today: ctx.today(), now: ctx.now() }
  ctx.db.pragma('synchronous = off')
  ctx.db.pragma('journal_mode = memory')
  ctx.db.pragma('foreign_keys = off')
  ctx.db.transaction(() => {
    for (const part of [tables, animals, diary, immunisation]) runAll(ctx, part, values)
  })()
  if (farms > 1) addNeighbours(ctx, farms)
  ctx.db.close()
}
