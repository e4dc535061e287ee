import { copyFileSync, cpSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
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
