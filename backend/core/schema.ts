/**
 * The tables of the data file. A step that has been in use is never edited: changes are a new step at the end.
 * Rows that history refers to are hidden (`gone`), not deleted.
 */
const id = 'id INTEGER PRIMARY KEY AUTOINCREMENT'
/**
 * The column is `farm` in tables that use this piece, but `farm_id` in those that write it out,
 * such as sms and member, so queries have to use the right one. REFERENCES without a column means
 * the primary key of the table farm. SQLite checks it only on connections where foreign_keys is
 * on. The text is pasted into steps that have been in use, so changing it here changes them too.
 */
const farm = 'farm INTEGER NOT NULL REFERENCES farm'
/**
 * For rows that need an account. Where one may be missing, as in event and message, the column is
 * written out without NOT NULL. The name `account_id` matters to those who paste it: the primary
 * key of answered and several indexes name that column.
 */
const account = 'account_id INTEGER NOT NULL REFERENCES account'

/**
 * A session is found by the SHA-256 of its token, so the token itself can't be read from the data
 * file. The primary key of member is the account alone: an account belongs to one farm at most,
 * and `memberOf` answers farm 0 where there is no row. member_gone has its own id instead, so one
 * mobile may be listed there repeatedly. Accounts without an openid hold NULL, which UNIQUE lets
 * occur any number of times; an empty text could be there only once.
 */
const accounts = `
CREATE TABLE account (${id}, mobile TEXT NOT NULL UNIQUE, password TEXT NOT NULL DEFAULT '',
  name TEXT NOT NULL DEFAULT '', head_img TEXT NOT NULL DEFAULT '', openid TEXT UNIQUE, created_at INTEGER NOT NULL);
CREATE TABLE session (token_hash TEXT PRIMARY KEY, ${account}, used_at INTEGER NOT NULL) WITHOUT ROWID;
CREATE INDEX session_account ON session (account_id);
CREATE TABLE farm (${id}, name TEXT NOT NULL, contact TEXT NOT NULL, province TEXT NOT NULL, city TEXT NOT NULL,
  district TEXT NOT NULL, region TEXT NOT NULL, address TEXT NOT NULL, lat REAL NOT NULL, lng REAL NOT NULL,
  weaning_days INTEGER NOT NULL DEFAULT 21, empty_days INTEGER NOT NULL DEFAULT 7,
  gilt_days INTEGER NOT NULL DEFAULT 160, pregnant_days INTEGER NOT NULL DEFAULT 114,
  nursery_days INTEGER NOT NULL DEFAULT 70, fatten_days INTEGER NOT NULL DEFAULT 160, created_at INTEGER NOT NULL);
CREATE TABLE sms (${id}, mobile TEXT NOT NULL, kind TEXT NOT NULL, code TEXT NOT NULL DEFAULT '',
  text TEXT NOT NULL DEFAULT '', farm_id INTEGER REFERENCES farm, sent_at INTEGER NOT NULL,
  tries INTEGER NOT NULL DEFAULT 0, used INTEGER NOT NULL DEFAULT 0);
CREATE INDEX sms_mobile ON sms (mobile, kind);
CREATE TABLE member (account_id INTEGER PRIMARY KEY REFERENCES account, farm_id INTEGER NOT NULL REFERENCES farm,
  role TEXT NOT NULL);
CREATE INDEX member_farm ON member (farm_id);
CREATE TABLE member_gone (${id}, farm_id INTEGER NOT NULL REFERENCES farm, mobile TEXT NOT NULL, role TEXT NOT NULL,
  gone_at INTEGER NOT NULL);
CREATE TABLE sales_link (farm_id INTEGER NOT NULL REFERENCES farm, manager_id INTEGER NOT NULL,
  PRIMARY KEY (farm_id, manager_id)) WITHOUT ROWID;
CREATE TABLE setting (key TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;
`

/**
 * Names are unique only among rows with gone = 0, so the name of a hidden house or pen can be used
 * again. Likewise a pen has one open batch at most, beside any number of closed ones. `to_id` has
 * no REFERENCES because its table depends on the kind: for 'foster' it is a litter, hence the two
 * indexes split by kind. SQLite uses a partial index only if the query implies its condition, so
 * queries must say void = 0. With seq at 100, the first reminder gets id 101.
 */
