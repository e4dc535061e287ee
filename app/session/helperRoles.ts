import { roles } from '@contract/codes'

/** The roles that an owner can give to others. */
export const helperRoles = [
  { code: 'ORG_PIG_VIEW', name: roles.ORG_PIG_VIEW, may: '(查看当前猪场信息，无法进行数据操作与更改)' },
  { code: 'ORG_PIG_OPR', name: roles.ORG_PIG_OPR, may: '(对当前猪场进行管理，处理待办，添加母猪等)' },
] as const
