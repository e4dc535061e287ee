/**
 * Every key of the store: how long it stays, and the type of its record where several areas of the farm share it. A new
 * key needs its line here, or it doesn't compile. The names are known to other pages and to phones in use.
 */
import type { EnvEntry, LoginReply } from '@contract/account'
import type { Opener } from '@/events/eventForm'
import type { PigCriteria } from '@/services/bizSearchParam'
import type { Question } from '@/services/pickLists'
import type { ConditionDatas } from './codes'
import type { ReturnAddress } from './form/day'
import type { LastRequest } from './messages'
import type { PigFarm, PigFarmConfig } from './storage'

export type Lifetime = 'phone' | 'account' | 'session' | 'handOver'
interface Entry<T> {
  until: Lifetime
  /** Never there: it only carries the type. */
  holds?: T
}
/** Stays whoever uses the phone. */
const phone = <T>(): Entry<T> => ({ until: 'phone' })
/** Ends when another account logs in. */
const account = <T>(): Entry<T> => ({ until: 'account' })
/** Ends at log-out as well. An expired session leaves it to the same account's next one. */
const session = <T>(): Entry<T> => ({ until: 'session' })
/** Goes from page to page, and ends with the next start too: the app may have been ended between the two. */
const handOver = <T>(): Entry<T> => ({ until: 'handOver' })