const herd = `
CREATE TABLE house (${id}, ${farm}, type INTEGER NOT NULL, name TEXT NOT NULL, gone INTEGER NOT NULL DEFAULT 0);
CREATE UNIQUE INDEX house_name ON house (farm, name) WHERE gone = 0;
CREATE TABLE pen (${id}, house_id INTEGER NOT NULL REFERENCES house, name TEXT NOT NULL,
  gone INTEGER NOT NULL DEFAULT 0);
CREATE UNIQUE INDEX pen_name ON pen (house_id, name) WHERE gone = 0;

CREATE TABLE sow (${id}, ${farm}, tag TEXT NOT NULL, tag2 TEXT, breed INTEGER NOT NULL, born_on TEXT,
  parity0 INTEGER NOT NULL DEFAULT 0, returns0 INTEGER NOT NULL DEFAULT 0, fresh_from INTEGER NOT NULL DEFAULT 0,
  entered_on TEXT NOT NULL);
CREATE INDEX sow_tag ON sow (farm, tag);

CREATE TABLE litter (${id}, ${farm}, sow_id INTEGER NOT NULL REFERENCES sow, farrow_id INTEGER,
  code TEXT NOT NULL, normal INTEGER NOT NULL, weak INTEGER NOT NULL, dead INTEGER NOT NULL, mummy INTEGER NOT NULL,
  difficult INTEGER NOT NULL DEFAULT 0, weights TEXT NOT NULL DEFAULT '', weight REAL NOT NULL DEFAULT 0,
  wait INTEGER NOT NULL DEFAULT 0, house_id INTEGER REFERENCES house);
CREATE INDEX litter_sow ON litter (sow_id);
CREATE INDEX litter_farm ON litter (farm);

CREATE TABLE batch (${id}, ${farm}, pen_id INTEGER NOT NULL REFERENCES pen, code TEXT NOT NULL,
  stage INTEGER NOT NULL, stage_on TEXT NOT NULL, opened_on TEXT NOT NULL, closed_on TEXT,
  born_on REAL NOT NULL, weight REAL NOT NULL DEFAULT 0);
CREATE UNIQUE INDEX batch_pen ON batch (pen_id) WHERE closed_on IS NULL;
CREATE INDEX batch_farm ON batch (farm, closed_on);

CREATE TABLE event (${id}, ${farm}, kind TEXT NOT NULL, day TEXT NOT NULL, at INTEGER NOT NULL,
  account_id INTEGER REFERENCES account, void INTEGER NOT NULL DEFAULT 0,
  sow_id INTEGER REFERENCES sow, litter_id INTEGER REFERENCES litter, batch_id INTEGER REFERENCES batch, to_id INTEGER,
  stage INTEGER, house_id INTEGER REFERENCES house, pig_kind INTEGER, qty INTEGER, weight REAL,
  result INTEGER, reason INTEGER, text TEXT);
CREATE INDEX event_sow ON event (sow_id, id) WHERE sow_id IS NOT NULL;
CREATE INDEX event_litter ON event (litter_id, kind, qty, weight) WHERE litter_id IS NOT NULL AND void = 0;
CREATE INDEX event_batch ON event (batch_id, kind, qty) WHERE batch_id IS NOT NULL AND void = 0;
CREATE INDEX event_batch_in ON event (to_id, qty) WHERE to_id IS NOT NULL AND kind <> 'foster' AND void = 0;
CREATE INDEX event_foster_in ON event (to_id, qty) WHERE kind = 'foster' AND void = 0;
-- The latest entry of each holds a sow's stage, house, "not in heat yet" and pregnancy check.
CREATE INDEX event_stage ON event (sow_id, id, stage, day) WHERE stage IS NOT NULL AND void = 0;
CREATE INDEX event_house ON event (sow_id, id, house_id) WHERE house_id IS NOT NULL AND void = 0;
CREATE INDEX event_noheat ON event (sow_id, id) WHERE kind = 'noheat' AND void = 0;
CREATE INDEX event_check ON event (sow_id, id, result, day) WHERE kind = 'check' AND void = 0;
CREATE INDEX event_kind ON event (farm, kind, day) WHERE void = 0;
CREATE INDEX event_at ON event (farm, at);

CREATE TABLE reminder (${id}, ${farm}, name TEXT NOT NULL, type INTEGER NOT NULL, event INTEGER NOT NULL,
  days INTEGER NOT NULL, effect INTEGER NOT NULL, text TEXT NOT NULL, enabled INTEGER NOT NULL DEFAULT 1);
-- The pages' fixed tabs are 1, 2 and 3.
INSERT INTO sqlite_sequence (name, seq) VALUES ('reminder', 100);
`

