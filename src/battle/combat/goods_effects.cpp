// What goods and foods do to whoever gets them. It stands apart from the tables because it needs the battle.
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "config/tables/goods.h"

void CDT_Goods_Goods::GetAttribute(Entity& entity, const GoodData& data) {
  entity.DataEntity->ExcuteAttributes(data.goodType, data.value);
}
void CDT_Goods_Food::GetGoods(Entity& entity, const TGoods_Food& food) {
  for (const std::string& change : CDTMgr::SpliteStrToString(food.sValues, '|')) GetAttribute(entity, change);
}
