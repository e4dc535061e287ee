/** The home tab's data: requests that follow one another, and what is left on the screen when one of them fails. */
import { ref, shallowRef } from 'vue'
import { confirm, openWindow, publish, run } from '@phone/page'
import type { Given, Reply } from '@contract/action'
import type { advertises } from '@contract/adverts'
import type { CalendarDay, getHomeSummary, getTodoCalendar, HomeFigures } from '@contract/home'
import type { signDays } from '@contract/points'
import { getLocalArray, getStatusArray, getStoneCondiArray, type ConditionDatas } from '@/framework/codes'
import { dateAddDays, formatDate } from '@/framework/dates'
import { checkFirstRun } from '@/framework/helpers'
import { ExLoader } from '@/framework/loader'
import { ExApp, say } from '@/framework/messages'
import { parsed, type AnswerText } from '@/framework/requests'
import { PUB_isCharge } from '@/framework/roles'
import { ExStorage, takeText, write } from '@/framework/storage'
import { QX_adv } from '@/services/adverts'
import { bizEvent } from '@/services/bizEvent'
import { bizForSingin } from '@/services/bizForSingin'
import { bizPigManage } from '@/services/bizPigManage'
import { bizPigRec } from '@/services/bizPigRec'
import { openHerdImport } from './openers'
import { sortReminders, type Reminder } from './reminders'

type Summary = Given<typeof getHomeSummary>

const ADVERT_CHANNEL = '12345678'.repeat(4)

export interface TodoDay {
  date: string
  counts: Partial<CalendarDay>
}
export interface Prices {
  city: string
  外三元: string
  内三元: string
  土杂: string
}

/** After a failure nobody may still wait for this page's requests. */
function stopWaiting() {
  ExLoader.ClearCount()
  ExLoader.Hide()
}

