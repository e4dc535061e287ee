/*
 * Connects the requests about diseases with the functions that do the work, and serves the one
 * page that can be read without logging in. Reads and writes get the farm from the session and not
 * from the request, so a number from another farm leads nowhere. A shared link is the exception:
 * it carries the record's number together with a signature over it, which the public route checks
 * instead of a session.
 */
import * as asked from '@contract/disease'
import type { Context } from '../core/context'
import { html, sendPage } from '../core/html'
import { ownAddress } from '../core/origins'
import { pageSize, rowsBefore } from '../core/paging'
import type { Service } from '../core/server'
import { isSigned, signatureOf } from '../core/signing'
import { pictureAddress } from '../pictures/store'
import {
  addDisease,
  closeRecord,
  diseaseDetail,
  diseasePage,
  mustDisease,
  recover,
  symptomsOf,
  type DiseaseRow,
} from './records'
import { symptoms, types } from './symptoms'
import { askVet, conversations, replies } from './vet'

/** These lists count their pages from 0. */
const rowsOf = ({ page, size }: { page: number | null; size: number | null }) =>
  [rowsBefore(page, size, 0), pageSize(size)] as const

export const disease: Service = (on, ctx, app) => {
  on.read(asked.symptomTypes, () => ({ data: { symptomTypeList: types } }))
  // A type without symptoms gets an empty list, so each type asked for has a key in the answer.
  on.read(asked.symptomList, ({ symptomTypeId }) => ({
    data: Object.fromEntries(
      symptomTypeId.map(type => [type, symptoms.filter(symptom => symptom.typeId === type)]),
    ),
  }))

  on.read(asked.diseaseList, ({ disObjType, ...sent }, who) => {
    // The kind that was really used goes back in the answer, also when none was sent.
    const kind = disObjType ?? asked.DiseaseKind.All
    const disData = diseasePage(ctx, who, kind, ...rowsOf(sent))
    return { data: { disObjType: kind, pageIndex: sent.page ?? 0, disData } }
  })
  on.read(asked.diseaseDetail, ({ diseaseRecId }, who) => ({
    data: diseaseDetail(ctx, who.farm, diseaseRecId),
  }))
  // The new record's number is dropped, so the answer carries no data.
  on.farmWrite(asked.addDisease, (sent, who) => void addDisease(ctx, who, sent))
  // The answer is the same whether the animal was marked now or was well before.
  on.farmWrite(asked.recoverObject, ({ disObjId }, who) => ({
    data: { disObjId: recover(ctx, who, disObjId), objStatus: 1 },
  }))
  on.farmWrite(asked.closeDisease, ({ diseaseRecId, closeReason }, who) =>
    closeRecord(ctx, who, diseaseRecId, closeReason),
  )

  // The first page, number 0, holds all conversations, so a later one is empty.
  on.read(asked.diseaseConversations, ({ diseaseRecId, page }, who) => ({
    data: { conversations: page ? [] : conversations(ctx, who, diseaseRecId ?? 0) },
  }))
  on.read(asked.diseaseReplies, ({ conversationId, ...sent }, who) => ({
    data: { obj: replies(ctx, who, conversationId, ...rowsOf(sent)) },
  }))
  on.farmWrite(asked.askVet, ({ conversationId, askContent }, who) => ({
    data: { obj: askVet(ctx, who, conversationId, askContent) },
  }))

  on.read(asked.shareDisease, ({ diseaseRecId }, who) => {
    // Must come before the signing: it refuses a record of another farm, for which no proof may be
    // given out.
    const record = mustDisease(ctx, who.farm, diseaseRecId)
    // The number is part of the signed text, so the proof for "disease 12" does not open record
    // 13.
    const proof = signatureOf(ctx, `disease ${record.id}`)
    return {
      data: {
        title: titleOf(record),
        htmlUrl: `${ownAddress(ctx)}/share/disease/${record.id}-${proof}`,
      },
    }
  })
  app.get<{ Params: { signed: string } }>('/share/disease/:signed', (request, reply) => {
    // The proof is hexadecimal and has no hyphen, so "12-ab34" splits into number and proof.
    // Without a hyphen the proof is empty and fails.
    const [id, proof = ''] = request.params.signed.split('-')
    // The database is asked only after the proof holds. A wrong proof and a record that does not
    // exist get the same 404.
    const record = isSigned(ctx, `disease ${id}`, proof)
      ? (ctx.db.prepare('select * from disease where id = ?').get(id) as DiseaseRow | undefined)
      : undefined
    if (!record) return sendPage(reply.code(404), '没有找到该页面', html``)
    return sendPage(reply, titleOf(record), sharedRecord(ctx, record))
  })
}

/**
 * Also the title of the public page, so it must not name the farm or an animal.
 */
const titleOf = (record: DiseaseRow) => `猪只疾病：${symptomsOf(record).join('、')}`

/** Anyone may read it, so it names neither the farm nor an animal. */
const sharedRecord = (ctx: Context, record: DiseaseRow) =>
  html`<p class="note">${record.day}，已持续${record.last_days}天</p>
    <p>${record.content}</p>
    ${(JSON.parse(record.pictures) as string[]).map(
      name => html`<p><img src="${pictureAddress(ctx, name)}" alt="" /></p>`,
    )}`
