/** The pages of pregnancy checks have a second way: there they record what went wrong in a pregnancy. */
import { ExStorage } from '@/framework/storage'

export const isCheck = () => ExStorage.Get('TempWindow') === 'pig_MatingCheck'
export const checkTitle = () => (isCheck() ? '孕检记录' : '妊娠异常')
