import { Due, type Circle } from '@contract/codes'
import { openWindow } from '@phone/page'
import { PUB_calculatorDegree } from '@/framework/codes'
import type { HandOff } from '@/framework/handOff'
import { addType, removeType } from '@/framework/byId/elements'
import { ExStorage, write } from '@/framework/storage'

/** One kind of to-do on one day; `qty` 0 or left out when there is none. */
export interface TodoOfDay {
  datetime: string
  fixEventId: number
  qty?: number
}

interface Kind {
  title: string
  unit: string
  /** What the confirm form says; without it the to-do has a screen of its own. */
  task?: { taskName: string; backLogMsg: string; objectType: 'mz' | 'by' | 'yc' }
}
const kinds: Record<Circle, Kind> & Record<number, Kind> = {
  [Due.BreedAgain]: {
    title: '配种',
    unit: '头',
    task: { taskName: '配种事件', backLogMsg: '请确认并反馈母猪配种数据', objectType: 'mz' },
  },
  [Due.Farrow]: {
    title: '生产',
    unit: '头',
    task: { taskName: '生产事件', backLogMsg: '请确认并反馈母猪生产数据', objectType: 'mz' },
  },
  [Due.Wean]: {
    title: '断奶',
    unit: '头',
    task: { taskName: '断奶事件', backLogMsg: '请确认并反馈母猪断奶数据', objectType: 'mz' },
  },
  [Due.House]: { title: '转保育', unit: '窝' },
  [Due.EndNursery]: {
    title: '转育肥',
    unit: '栏',
    task: { taskName: '转育肥事件', backLogMsg: '请确认并反馈保育猪转育肥数据', objectType: 'by' },
  },
  [Due.Sell]: {
    title: '出栏',
    unit: '栏',
    task: { taskName: '出栏事件', backLogMsg: '请确认并反馈育成猪出栏数量', objectType: 'yc' },
  },
  [Due.Immunise]: { title: '免疫', unit: '条' },
}
/** Cells of a strip; the home tab and the calendar have names of their own for two kinds. */
const cells: Record<string, number> = {
  pz: Due.BreedAgain,
  sc: Due.Farrow,
  dn: Due.Wean,
  by: Due.House,
  fl: Due.House,
  yf: Due.EndNursery,
  jp: Due.EndNursery,
  cl: Due.Sell,
  my: Due.Immunise,
}
export const todoUnit = (fixEventId: number) => kinds[fixEventId]?.unit ?? ''

/** To-dos of a day, as the home tab and the calendar show them, and the way to their screens. */
export class bizEvent {
  /** `todo` is the JSON text of a `TodoOfDay`. */
  toDoClick = (todo: string) => {
    const { datetime, fixEventId, qty } = JSON.parse(todo || '{}') as Partial<TodoOfDay>
    if (!qty || !fixEventId) return

    if (fixEventId === Due.Immunise) {
      ExStorage.Set('immTaskTodo', todo)
      openWindow('QX_imTasklist')
    } else if (fixEventId === Due.House) {
      write('houseColManObj', {
        sourceName: 'QX_index_main',
        sourcePopName: 'QX_MsgListNew_content',
        sourceObj: 'window',
        sourceHandler: 'defaultRefresh',
        data: { todoDate: datetime },
      } satisfies HandOff<object>)
      openWindow('QX_houseCol_forDispatchInfants')
    } else {
      const task = kinds[fixEventId]?.task ?? { taskName: '', backLogMsg: '', objectType: '' }
      write('event_msg', { pigfixeventId: fixEventId, ...task, date: datetime })
      if (fixEventId === Due.Sell) return openWindow('QX_pigForSuch')
      ExStorage.Set('todoPiglsObj', '')
      openWindow('QX_TaskDetail')
    }
  }

  checkNull = (count?: number | string | null) => (Number(count ?? 0) === 0 ? '无' : '待')
  getToDoItemTitle = (fixEventId: number, count?: number | string | null) => {
    const title = kinds[fixEventId]?.title ?? ''
    return !title || title.startsWith('转') ? title : this.checkNull(count) + title
  }

  /** For a page that draws its strip itself: fills one cell, whose parts are found by their ids. */
  setDegree = (itemName: string, count: number | string | null | undefined, dayIndex: number) => {
    const id = (part: string) => `${dayIndex}_${part}_${itemName}`
    const degree = PUB_calculatorDegree(Number(count ?? 0))
    const [shown, hidden] = degree === 'degree0' ? ['noneData', 'ts'] : ['ts', 'noneData']
    removeType(id(shown), 'uhide')
    addType(id(hidden), 'uhide')
    const ring = document.getElementById(id('grp'))?.classList
    ring?.remove('degree0')
    if (degree) ring?.add(degree)
    const unit = document.createElement('b')
    unit.textContent = todoUnit(cells[itemName]) || '头'
    document.getElementById(id('ts'))?.replaceChildren(String(count ?? 0), unit)
  }

  /** The calendar leaves its answer for the home tab, which then need not ask again. */
  setToDoDataToLocal = (answer: string) => ExStorage.Set('toDoData', answer)
  getToDoDataForLocal = () => ExStorage.Get('toDoData')
  clearToDoDataLocal = () => ExStorage.Remove('toDoData')
}