/**
 * shot_obj_once lets an object occur once for the same plan item and basis: for plan 3 and object
 * 7, a second row with basis 0 fails, while one with basis 41 is accepted. That is why basis is 0
 * and not NULL by default, as NULLs never count as equal in a unique index. For the same reason
 * rows without obj_id may repeat, and rows without a plan are left out of it. A shot keeps the
 * vaccine's name as text, so renaming the vaccine leaves earlier shots as they were.
 */
const health = `
CREATE TABLE vaccine (${id}, ${farm}, model_id INTEGER NOT NULL, name TEXT NOT NULL, gone INTEGER NOT NULL DEFAULT 0);
CREATE UNIQUE INDEX vaccine_name ON vaccine (farm, name) WHERE gone = 0;
CREATE TABLE plan_item (${id}, ${farm}, vaccine_id INTEGER NOT NULL REFERENCES vaccine, kind INTEGER NOT NULL,
  type INTEGER NOT NULL, days INTEGER, month_day TEXT, dose REAL NOT NULL, valid_days INTEGER NOT NULL,
  stopped INTEGER NOT NULL DEFAULT 0, gone INTEGER NOT NULL DEFAULT 0);
CREATE INDEX plan_item_farm ON plan_item (farm);
CREATE TABLE shot (${id}, ${farm}, plan_id INTEGER REFERENCES plan_item, vaccine TEXT NOT NULL, kind INTEGER NOT NULL,
  day TEXT NOT NULL, plan_day TEXT, dose REAL NOT NULL, operator TEXT NOT NULL DEFAULT '',
  vendor TEXT NOT NULL DEFAULT '', comments TEXT NOT NULL DEFAULT '', given INTEGER NOT NULL DEFAULT 0,
  spared INTEGER NOT NULL DEFAULT 0, gave_up INTEGER NOT NULL DEFAULT 0);
CREATE INDEX shot_farm ON shot (farm, kind, day);
CREATE TABLE shot_obj (${id}, shot_id INTEGER NOT NULL REFERENCES shot, plan_id INTEGER REFERENCES plan_item,
  obj_id INTEGER, basis INTEGER NOT NULL DEFAULT 0, given INTEGER NOT NULL, qty INTEGER NOT NULL);
CREATE UNIQUE INDEX shot_obj_once ON shot_obj (plan_id, basis, obj_id) WHERE plan_id IS NOT NULL;
CREATE INDEX shot_obj_shot ON shot_obj (shot_id, given);

CREATE TABLE disease (${id}, ${farm}, kind INTEGER NOT NULL, day TEXT NOT NULL, last_days INTEGER NOT NULL,
  symptoms TEXT NOT NULL, content TEXT NOT NULL, pictures TEXT NOT NULL, closed_on TEXT, close_reason INTEGER);
CREATE INDEX disease_farm ON disease (farm, closed_on);
CREATE TABLE disease_obj (${id}, disease_id INTEGER NOT NULL REFERENCES disease, obj_id INTEGER, name TEXT NOT NULL,
  dam_tag TEXT NOT NULL DEFAULT '', qty INTEGER NOT NULL, well_on TEXT);
CREATE INDEX disease_obj_disease ON disease_obj (disease_id);
CREATE INDEX disease_obj_sick ON disease_obj (obj_id) WHERE well_on IS NULL;
`

