import { execFile } from 'node:child_process'
import { copyFileSync, cpSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, it, onTestFinished } from 'vitest'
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

it('npm run copy makes a whole copy while entries are made', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'farm-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'farm.db')
  const running = openDatabase(file)
  const write = running.prepare('insert into setting values (?, ?)')
  let entries = 0
  // Each changes pages all over the file.
  const entering = setInterval(() => write.run(`${Math.random()}`, `${entries++}`.repeat(2000)), 2)
  onTestFinished(() => {
    clearInterval(entering)
    running.close()
  })
  for (let round = 0; round < 3; round++) {
    const before = entries
    await promisify(execFile)(process.execPath, ['scripts/copy.mjs', join(folder, 'copy.db')], {
      env: { ...process.env, DATA_FILE: file },
    })
    const copy = openDatabase(join(folder, 'copy.db'))
    expect(copy.pragma('integrity_check', { simple: true })).toBe('ok')
    const copied = copy.prepare('select count(*) from setting').pluck().get()
    copy.close()
    expect(copied).toBeGreaterThanOrEqual(before)
    expect(entries).toBeGreaterThan(before)
  }
})