export const keys = {
  // The app on this phone
  platform: phone(),
  appInfo: phone<{ appVersion: string; appId: string }>(),
  AppInfo: phone(),
  AppVersion: phone(),
  EnvVersion: phone(),
  timeCache: phone(),
  guideEnable: phone(),
  AliasTag: phone(),
  isMaintenance: phone(),
  downLoadSucc: phone(),
  installedPackage: phone(),
  upData: handOver(),
  progTitle: handOver(),
  defauImgCache: phone(),
  cacheList: phone(),
  screenWidth: phone(),
  screenHeight: phone(),
  theight: phone(),
  fheight: phone(),
  // Set on the log-in page, for the session that follows.
  DebugSwitch: phone(),
  debugSet: handOver(),

  // Addresses of the back-end
  QX_UIC: phone<Partial<EnvEntry>>(),
  QX_SSO: phone<Partial<EnvEntry>>(),
  QX_PigRecord: phone<Partial<EnvEntry>>(),
  QX_PigRecord2: phone<Partial<EnvEntry>>(),
  QX_Store: phone<Partial<EnvEntry>>(),
  QX_EP: phone<Partial<EnvEntry>>(),
  QX_Dealer: phone<Partial<EnvEntry>>(),
  QX_CMS_ADV: phone<Partial<EnvEntry>>(),
  QX_PIC: phone<Partial<EnvEntry>>(),
  QX_SUB_MOD: phone<Partial<EnvEntry>>(),
  QX_POINTS: phone<Partial<EnvEntry>>(),
  QX_MARK: phone<Partial<EnvEntry>>(),

  // Requests and messages of all pages together
  RequestCount: handOver(),
  reqCount: handOver(),
  lastUrlInfo: handOver<LastRequest>(),
  weaning: handOver(), // the question for a new log-in is open
  alertAlready: handOver(), // the same in the import of a herd
  // The phone's own, see phone/shell/entries/unheard.ts
  unheardEntries: phone<{ texts: string[]; sentFor: number; fate?: string }[]>(),
  requestpageFrom: handOver(),

  // Who is logged in
  lastUser: account(),
  mytoken: session(),
  userId: session(),
  totalEventData: session<LoginReply>(),
  UserInfo: session(), // see `currentUser`
  userInfo: session(),
  defaultAccount: session(),
  FirstModle: session(),
  wxLoginData: session(),
  iClickCount: session(),
  resetPhone: handOver(),

  // The farm
  pigfarm: session<PigFarm>(),
  pigFarmConfig: session<PigFarmConfig>(),
  PigfarmId: session(),
  pigCount: session(),
  conditionDatas: handOver<ConditionDatas>(),
  userLocation: session(),
  MapJson: handOver(),

  // Home and reports
  signData: session(),
  firstsignIn: handOver(),
  toDoData: handOver(),
  pricInfo: session(),
  lastdata: account(), // the price chart looked at last, with its user
  historyarr: account(), // searched ear tags, with their user
  shareInfo: handOver(),
  fullAdvInfo: handOver(),
  advType: handOver(),
  advDetailInfo: handOver(),
  openType: handOver(),

  // Pop-ups that ask for a choice
  PopName: handOver<Question>(),
  remindPop: handOver(),
  functionName: handOver(),
  datePickerSet: handOver<ReturnAddress>(),
  chooseBeginDate: handOver(),
  endDate: handOver(),
  defaultDate: handOver(),

  // The herd list and what it was opened for
  searchParam: session<PigCriteria>(),
  taici: handOver(), // the parity asked for last
  onSelectFunc: handOver(),
  SelectPigList: handOver(),
  imObjs: handOver(),
  pig_id: handOver(),
  abnormalMsg: handOver(),
  abnormalStatus: handOver(),
  PopType: handOver(),
  ttfrom: handOver(), // sows ticked for culling
  errList: handOver(), // sows that were refused
  infantChoseData: handOver(),

  // Breeding records and their forms
  communitDatatWnd: handOver<Opener>(),
  geStationname: handOver(),
  selectgestation: handOver(),
  selectInfant: handOver(), // a suckling litter; for a disease record a list of them
  selectwelfare: handOver(), // a weaned litter
  TempWindow: handOver(),
  Temptype: handOver(),
  changeBreedData: handOver(),
  revirseBornData: handOver(),
  changeWeanData: handOver(),
  needBornData: handOver(),
  addBornData: handOver(),
  bornBabyNum: handOver(),
  bornt: handOver(),
  pigBornFrom: handOver(),
  defaultWeight: session(),
  weightType: handOver(),
  pigPageType: handOver(),
  leaveAddTab: handOver(),
  boardata: handOver(),
  CurrengBreedDate: handOver(),
  CurrentCheckDate: handOver(),
  CurrentBirthDate: handOver(),
  CurrentWeanDate: handOver(),
  CurrentLeaveDate: handOver(),
  currentboardate: handOver(),

  // To-dos
  event_msg: handOver(),
  todoPiglsObj: handOver(),
  totalComitData: handOver(),
  fixEventConfirmProp: handOver(),
  toDounSell: handOver(),
  immTaskTodo: handOver(),

  // Houses and pens
  houseListOptionObj: handOver(),
  houseInfo: handOver(),
  houseDetails: handOver(),
  houseRevampObj: handOver(),
  houseColMan: handOver(),
  houseColManObj: handOver(),
  houseColManPopObj: handOver(),
  houseColListObj: handOver(),
  houseColClearBat: handOver(),
  houseColDisInfObj: handOver(),
  addOrRevampCol: handOver(),
  colComeFrom: handOver(),
  endBatWeightdata: handOver(),

  // Immunisation
  immDetailData: handOver(),
  immconfirData: handOver(),
  imRecDetailData: handOver(),
  editImmInfo: handOver(),
  toAddImtype: handOver(),

  // Diseases
  Ill_disRec: handOver(),
  Ill_record: handOver(),
  Ill_recordAdd: handOver(),
  Ill_symptom: handOver(),
  Ill_disObj: handOver(),
  illDialogue: handOver(),
  selectCol: handOver(),
  forSelectCol: handOver(),

  // Import of a herd: drafts stay until they are sent, whoever uses the phone meanwhile
  draftFarms: phone(), // whose drafts these are, and those of other people
  leftHerd: phone(), // unfinished or refused, while more pigs are typed in
  sowPigData: phone(),
  sowSetUp: phone(), // the breed, while tags are still being given to stages
  allAsked: phone(), // the last question was reached
  sowKindType: phone(),
  childCareData: phone(),
  fattenData: phone(),
  childCareCount: handOver(),
  fattenCount: handOver(),
  toCommitData: handOver(),
  addFailData: handOver(),
  pensElsewhere: handOver(), // whose pen had pigs already
  detailType: handOver(),

  // Community
  sub_discover: handOver(),
  discoverMsgList_ontent: handOver(),
  choiceness_content: handOver(),
  preLoadDone: session(),
  subMod: session(),
  Channeldata: handOver(),
  dialogueTitle: handOver(),
  diaIntroduce: handOver(),

  // Mall and store
  QX_me_content: handOver(),
  indexFor_QX_mall: handOver(),
  QX_article_forQxmall: handOver(),
  goodsShelf_content: handOver(),
  categoryShelf_content: handOver(),
  groupBuy_content: handOver(),
  goodDetail_content: handOver(),
  orderConfirm_content: handOver(),
  orderList_content: handOver(),
  orderDetails_content: handOver(),
  pay_content: handOver(),
  paySuccess_content: handOver(),
  payFailure_content: handOver(),
  Tmp_shoppingcart: session(),
  goodsStr: session(),
  goodsfilter: handOver(),
  solutionId: handOver(),
  paymentMsg: handOver(),
  userRegion: handOver(),
}

export type StoredKey = keyof typeof keys
export type Stored = { [K in StoredKey]: (typeof keys)[K] extends Entry<infer T> ? T : never }
/** Keys whose records belong to one area, which names their type itself. */
export type OwnKey = { [K in StoredKey]: unknown extends Stored[K] ? K : never }[StoredKey]
