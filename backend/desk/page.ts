/*
 * Puts together the body of the desk's page from the database, anew for each call and without
 * writing anything. Text messages, sick records, service questions, prices and maintenance follow
 * one another, and the forms post to the addresses under /desk. Both conversation lists depend on
 * who spoke last: a service question leaves the page once it is answered, while a disease record
 * may stay for as long as animals in it are sick.
 */
import { priceKinds } from '@contract/prices'
import { cityByCode } from '@contract/regions'
import { sentMessages } from '../account/textMessages'
import { isUnderMaintenance } from '../account/maintenance'
import { latestMessages, type Message } from '../chat/channels'
import type { Context } from '../core/context'
import { localMoment } from '../core/dates'
import { html } from '../core/html'
import { stillSick, symptomsOf, type DiseaseRow } from '../disease/records'
import { pictureAddress } from '../pictures/store'

/**
 * Older messages of a conversation are not on the page, though the question may refer to them.
 */
const LATEST_MESSAGES = 6

/** The end of a conversation, oldest first. */
const messagesOf = (ctx: Context, channel: number | null) =>
  latestMessages(ctx, channel, LATEST_MESSAGES).reverse()

/** Somebody of the farm has had the last word. */
const isQuestion = (messages: Message[]) => messages.at(-1)?.account_id != null

/**
 * The name is either disease or channel, the two fields by which /desk/reply tells where the text
 * belongs.
 */
const answerForm = (name: string, id: number) =>
  html`<form method="post" action="/desk/reply">
    <input type="hidden" name="${name}" value="${id}" />
    <textarea name="text" rows="2" required aria-label="回复"></textarea>
    <button>回复</button>
  </form>`

/**
 * Texts are stored URI-encoded. They are decoded before the template escapes them, so a tag that
 * was typed still appears as text.
 */
const conversation = (messages: Message[]) =>
  messages.map(
    message => html`<p>${localMoment(message.at)} <b>${message.author}</b>：${decodeURI(message.text)}</p>`,
  )

/** The newest of each farm, beside those with a question: only who has had an answer can ask one. */
const MOST_DISEASES = 50

/**
 * Closed records are read too if they have a channel, because the farm may have asked something
 * after the closing. Without an open question they are filtered out below.
 */
function diseases(ctx: Context) {
  const rows = ctx.db
    .prepare<[], DiseaseRow & { farm_name: string; channel: number | null }>(
      `select disease.*, farm.name farm_name, channel.id channel from disease join farm on farm.id = disease.farm
         left join channel on disease_id = disease.id
         where closed_on is null or channel.id is not null order by disease.id desc`,
    )
    .all()
  // One call of stillSick covers all records of a farm, so it is made once per farm and not once
  // per row.
  const sick = new Map([...new Set(rows.map(row => row.farm))].map(farm => [farm, stillSick(ctx, farm)]))
  const listed = new Map<number, number>()
  // Counts as it filters, so it relies on rows that come newest first and on being called last in
  // the condition. A record with a question does not use up a place: a farm with 52 sick records
  // and one further question shows the newest 50 and the question.
  const isNew = ({ farm }: DiseaseRow) => {
    listed.set(farm, (listed.get(farm) ?? 0) + 1)
    return listed.get(farm)! <= MOST_DISEASES
  }
  // The list is turned round after the filter, so that the newest are chosen but the oldest stand
  // on top.
  return rows
    .map(record => ({ record, messages: record.channel ? messagesOf(ctx, record.channel) : [] }))
    .filter(
      ({ record, messages }) =>
        isQuestion(messages) || (sick.get(record.farm)!.has(record.id) && isNew(record)),
    )
    .reverse()
    .map(
      ({ record, messages }) =>
        html`<h3>${record.farm_name}：${symptomsOf(record).join('、')}</h3>
          <p class="note">${record.day}，已持续${record.last_days}天</p>
          <p>${record.content}</p>
          <p>
            ${(JSON.parse(record.pictures) as string[]).map(
              (name, i) => html`<a href="${pictureAddress(ctx, name)}">图片${i + 1}</a> `,
            )}
          </p>
          ${conversation(messages)} ${answerForm('disease', record.id)}`,
    )
}

/**
 * Channels of a disease are left out here, as they appear with their record.
 */
const questions = (ctx: Context) =>
  ctx.db
    .prepare<[], { id: number; name: string; farm_name: string }>(
      `select channel.id, channel.name, farm.name farm_name from channel join farm on farm.id = channel.farm
       where disease_id is null order by channel.id`,
    )
    .all()
    .map(channel => ({ channel, messages: messagesOf(ctx, channel.id) }))
    .filter(({ messages }) => isQuestion(messages))
    .map(
      ({ channel, messages }) =>
        html`<h3>${channel.farm_name}：${channel.name}</h3>
          ${conversation(messages)} ${answerForm('channel', channel.id)}`,
    )

function priceForm(ctx: Context) {
  // Farms are stored with a region code, and several may lie in one city. The Set below compares
  // objects, so it relies on cityByCode returning the same one for the same city.
  const cities = ctx.db
    .prepare<[], string>('select region from farm order by id')
    .pluck()
    .all()
    .map(region => cityByCode(region)!)
  if (!cities.length) return html`<p class="note">还没有猪场</p>`
  return html`<form method="post" action="/desk/price">
    <p>
      <select name="city" aria-label="城市">
        ${[...new Set(cities)].map(city => html`<option value="${city.code}">${city.name}</option>`)}
      </select>
    </p>
    ${Object.entries(priceKinds).map(
      ([kind, name]) =>
        html`<p>
          <label>${name} <input name="kind${kind}" inputmode="decimal" size="6" /> 元/公斤</label>
        </p>`,
    )}
    <button>保存今日价格</button>
  </form>`
}

/**
 * An empty list gets a note, so that a heading never stands alone.
 */
const orNone = (parts: unknown[]) => (parts.length ? parts : html`<p class="note">没有</p>`)

export function deskPage(ctx: Context) {
  // Read once, so the text and the button agree. The button sends the state to change to, not the
  // present one.
  const isOff = isUnderMaintenance(ctx)
  return html`
    <h2>短信（24小时内）</h2>
    ${orNone(
      sentMessages(ctx).map(
        message => html`<p>${localMoment(message.sent_at)} <b>${message.mobile}</b>：${message.text}</p>`,
      ),
    )}
    <h2>疾病记录</h2>
    ${orNone(diseases(ctx))}
    <h2>客服留言</h2>
    ${orNone(questions(ctx))}
    <h2>今日价格</h2>
    ${priceForm(ctx)}
    <h2>系统维护</h2>
    <form method="post" action="/desk/maintenance">
      <p>${isOff ? '维护中：应用暂停使用' : '正常运行'}</p>
      <button name="state" value="${isOff ? 'off' : 'on'}">${isOff ? '结束维护' : '开始维护'}</button>
    </form>
  `
}
