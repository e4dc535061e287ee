/*
 * Works on real data files in temporary folders, since copying, damage and updates show only on
 * disk. The tests take copies while entries are made, by plain file copy and through the copy
 * script, and check each with SQLite's integrity check. Others ruin chosen pages to see that the
 * damage is reported and no good copy is replaced by a bad one. The last builds a file as it was
 * before one schema step and opens it, which carries out the rest.
 */
import type Database from 'better-sqlite3'
import { execFile } from 'node:child_process'
import {
  copyFileSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, it, onTestFinished, vi } from 'vitest'
import { herd } from '../herd'
import type { Settings } from './context'
import { serveCopies } from './copies'
import { openDatabase } from './database'
import { steps } from './schema'
import { testBackend } from './testing'

it('the data file alone is a whole copy, also while the system runs and over what a crash has left', () => {
  const folder = mkdtempSync(join(tmpdir(), 'farm-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const [here, crashed] = [join(folder, 'here'), join(folder, 'crashed')]
  mkdirSync(here)
  const running = openDatabase(join(here, 'farm.db'))
  onTestFinished(() => void running.close())
  const write = (key: string) => running.prepare('insert into setting values (?, 1)').run(key)
  const settings = (file: string) => {
    const db = openDatabase(file)
    const keys = db.prepare('select key from setting order by key').pluck().all()
    const state = db.pragma('integrity_check', { simple: true })
    db.close()
    return [state, ...keys]
  }

  write('monday')
  copyFileSync(join(here, 'farm.db'), join(folder, 'copy.db'))
  expect(settings(join(folder, 'copy.db'))).toEqual(['ok', 'monday'])

  for (let day = 0; day < 500; day++) write(`tuesday ${day}`)
  cpSync(here, crashed, { recursive: true })
  // The folder was taken with whatever journal lay beside the file at that moment. It belongs to
  // the newer contents and must not be played into the older copy that now takes the file's place.
  copyFileSync(join(folder, 'copy.db'), join(crashed, 'farm.db'))
  expect(settings(join(crashed, 'farm.db'))).toEqual(['ok', 'monday'])
})

/**
 * The script runs as a process of its own and is found from the current folder, so the tests have
 * to be started in the project's folder. A failed copy rejects with the exit code and what the
 * script wrote to stderr.
 */
const copyOf = (file: string, target: string) =>
  promisify(execFile)(process.execPath, ['scripts/copy.mjs', target], {
    env: { ...process.env, DATA_FILE: file },
  })

it('npm run copy makes whole copies while entries are made, two at once, and only in place of a copy', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'farm-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'farm.db')
  const running = openDatabase(file)
  const copies = serveCopies({ db: running, settings: { dataFile: file } as Settings })
  const write = running.prepare('insert into setting values (?, ?)')
  let entries = 0
  // Each changes pages all over the file.
  const entering = setInterval(() => write.run(`${Math.random()}`, `${entries++}`.repeat(2000)), 2)
  onTestFinished(() => {
    clearInterval(entering)
    copies.close()
    running.close()
  })
  const copyTo = (target: string) => copyOf(file, target)
  const cutOff = join(folder, 'farm-copy.db.1.part')
  writeFileSync(cutOff, 'before a power cut')
  // With a time of 1970 the unfinished file passes for one that nobody writes any more. The check
  // at the end expects the script to have cleared it away.
  utimesSync(cutOff, 0, 0)
  for (let round = 0; round < 3; round++) {
    const before = entries
    const said = await Promise.all([copyTo(folder), copyTo(folder)])
    for (const { stdout } of said) expect(stdout).toContain(`Copied ${file} to ${folder}/farm-copy.db`)
    const copy = openDatabase(join(folder, 'farm-copy.db'))
    expect(copy.pragma('integrity_check', { simple: true })).toBe('ok')
    const copied = copy.prepare('select count(*) from setting').pluck().get()
    copy.close()
    // Entries made before the request have to be in the copy. The next line sees that their number
    // went on rising meanwhile, so copying doesn't hold up the writing.
    expect(copied).toBeGreaterThanOrEqual(before)
    expect(entries).toBeGreaterThan(before)
  }
  const note = join(folder, 'note')
  writeFileSync(note, 'feed the pigs')
  const other = openDatabase(join(folder, 'other.db'))
  other.exec("insert into setting values ('signing', 'another farm')")
  other.close()
  // The targets are the data file itself, its journal, a plain text, and a sound data file of
  // another farm. A refusal must come before anything is overwritten.
  for (const place of [file, `${file}-journal`, note, other.name])
    await expect(copyTo(place)).rejects.toThrow('could not')
  expect(readFileSync(note, 'utf8')).toBe('feed the pigs')
  expect(readdirSync(folder).join()).not.toContain('part')
})

/** A data file whose sows can't be read, or can't be found by their tags, or the half of one. */
function damagedFile(damage: 'a table' | 'an index' | 'its end') {
  const folder = mkdtempSync(join(tmpdir(), 'farm-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'farm.db')
  const db = openDatabase(file)
  db.exec(`insert into farm (id, name, contact, province, city, district, region, address, lat, lng, created_at)
      values (1, '', '', '', '', '', '', '', 0, 0, 0);
    insert into sow (farm, tag, breed, entered_on) values (1, 'A1', 1, '2026-06-01')`)
  // Indexes that SQLite makes by itself have no sql, so the condition leaves those that the schema
  // creates.
  const place = db.prepare<[string], number>(
    "select rootpage from sqlite_schema where tbl_name = 'sow' and type = ? and sql is not null",
  )
  const page = damage === 'its end' ? 0 : place.pluck().get(damage === 'a table' ? 'table' : 'index')!
  const size = db.pragma('page_size', { simple: true }) as number
  db.close()
  copyFileSync(file, join(folder, 'farm-copy.db'))
  const bytes = readFileSync(file)
  // Pages count from 1, so 0 is free to mean that the file is cut in half. Page n lies from byte
  // (n - 1) * size up to n * size: with pages of 4096 bytes, page 3 is overwritten from 8192 to
  // 12287.
  writeFileSync(
    file,
    page ? bytes.fill(1, (page - 1) * size, page * size) : bytes.subarray(0, bytes.length / 2),
  )
  return { folder, file }
}

it.each(['a table', 'an index', 'its end'] as const)(
  'a copy of a data file with damage to %s is refused, and the former copy is still there',
  async damage => {
    const { folder, file } = damagedFile(damage)
    const former = readFileSync(join(folder, 'farm-copy.db'))
    await expect(copyOf(file, folder)).rejects.toMatchObject({
      code: 1,
      stderr: expect.stringContaining('it is damaged'),
    })
    expect(readFileSync(join(folder, 'farm-copy.db')).equals(former)).toBe(true)
    expect(readdirSync(folder).join()).not.toContain('part')
  },
)

it('damage in the data file fails only the requests that need it, and is named once with the way to put a copy back', async () => {
  const log = vi.spyOn(console, 'error')
  onTestFinished(() => log.mockRestore())
  const { ctx, told, login } = testBackend([herd])
  ctx.db = openDatabase(damagedFile('an index').file)
  onTestFinished(() => void ctx.db.close())
  const { get, post } = login()
  for (let times = 0; times < 3; times++) {
    expect(await post('/api/pigrecord/ListPig_v2')).toEqual({ result: 0, msg: '服务暂时不可用' })
    expect(await get('/api/pigrecord/ListBuildingMsg')).toMatchObject({ result: 1 })
  }
  // Three requests have failed by now, but the person at the machine gets one line, and nothing
  // goes to the error log beside it.
  expect(told).toEqual([expect.stringMatching(/is damaged.*copy/)])
  expect(log).not.toHaveBeenCalled()
})

it('orders that name the same goods thousands of times are short after an update', () => {
  const folder = mkdtempSync(join(tmpdir(), 'farm-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // The class is taken from an open database, since openDatabase would bring the older file up to
  // date at once.
  const SQLite = openDatabase(':memory:').constructor as typeof Database
  const older = new SQLite(join(folder, 'farm.db'))
  // The steps before the one that rewrites the orders build the older file. Its user_version then
  // tells openDatabase to go on with that step.
  const known = steps.findIndex(step => step.includes('UPDATE store_order'))
  older.exec(steps.slice(0, known).join('\n'))
  older.pragma(`user_version = ${known}`)
  older.pragma('foreign_keys = OFF')
  const line = (goodsName: string, qty: number) => ({
    imgs: [{ imgURL: `http://${'a'.repeat(9000)}/drawn/x.svg` }],
    goodsName,
    price: 1.5,
    qty,
  })
  older
    .prepare("insert into store_order values (1, 'S1', 1, 1, '', ?, 3006, null, 0, null)")
    .run(JSON.stringify({ data: [line('盐', 4), ...Array(2000).fill(line('糖', 1))] }))
  older.exec(`insert into goods values (1, 'S', 'W', 1, '糖', '', 1.5, 2, '["糖.svg"]', '', '', '')`)
  older.close()

  const db = openDatabase(join(folder, 'farm.db'))
  onTestFinished(() => void db.close())
  // 2,001 lines become two: amounts of the same goods are added up, here 2000 times 1, in the
  // order in which the goods first appear. The picture comes from the row in goods, so the salt,
  // which has no such row, gets an empty one.
  expect(JSON.parse(db.prepare<[], string>('select snapshot from store_order').pluck().get()!)).toEqual([
    { picture: '', goodsName: '盐', price: 1.5, qty: 4 },
    { picture: '糖.svg', goodsName: '糖', price: 1.5, qty: 2000 },
  ])
})
