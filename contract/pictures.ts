import { gives, post } from './action'
import { Link, Maybe, Name, Text } from './fields'

/** One to four pictures as parts of a form; the texts beside them change nothing. */
export const uploadPictures = post('/api/qiniu/img-upload', {}, gives<{ data: { upFileName: string[] } }>())

export const deletePicture = post('/api/qiniu/img-delete', {
  auth: Maybe(Text),
  url: Maybe(Link),
  name: Name,
})
