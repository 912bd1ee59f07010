#include "battle/skill/skill_util.h"

#include "config/tables.h"

void CSkillUtil::AddAttrsToList(std::string_view sAttrs, std::vector<GoodData>& list) {
  for (const std::string& attr : CDTMgr::SpliteStrToString(sAttrs, '|'))
    list.push_back(CDT_Goods_Goods::GetGoodData(attr));
}
