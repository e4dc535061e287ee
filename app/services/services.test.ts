// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { ask } from '@/framework/requests'
import { write } from '@/framework/storage'
import { bizDiscoverArticle } from './bizDiscoverArticle'
import { bizForQxmall } from './bizForQxmall'
import { bizPigFarm } from './bizPigFarm'
import { bizPigManage } from './bizPigManage'
import { bizPigRec } from './bizPigRec'
import { bizSearchParam } from './bizSearchParam'
import { bizTask } from './bizTask'
import { bizUser } from './bizUser'
import { mall, service } from './operations'

// Runs the service classes against a fake fetch and checks the addresses and bodies they send. The
// current farm and the server addresses lie in storage, which is emptied and filled again before
// every test. Most operations go through ask, which turns their callbacks into a promise; where a
// callback's second argument matters, the test passes its own. The helpers look at the last
// request alone, so read them before the next one is sent.
vi.mock('@phone/page')

const fetched = vi.fn()
const address = () => fetched.mock.lastCall![0].replace('http://farm/api/', '')
const body = () => JSON.parse(fetched.mock.lastCall![1].body)
const moveTo = (curPigfarmId: string) => write('pigfarm', { curPigfarmId })

beforeEach(() => {
  localStorage.clear()
  // mockReset also drops the implementation, so the default reply is set again after it. The body
  // of a Response can be read once, hence a new one for every call.
  fetched.mockReset().mockImplementation(async () => new Response('{"result":1}'))
  vi.stubGlobal('fetch', fetched)
  for (const key of ['QX_EP', 'QX_PigRecord', 'QX_UIC'] as const) write(key, { api: 'http://farm' })
  moveTo('7')
})

it('asks for the farm of this moment, also on a page that was open before the change', async () => {
  const [pigs, records, tasks] = [new bizPigManage(), new bizPigRec(), new bizTask()]
  // The three objects exist already when the farm changes, so '8' in the requests shows that the
  // farm is read at the call and not in the constructor. It even replaces the unitId 7 among the
  // values of confirmToDo.
  moveTo('8')
  await ask(pigs.ListBuildingMsg)
  expect(address()).toBe('pigrecord/ListBuildingMsg.json?unitId=8&')
  await ask(records.getWaitboardList, 1, 20)
  expect(address()).toBe('ep/getTransferWaitList.json?currPage=1&pageSize=20&unitId=8&')
  await ask(tasks.confirmToDo, {
    locationId: '',
    pigfixeventId: 60,
    obj: [],
    confirmPropResult: '{}',
    eventOccurDate: '2026-05-08',
    shownIn: null,
    unitId: 7,
  })
  expect(body()).toMatchObject({ pigfixeventId: 60, unitId: '8' })
})

it('gives the new farm its breeding days right after it was made', async () => {
  localStorage.removeItem('pigfarm')
  const farms = new bizPigFarm()
  const place = {
    provinceName: '四川省',
    cityName: '成都市',
    districtName: '郫都区',
    latitude: 30.8,
    longitude: 103.9,
  }
  const cycleData = { weaning: '28', nonpregnant: '5', childCare: '50', fatten: '110' }
  farms.setCurFarm({
    unitId: 12,
    farmName: '新场',
    farmAddrs: '一组',
    farmContact: '李四',
    ...place,
    cycleData,
  })
  const shown = {
    lactationDays: 21,
    daysAfterLactation: 5,
    childCareDays: 50,
    fattenDays: 110,
    estrusBreedingDays: 220,
    pregnantDays: 114,
  }
  // The form passes the edited values along with those it had shown: 21 became 28. The unitId is
  // that of the new farm, though no farm was stored when the object was made.
  await ask(farms.updateUnitsBreedingTemp, { ...shown, lactationDays: 28, shown })
  expect(body()).toMatchObject({ unitId: '12', lactationDays: 28 })

  write('pigfarm', { curPigfarmId: '12', cityId: '510100' })
  // This second call brings no cycleData: the nursery days stay at the '50' that childCare gave in
  // the first, and cityId stays as stored.
  farms.setCurFarm({ unitId: 12, farmName: '老场', farmAddrs: '一组', farmContact: '李四', ...place })
  expect(JSON.parse(localStorage.getItem('pigfarm')!)).toMatchObject({
    curPigfarmName: '老场',
    cityId: '510100',
  })
  expect(JSON.parse(localStorage.getItem('pigFarmConfig')!).cycleConfig.nurseryCycle).toBe('50')
})