export function useLoadChain() {
  const points = new bizForSingin()
  const pigs = new bizPigManage()
  const records = new bizPigRec()
  const todos = new bizEvent()

  const signIn = shallowRef<Given<typeof signDays>['data']>()
  const figures = shallowRef<Partial<HomeFigures>>({})
  const today = shallowRef<TodoDay>({ date: '', counts: {} })
  const tomorrow = shallowRef<TodoDay>({ date: '', counts: {} })
  /** By the phone's own clock, also when the farm's day has changed already. */
  const dates = ref(deviceDates())
  const reminders = shallowRef<Reminder[]>([])
  const remindersShown = ref(false)
  /** Open disease records of sows, piglets and market pigs; null while there are none. */
  const diseases = shallowRef<number[] | null>(null)
  const vetReply = shallowRef<Summary['diseaseReply']>()
  const prices = shallowRef<Prices>({ city: '', 外三元: '0', 内三元: '0', 土杂: '0' })

  function askSignDays() {
    ExLoader.Show()
    points.singin(
      text => {
        ExLoader.Hide()
        const answer = parsed(text)
        if (answer.result === 1) {
          ExStorage.Set('signData', text)
          signIn.value = answer.data
          publish('QX_Me_InitPage')
        } else say('签到信息获取失败')
        askFilterLists()
      },
      () => {
        ExLoader.Hide()
        say('请稍后再试')
      },
    )
  }

  function askFilterLists() {
    ExLoader.Show()
    pigs.getChooseList(text => {
      askSummary()
      const answer = parsed(text)
      if (answer.result !== 1) return say(answer.msg)
      const { stateData, mileStoneData, locationData } = answer.data
      write('conditionDatas', {
        statusList: { contentId: 'ParentStateDiv', dataArray: getStatusArray(stateData) },
        milestoneList: { contentId: 'ParentMileStomeDiv', dataArray: getStoneCondiArray(mileStoneData) },
        locationList: { contentId: 'ParentBuildDiv', dataArray: getLocalArray(locationData) },
      } satisfies ConditionDatas)
    }, stopWaiting)
  }

  function askSummary() {
    ExLoader.Show()
    records.getHomeSummery(
      text => {
        stopWaiting()
        diseases.value = null
        const answer = parsed(text)
        if (answer.result !== 1) return say(answer.msg)
        ExLoader.Show()
        askTodos()
        askPrices()
        drawSummary(answer)
      },
      problem => {
        void ExApp.checkIsMaintenance()
        ExLoader.Hide()
        say(typeof problem === 'string' ? problem : problem.msg)
      },
    )
  }

  function drawSummary({ data, alerts, diseaseReply, summary }: Summary) {
    figures.value = data
    ExStorage.Set('pigCount', data.sowQty)
    if (alerts) {
      reminders.value = sortReminders(alerts)
      remindersShown.value = true
    }
    vetReply.value = diseaseReply
    const sick = ['-10@1', '-10@2', '-10@3'].map(kind => summary?.find(({ id }) => id === kind)?.counts)
    if (sick.some(count => count !== undefined)) diseases.value = sick.map(count => count ?? 0)
    void offerHerdImport(data)
  }

  /** Once after each start of the app, as long as the farm has no pigs; an observer could enter none. */
  async function offerHerdImport({ sowQty, childcareQty, fattenQty }: HomeFigures) {
    const empty = Math.max(sowQty, 0) + childcareQty + fattenQty === 0
    if (!takeText('guideEnable') || !empty || !PUB_isCharge()) return
    const pressed = await confirm('提示', '您还没有猪信息,现在开始录入猪信息吗？', ['以后', '现在'])
    if (pressed === 1) openHerdImport()
  }

  /** The calendar window may have left a fresh answer, which saves the request. */
  function askTodos() {
    const kept = todos.getToDoDataForLocal()
    todos.clearToDoDataLocal()
    if (kept) drawTodos(kept)
    else records.getTodoSummary(drawTodos, stopWaiting)
  }

  function drawTodos(text: AnswerText<Reply<typeof getTodoCalendar>>) {
    ExLoader.Hide()
    const { result, msg, data } = parsed(text)
    if (result !== 1) return say(msg)
    dates.value = deviceDates()
    // A day that is missing, or marked under "0", keeps what it showed.
    const drawn = (date = '') => (data[date] && !data[date]['0'] ? { date, counts: data[date] } : null)
    today.value = drawn(data.currentDate?.date) ?? today.value
    tomorrow.value = drawn(dates.value[1]) ?? tomorrow.value
  }

  function askPrices() {
    pigs.getAearPrc(text => {
      ExLoader.Hide()
      const { result, msg, data } = parsed(text)
      if (!data || !('priceList' in data)) return
      const { cityName, date, gbcode, priceList } = data
      const price = (kind: keyof typeof priceList) => priceList[kind]?.replace('元/公斤', '') || '0'
      prices.value = {
        city: cityName || '0',
        外三元: price('外三元'),
        内三元: price('内三元'),
        土杂: price('土杂'),
      }
      if (result === 1) write('pricInfo', { cityName, datePric: date, gbcode })
      else say(msg)
    }, stopWaiting)
  }

  let advertHeard = false
  /** The advert over the whole screen, once after each start. No load asks for it by itself. */
  function showAdvert() {
    if (advertHeard) return
    const show = (text: AnswerText<Reply<typeof advertises>>) => {
      advertHeard = true
      const { success, result } = parsed(text)
      if (!success || !result.data.show) return
      ExStorage.Set('fullAdvInfo', text)
      run({ window: 'QX_index_main' }, 'openPop', 'QX_AdPositionIdPOP')
    }
    QX_adv.getAdv('FULL_SCREEN', ADVERT_CHANNEL, show, () => {})
  }

  return {
    showAdvert,
    signIn,
    figures,
    today,
    tomorrow,
    dates,
    reminders,
    remindersShown,
    diseases,
    vetReply,
    prices,

    pageLoad() {
      advertHeard = false
      publish('refreshMsg')
      publish('changeLoadState', 0)
      if (checkFirstRun()) return openWindow('QX_pigfarm_manage')
      ExLoader.Create()
      ExStorage.Remove('conditionDatas')
      askSignDays()
    },
    /** The summary is asked for at once too, so that the farm's figures come even when the points service is away. */
    refreshPage(message: unknown) {
      if (message) ExLoader.Create()
      askSignDays()
      remindersShown.value = false
      askSummary()
    },
    /** Houses or stages have changed. */
    conditionFresh() {
      ExStorage.Remove('conditionDatas')
      ExLoader.Create()
      askFilterLists()
    },
  }
}

const deviceDates = () => [formatDate(new Date()), dateAddDays(new Date(), 1)]
