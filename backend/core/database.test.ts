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
import { expect, it, onTestFinished } from 'vitest'
import type { Settings } from './context'
import { serveCopies } from './copies'
import { openDatabase } from './database'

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
  copyFileSync(join(folder, 'copy.db'), join(crashed, 'farm.db'))
  expect(settings(join(crashed, 'farm.db'))).toEqual(['ok', 'monday'])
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
  const copyTo = (target: string) =>
    promisify(execFile)(process.execPath, ['scripts/copy.mjs', target], {
      env: { ...process.env, DATA_FILE: file },
    })
  const cutOff = join(folder, 'farm-copy.db.1.part')
  writeFileSync(cutOff, 'before a power cut')
  utimesSync(cutOff, 0, 0)
  for (let round = 0; round < 3; round++) {
    const before = entries
    const said = await Promise.all([copyTo(folder), copyTo(folder)])
    for (const { stdout } of said) expect(stdout).toContain(`Copied ${file} to ${folder}/farm-copy.db`)
    const copy = openDatabase(join(folder, 'farm-copy.db'))
    expect(copy.pragma('integrity_check', { simple: true })).toBe('ok')
    const copied = copy.prepare('select count(*) from setting').pluck().get()
    copy.close()
    expect(copied).toBeGreaterThanOrEqual(before)
    expect(entries).toBeGreaterThan(before)
  }
  const note = join(folder, 'note')
  writeFileSync(note, 'feed the pigs')
  const other = openDatabase(join(folder, 'other.db'))
  other.exec("insert into setting values ('signing', 'another farm')")
  other.close()
  for (const place of [file, `${file}-journal`, note, other.name])
    await expect(copyTo(place)).rejects.toThrow('could not')
  expect(readFileSync(note, 'utf8')).toBe('feed the pigs')
  expect(readdirSync(folder).join()).not.toContain('part')
})