/**
 * In remark and liked, `target` says which kind of thing `target_id` belongs to, so no foreign key
 * can guard that pair, and whoever writes it must see that the thing exists. Composite primary
 * keys hold the rules of one row each: one like per account and thing, one check-in per account
 * and day, one price per region, kind and day. A plain second insert fails. A message may lack an
 * account but not an author, so its author is shown from the text and not looked up.
 */
const services = `
CREATE TABLE channel (${id}, ${farm}, disease_id INTEGER REFERENCES disease, name TEXT NOT NULL,
  subhead TEXT NOT NULL DEFAULT '', intro TEXT NOT NULL DEFAULT '', contact_type INTEGER NOT NULL DEFAULT 4);
CREATE INDEX channel_farm ON channel (farm);
CREATE TABLE message (${id}, channel_id INTEGER NOT NULL REFERENCES channel, account_id INTEGER REFERENCES account,
  author TEXT NOT NULL, text TEXT NOT NULL, at INTEGER NOT NULL);
CREATE INDEX message_channel ON message (channel_id, id);
CREATE TABLE read_mark (account_id INTEGER NOT NULL REFERENCES account, channel_id INTEGER NOT NULL REFERENCES channel,
  last_id INTEGER NOT NULL, PRIMARY KEY (account_id, channel_id)) WITHOUT ROWID;

CREATE TABLE picture (name TEXT PRIMARY KEY, mime TEXT NOT NULL, bytes BLOB NOT NULL, ${account}, at INTEGER NOT NULL);
CREATE TABLE price (region TEXT NOT NULL, kind INTEGER NOT NULL, day TEXT NOT NULL, yuan REAL NOT NULL,
  PRIMARY KEY (region, kind, day)) WITHOUT ROWID;

CREATE TABLE post (${id}, ${account}, region TEXT NOT NULL, tag INTEGER NOT NULL, content TEXT NOT NULL,
  pictures TEXT NOT NULL, at INTEGER NOT NULL, views INTEGER NOT NULL DEFAULT 0, gone INTEGER NOT NULL DEFAULT 0);
CREATE INDEX post_region ON post (region, at);
CREATE TABLE article (${id}, title TEXT NOT NULL, source TEXT NOT NULL, summary TEXT NOT NULL, pictures TEXT NOT NULL,
  cover TEXT NOT NULL, tags TEXT NOT NULL, html TEXT NOT NULL, at INTEGER NOT NULL, views INTEGER NOT NULL DEFAULT 0);
CREATE TABLE remark (${id}, target TEXT NOT NULL, target_id INTEGER NOT NULL, ${account}, text TEXT NOT NULL,
  score INTEGER, at INTEGER NOT NULL, seen INTEGER NOT NULL DEFAULT 0);
CREATE INDEX remark_target ON remark (target, target_id);
CREATE TABLE liked (target TEXT NOT NULL, target_id INTEGER NOT NULL, account_id INTEGER NOT NULL REFERENCES account,
  PRIMARY KEY (target, target_id, account_id)) WITHOUT ROWID;
CREATE TABLE checkin (account_id INTEGER NOT NULL REFERENCES account, day TEXT NOT NULL, points INTEGER NOT NULL,
  at INTEGER NOT NULL, PRIMARY KEY (account_id, day)) WITHOUT ROWID;
`

/**
 * goods_id is UNIQUE in deal, so goods have one deal at most, even after `ends_at` has passed. In
 * mall_order the times from `paid_at` on are NULL until the thing has happened, and the later
 * index mall_order_paid relies on that: paid is `paid_at` set with `refund_at` NULL. `snapshot` in
 * store_order begins here as an object with a `data` list, but `storeOrders` turns it into a plain
 * array, adding up equal goods: quantities 2 and 3 at one name and price become 5. Readers must
 * expect the array.
 */
