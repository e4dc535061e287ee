import { service } from './operations'

/** Conversations with those who help the farm. Texts travel URI-encoded. */
export class bizDialogue {
  private topic = service('QX_PigRecord2', 'topic')

  topicList = this.topic.get('v1/topicList')
  topicAndChartList = this.topic.get('v1/topicAndChartList/:contentId?')
  openTopicAndChart = this.topic.post('v1/openTopicAndChart')
}
