/** The home tab's data: requests that follow one another, and what is known when one of them fails. */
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
import { accepted, ask, isAnswer, parsed, type AnswerText } from '@/framework/requests'
import { currentUser, PUB_isCharge } from '@/framework/roles'
import { ExStorage, take, takeText, write } from '@/framework/storage'
import { QX_adv } from '@/services/adverts'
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
  外三元?: string
  内三元?: string
  土杂?: string
}

/** What has no value yet is not known. */
export function useLoadChain() {
  const points = new bizForSingin()
  const pigs = new bizPigManage()
  const records = new bizPigRec()

  const signIn = shallowRef<Given<typeof signDays>['data']>()
  const figures = shallowRef<HomeFigures>()
  const today = shallowRef<TodoDay>()
  const tomorrow = shallowRef<TodoDay>()
  /** By the phone's own clock, also when the farm's day has changed already. */
  const dates = ref(deviceDates())
  const reminders = shallowRef<Reminder[]>([])
  const remindersShown = ref(false)
  /** Open disease records of sows, piglets and market pigs; empty while there are none. */
  const diseases = shallowRef<number[]>()
  const vetReply = shallowRef<Summary['diseaseReply']>()
  const prices = shallowRef<Prices>({ city: '' })
  /** Something could not be had by the last load. */
  const failed = ref(false)

  // ---- Loading

  let loads = 0
  /** A load that a newer one has overtaken ends at its next answer, so that nobody sees older figures again. */
  function beginLoad() {
    const mine = ++loads
    return <A>(answer: Promise<A>) =>
      new Promise<A>(goOn => void answer.then(found => mine === loads && goOn(found)))
  }
  type Newest = ReturnType<typeof beginLoad>

  /** All at once: one after the other, they would take five times as long on a slow network. */
  function askForAll(withSignDays = true) {
    // The calendar window may have left a fresh answer, which saves the request. It is that of this load alone.
    const kept = take<Reply<typeof getTodoCalendar>>('toDoData')
    return {
      signDays: withSignDays ? ask(points.singin) : null,
      lists: ask(pigs.getChooseList),
      summary: ask(records.getHomeSummery),
      todos: kept?.result === 1 ? Promise.resolve(kept) : ask(records.getTodoSummary),
      prices: ask(pigs.getAearPrc),
    }
  }
  type Asked = ReturnType<typeof askForAll>
  /** The first load's requests go out at once, though the shell lets it begin only when all its pages are there. */
  let ahead = checkFirstRun() ? undefined : askForAll()

  /** What the answers tell is taken in order. A reload has the figures at once, even when the points service is away. */
  async function load(from: 'signIn' | 'lists' | 'figures', unasked = false) {
    const newest = beginLoad()
    const asked = ahead ?? askForAll(from !== 'lists')
    ahead = undefined
    const lists = loadLists(newest, asked)
    const goesOn = from === 'figures' || (await lists)
    const loaded = goesOn && (await loadFigures(newest, asked))
    // After a load that nobody asked for, the line "try again" could push the figures down under somebody's finger.
    if (loaded || !unasked || !figures.value) failed.value = !loaded
    ExLoader.ClearCount()
    ExLoader.Hide()
  }

  const loadLists = async (newest: Newest, { signDays, lists }: Asked) =>
    (!signDays || (await loadSignIn(newest, signDays))) && (await loadFilterLists(newest, lists))

  async function loadSignIn(newest: Newest, signDays: NonNullable<Asked['signDays']>) {
    const answer = await newest(signDays)
    if (answer.result === 1) {
      write('signData', answer)
      signIn.value = answer.data
      publish('QX_Me_InitPage')
    } else say('签到信息获取失败')
    return isAnswer(answer)
  }

  async function loadFilterLists(newest: Newest, lists: Asked['lists']) {
    const answer = await newest(lists)
    if (answer.result !== 1) say(answer.msg)
    else {
      const { stateData, mileStoneData, locationData } = answer.data
      write('conditionDatas', {
        statusList: { contentId: 'ParentStateDiv', dataArray: getStatusArray(stateData) },
        milestoneList: { contentId: 'ParentMileStomeDiv', dataArray: getStoneCondiArray(mileStoneData) },
        locationList: { contentId: 'ParentBuildDiv', dataArray: getLocalArray(locationData) },
      } satisfies ConditionDatas)
    }
    return isAnswer(answer)
  }

  async function loadFigures(newest: Newest, asked: Asked) {
    const summary = accepted(await newest(asked.summary))
    if (!summary) {
      void ExApp.checkIsMaintenance()
      return false
    }
    showSummary(summary)
    const loaded = await Promise.all([loadTodos(newest, asked), loadPrices(newest, asked)])
    return loaded.every(Boolean)
  }

  function showSummary({ data, alerts, diseaseReply, summary, Role }: Summary) {
    write('UserInfo', { ...currentUser(), Role })
    figures.value = data
    ExStorage.Set('pigCount', data.sowQty)
    if (alerts) {
      reminders.value = sortReminders(alerts)
      remindersShown.value = true
    }
    vetReply.value = diseaseReply
    const sick = ['-10@1', '-10@2', '-10@3'].map(kind => summary?.find(({ id }) => id === kind)?.counts)
    diseases.value = sick.some(count => count !== undefined) ? sick.map(count => count ?? 0) : []
    void offerHerdImport(data)
  }

  /** Once after each start of the app, as long as the farm has no pigs; an observer could enter none. */
  async function offerHerdImport({ sowQty, childcareQty, fattenQty }: HomeFigures) {
    const empty = Math.max(sowQty, 0) + childcareQty + fattenQty === 0
    if (!takeText('guideEnable') || !empty || !PUB_isCharge()) return
    const pressed = await confirm('提示', '您还没有猪信息,现在开始录入猪信息吗？', ['以后', '现在'], 1)
    if (pressed === 1) openHerdImport()
  }

  async function loadTodos(newest: Newest, { todos }: Asked) {
    const answer = accepted(await newest(todos))
    if (!answer) return false
    dates.value = deviceDates()
    // A day that is missing, or marked under "0", keeps what it showed.
    const { data } = answer
    const due = (date = '') => (data[date] && !data[date]['0'] ? { date, counts: data[date] } : null)
    today.value = due(data.currentDate?.date) ?? today.value
    tomorrow.value = due(dates.value[1]) ?? tomorrow.value
    return true
  }

  async function loadPrices(newest: Newest, asked: Asked) {
    const answer = accepted(await newest(asked.prices))
    if (!answer) return false
    // A farm without a region has none.
    if (!('priceList' in answer.data)) return true
    const { cityName, date, gbcode, priceList } = answer.data
    const yuan = (price?: string) => price?.replace('元/公斤', '')
    prices.value = {
      city: cityName,
      外三元: yuan(priceList.外三元),
      内三元: yuan(priceList.内三元),
      土杂: yuan(priceList.土杂),
    }
    write('pricInfo', { cityName, datePric: date, gbcode })
    return true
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
    failed,

    pageLoad() {
      advertHeard = false
      publish('refreshMsg')
      publish('changeLoadState', 0)
      if (checkFirstRun()) return openWindow('QX_pigfarm_manage')
      ExLoader.Create()
      ExStorage.Remove('conditionDatas')
      return load('signIn')
    },
    /** Nobody has asked for it: what is shown stays until it changes. */
    loadAgain: () => load('figures', true),
    refreshPage(message?: unknown) {
      if (message) ExLoader.Create()
      remindersShown.value = false
      return load('figures')
    },
    /** Houses or stages have changed. */
    conditionFresh() {
      ExStorage.Remove('conditionDatas')
      ExLoader.Create()
      return load('lists')
    },
  }
}

const deviceDates = () => [formatDate(new Date()), dateAddDays(new Date(), 1)]