const shops = `
CREATE TABLE goods (${id}, sku TEXT NOT NULL UNIQUE, wms_sku TEXT NOT NULL, category INTEGER NOT NULL,
  name TEXT NOT NULL, title TEXT NOT NULL, price REAL NOT NULL, market_price REAL NOT NULL, pictures TEXT NOT NULL,
  specs TEXT NOT NULL, params TEXT NOT NULL, html TEXT NOT NULL);
CREATE TABLE deal (${id}, kind TEXT NOT NULL, goods_id INTEGER NOT NULL UNIQUE REFERENCES goods, name TEXT NOT NULL,
  title TEXT NOT NULL, price REAL NOT NULL, stock INTEGER NOT NULL, lower_limit INTEGER NOT NULL DEFAULT 1,
  full_qty INTEGER, gifts TEXT NOT NULL DEFAULT '[]', full_price REAL, reduction REAL,
  repeats INTEGER NOT NULL DEFAULT 0, pack_qty INTEGER NOT NULL DEFAULT 1, unit TEXT NOT NULL DEFAULT '',
  begins_at INTEGER NOT NULL, ends_at INTEGER NOT NULL);
CREATE TABLE mall_order (${id}, sn TEXT NOT NULL UNIQUE, ${account}, deal_id INTEGER NOT NULL REFERENCES deal,
  lines TEXT NOT NULL, address TEXT NOT NULL, memo TEXT NOT NULL, qty INTEGER NOT NULL, total REAL NOT NULL,
  points INTEGER NOT NULL, deduction REAL NOT NULL, made_at INTEGER NOT NULL, paid_at INTEGER, refund_at INTEGER,
  received_at INTEGER, commented_at INTEGER);
CREATE INDEX mall_order_account ON mall_order (account_id);
CREATE TABLE address (${id}, ${account}, consignee TEXT NOT NULL, phone TEXT NOT NULL, area_name TEXT NOT NULL,
  area_id INTEGER NOT NULL, address TEXT NOT NULL, zip TEXT NOT NULL DEFAULT '', is_default INTEGER NOT NULL DEFAULT 0);
CREATE TABLE cart (account_id INTEGER NOT NULL REFERENCES account, goods_id INTEGER NOT NULL REFERENCES goods,
  qty INTEGER NOT NULL, PRIMARY KEY (account_id, goods_id)) WITHOUT ROWID;
CREATE TABLE store_receiver (${id}, ${account}, name TEXT NOT NULL, mobile TEXT NOT NULL, addr TEXT NOT NULL,
  province_id INTEGER NOT NULL, city_id INTEGER NOT NULL);
CREATE TABLE store_order (${id}, number TEXT NOT NULL UNIQUE, ${account},
  receiver_id INTEGER NOT NULL REFERENCES store_receiver, memo TEXT NOT NULL, snapshot TEXT NOT NULL,
  total REAL NOT NULL, pay_type INTEGER, made_at INTEGER NOT NULL, paid_at INTEGER);
`

/**
 * SQLite adds a NOT NULL column only with a default that isn't NULL; posts from before get an
 * empty place. The name mall_order_deal must stay as it is, because `longLists` drops the index by
 * that name before making a wider one.
 */
const community = `
ALTER TABLE post ADD COLUMN place TEXT NOT NULL DEFAULT '';
CREATE INDEX post_account ON post (account_id);
CREATE INDEX mall_order_deal ON mall_order (deal_id);
CREATE INDEX address_account ON address (account_id);
`

/**
 * Keeps one answer for each account and number. The same number from two accounts makes two rows,
 * while a second plain insert for the same account fails on the primary key. The index on `at`
 * finds rows by their age without reading the whole table, which the primary key can't do, as it
 * begins with the account.
 */
const repeats = `
CREATE TABLE answered (${account}, number TEXT NOT NULL, answer TEXT NOT NULL, at INTEGER NOT NULL,
  PRIMARY KEY (account_id, number)) WITHOUT ROWID;
CREATE INDEX answered_at ON answered (at);
`

/** Who asked for a code, and how much an account has uploaded lately. */
const limits = `
ALTER TABLE sms ADD COLUMN sender TEXT NOT NULL DEFAULT '';
CREATE INDEX picture_account ON picture (account_id, at);
`

/** Orders of the older store kept the same goods thousands of times, and addresses of pictures, which change. */
const storeOrders = `
UPDATE store_order SET snapshot = (
  SELECT json_group_array(json_object('picture', coalesce((SELECT pictures ->> 0 FROM goods WHERE name = goodsName), ''),
    'goodsName', goodsName, 'price', price, 'qty', qty))
  FROM (SELECT value ->> 'goodsName' goodsName, value ->> 'price' price, sum(value ->> 'qty') qty
    FROM json_each(snapshot, '$.data') GROUP BY 1, 2 ORDER BY min(key)));
`