it.each([
  [110, 110],
  ['null', undefined],
  [0, undefined],
])('asks for the litters of stage %s as %s', async (infantmileSton, infanMilstoneId) => {
  await ask(new bizPigRec().getBornDetail_v2, {
    year_month: '2026-04',
    pageIndex: 1,
    pageSize: 20,
    infantmileSton,
  })
  // JSON drops undefined values, so for 'null' and 0 the parsed body has no infanMilstoneId at
  // all; toEqual takes that as equal to undefined.
  expect(body()).toEqual({ unitId: '7', yearMonth: '2026-04', pageIndex: 1, pageSize: 20, infanMilstoneId })
  expect(localStorage.getItem('CurrentBirthDate')).toBe('2026-04')
})

it('keeps to a parity once asked for, and lets stored criteria override the page', async () => {
  const search = async () => {
    await ask(new bizPigManage().SearchPigData, { pageIndex: 0, pageSize: 50, milestoneIdList: '3' })
    return body()
  }
  const page = { pageIndex: 0, pageSize: 50, unitId: '7' }
  expect(await search()).toEqual({ ...page, milestoneIdList: '3' })
  // Parity 0 counts as a criterion although it is falsy. Once the criteria are emptied below, the
  // page's stage '3' applies again, but the parity stays, now as the text '0'.
  bizSearchParam.SetItem({ parity: 0, milestoneIdList: '4' })
  expect(await search()).toEqual({ ...page, milestoneIdList: '4', parity: 0 })
  bizSearchParam.SetItem({})
  expect(await search()).toEqual({ ...page, milestoneIdList: '3', parity: '0' })
})

it('lists the sows of an immunisation without asking the server', () => {
  localStorage.setItem('onSelectFunc', 'toDoimmPigSlec')
  localStorage.setItem('imObjs', '{"result":1,"data":[]}')
  const listed = vi.fn()
  // Called without ask, to see both arguments: the stored text comes back unparsed, together with
  // 'nofreshType', before the call returns.
  new bizPigManage().SearchPigData({ pageIndex: 0, pageSize: 50 }, listed, vi.fn())
  expect(listed).toHaveBeenCalledWith('{"result":1,"data":[]}', 'nofreshType')
  expect(fetched).not.toHaveBeenCalled()
})

it('saves a profile at the address that the register has for it', async () => {
  const profile = { earTag1: 'M3', earTag2: null, fetus: 2, returnTimes: 0, varietyId: 1 }
  await ask(new bizPigManage().updatePigprofile, { pigId: 3, ...profile, shown: profile })
  expect(address()).toBe('pigrecord/updatePigprofile.json.json')
})

it('finds the messenger log-in before and after the modules are known', async () => {
  const user = new bizUser()
  await ask(user.checkOpenId, 'o1', 'WX')
  expect(fetched.mock.lastCall![0]).toBe('http://farm/api/uic/checkOpenId/o1.json?type=WX&')
  localStorage.removeItem('QX_UIC')
  await ask(user.checkOpenId, 'o1', 'WX')
  // Without the stored module the same object asks at a path without a host, so the module's
  // address is looked up at the call.
  expect(fetched.mock.lastCall![0]).toBe('/api/uic/checkOpenId/o1.json?type=WX&')
})

it('takes the fields that an address names into its path, and the others behind it', async () => {
  write('QX_PigRecord2', { api: 'http://farm' })
  const deleteVaccine = service('QX_PigRecord2', 'immune').get('v1/deleteVaccine/:id')
  await ask(deleteVaccine, { id: 31 })
  expect(address()).toBe('immune/v1/deleteVaccine/31')
  const records = service('QX_PigRecord2', 'diseases').get('v1/list/:disObjType')
  await ask(records, { disObjType: 1, page: 0, size: 10 })
  // disObjType is used up by the path and not repeated in the query. In the request before,
  // nothing was left over, so even the question mark is gone.
  expect(address()).toBe('diseases/v1/list/1?page=0&size=10')
})