/** Of these an account may have thousands. */
const longLists = `
CREATE INDEX store_order_account ON store_order (account_id);
DROP INDEX mall_order_account;
CREATE INDEX mall_order_account
  ON mall_order (account_id, id, made_at, paid_at, refund_at, received_at, commented_at, sn);
DROP INDEX mall_order_deal;
CREATE INDEX mall_order_deal ON mall_order (deal_id, made_at, paid_at, refund_at, qty);
CREATE INDEX mall_order_paid ON mall_order (paid_at) WHERE paid_at IS NOT NULL AND refund_at IS NULL;
CREATE INDEX remark_unseen ON remark (target, target_id, account_id) WHERE seen = 0;
`

/** The birth of the piglets that a nurse sow was given. */
const nurses = `
ALTER TABLE litter ADD COLUMN born_id INTEGER REFERENCES event;
CREATE INDEX litter_born ON litter (born_id) WHERE born_id IS NOT NULL;
`

/** Piglets bring their birth along, and what they were given with it: others may come to the litter that they left. */
const pigletBirths = `
ALTER TABLE event ADD COLUMN born_id INTEGER REFERENCES event;
UPDATE shot_obj SET basis = coalesce((
  SELECT iif(b.day <= shot.day AND b.void = 0, b.id, farrow_id)
    FROM litter JOIN shot ON shot.id = shot_id LEFT JOIN event b ON b.id = litter.born_id WHERE litter.id = obj_id), 0)
  WHERE shot_id IN (SELECT id FROM shot WHERE kind = 2);
`

/**
 * What a fostering has brought to a litter or taken from it, by birth. What is in a litter follows from it. Piglets that had
 * come to others before counted as born with them, and still do.
 */
const fostered = `
CREATE TABLE fostered (litter_id INTEGER NOT NULL REFERENCES litter, event_id INTEGER NOT NULL REFERENCES event,
  born_id INTEGER NOT NULL REFERENCES event, qty INTEGER NOT NULL,
  PRIMARY KEY (litter_id, event_id, born_id)) WITHOUT ROWID;
CREATE INDEX fostered_born ON fostered (born_id);
WITH birth AS (
  SELECT litter.id litter_id, coalesce(b.id, farrow_id) born_id
    FROM litter LEFT JOIN event b ON b.id = litter.born_id AND b.void = 0)
INSERT INTO fostered
  SELECT to_id, e.id, taker.born_id, qty
    FROM event e JOIN birth taker ON taker.litter_id = to_id WHERE kind = 'foster'
  UNION ALL SELECT e.litter_id, e.id, taker.born_id, -qty
    FROM event e JOIN birth taker ON taker.litter_id = to_id JOIN birth giver ON giver.litter_id = e.litter_id
    WHERE kind = 'foster' AND taker.born_id <> giver.born_id;
DROP INDEX litter_born;
ALTER TABLE litter DROP COLUMN born_id;
ALTER TABLE event DROP COLUMN born_id;
`

/**
 * The order matters, since later steps build on earlier ones. `nurses` adds litter.born_id,
 * `pigletBirths` reads it, and `fostered` reads it once more before dropping it; the index
 * litter_born has to go first there, as SQLite refuses to drop an indexed column. `longLists`
 * drops indexes that `shops` and `community` made. The first entry joins five texts into a single
 * step, so a table added to one of them would be missing from data files that are already past it.
 * Since sow_tag is NOCASE, a search by tag must compare with NOCASE too in order to use it; that
 * ignores case for ASCII letters only.
 */
export const steps = [
  accounts + herd + health + services + shops,
  'CREATE INDEX sms_sent ON sms (sent_at);',
  community,
  repeats,
  limits,
  'DROP INDEX sow_tag; CREATE INDEX sow_tag ON sow (farm, tag COLLATE NOCASE);',
  storeOrders + longLists,
  nurses,
  pigletBirths,
  fostered,
]