describe('the community', () => {
  const board = () => new bizDiscoverArticle()
  // Runs after the outer beforeEach, whose localStorage.clear would otherwise wipe these entries.
  beforeEach(() => {
    for (const key of ['QX_CMS_ADV', 'QX_MARK'] as const) write(key, { api: 'http://farm' })
  })

  it('is asked at its own addresses, with each value as it was typed', async () => {
    const list = { tagNo: ['1010000', '1020000'], page: 0, size: 5 }
    await ask(board().getArticleList, list)
    expect(address()).toBe('/bulletin/v1/get-article-list?page=0&size=5&tagNo=1010000%2C1020000')
    // The same input is split here: page and size stay in the query, while the tags go into the
    // body as an array instead of one text with an encoded comma.
    await ask(board().getNearbyList, list)
    expect([address(), body()]).toEqual([
      '/bulletin/v1/get-blog-list?page=0&size=5',
      { obj: { tagNo: list.tagNo } },
    ])
    await ask(board().getUnreadMessageCount)
    expect(address()).toBe('/bulletin/v1/get-unread-message-count?')
    await ask(new bizForQxmall().getGoodInfo, { sn: 'A1,B2' })
    expect(address()).toBe('/product/v1/find-activity/A1,B2?')

    // Unencoded, & would end the value, # would cut off the rest and + would be read as a space.
    // Reading it back through URL shows that each sign survived.
    const commentContent = "联系qx_888 & 50%+1=好#'\n!"
    await ask(board().saveBlogComment, { blogId: 7, targetUserId: 3, commentContent })
    const typed = new URL(fetched.mock.lastCall![0])
    expect([typed.searchParams.get('commentContent'), body()]).toEqual([commentContent, {}])
  })

  it('gives back what was asked, once, and leaves the page free whatever came of it', async () => {
    const outcomes = [
      ['{"result":1}', 'success'],
      ['{"result":0,"msg":"没有找到该文章"}', 'failure'],
      ['no answer', 'failure'],
    ]
    for (const [answer, outcome] of outcomes) {
      fetched.mockImplementation(async () => new Response(answer))
      // Either callback gets the request as JSON in its second argument, so 12 comes back as an
      // object with articleId 12, even when the reply is no JSON.
      const heard = await new Promise<unknown[]>(done =>
        board().getArticleDetail_1(
          12,
          (_, asked) => done(['success', JSON.parse(asked!)]),
          (_, asked) => done(['failure', JSON.parse(asked!)]),
        ),
      )
      expect(heard).toEqual([outcome, { articleId: 12 }])
      expect(document.querySelector('#Loader')!.classList).toContain('uhide')
    }
  })
})

it('asks the mall at plain addresses, and tells a refusal as a failure with what was sent', async () => {
  write('QX_MARK', { api: 'http://farm' })
  const { get, post } = mall()
  await ask(get('product/detail/:sn'), { sn: 'A 1' })
  expect(address()).toBe('product/detail/A%201')
  // The placeholder follows list without a slash, so '2,3' gives list2,3 with its comma left as it
  // is, while the space above became %20.
  await ask(get('order/list:stateCode'), { stateCode: '2,3', page: 0, size: 10 })
  expect(address()).toBe('order/list2,3?page=0&size=10')

  // The HTTP status is a normal 200; result 0 alone makes this a failure, which gets the parsed
  // answer and the sent values as text.
  fetched.mockResolvedValueOnce(new Response('{"result":0,"msg":"订单状态已变化"}'))
  const failed = vi.fn()
  post('order/refund')({ orderNumber: '12' }, vi.fn(), failed)
  await vi.waitFor(() => expect(failed).toHaveBeenCalled())
  const [answer, sent] = failed.mock.lastCall!
  expect([answer, JSON.parse(sent)]).toEqual([{ result: 0, msg: '订单状态已变化' }, { orderNumber: '12' }])
})
