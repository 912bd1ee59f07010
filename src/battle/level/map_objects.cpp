// Creates the objects and monsters of a map's cells, its liquids, and helpers who come later.
#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/entity/assist_entity.h"
#include "battle/level/map_mgr.h"
#include "battle/objects/fighting_trap.h"
#include "battle/objects/walls_and_doors.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_util.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "core/log/diagnostic.h"
#include "shell/events/views.h"
#include "shell/post.h"

namespace {

// Shows where a monster appears.
void ShowWarning(MonsterEntity& monster) {
  constexpr int warningEffect = 4000176;
  constexpr FP duration = 1;  // s
  const auto effect = WorldMgr::Get()->CreateEffect<PureEffectEntity>(
      {.effPath = CSkillUtil::EffectPath(warningEffect), .caller = &monster});
  effect->SetScale(TSVector::one);
  effect->SetPosition(monster.Position());
  effect->SetActive(true);
  monster.DispatchEvent(EntityEvent::RegEffect, 0, {effect});  // the effect ends with the monster's behaviour tree
  TimerSystem::Get()->AddDelayToTrrgger(
      [effect](FP) {
        if (!effect->IsDisposed()) effect->SetActive(false);
      },
      duration);
}

}  // namespace

Ref<BaseEntity> CMapMgr::CreateOneGoods(int GoodsID, int x, int y) {
  const TSVector position = GetWorldPosition(x, y);
  const ERoomObjType type = GetGoodType(GoodsID);
  switch (type) {
    case ERoomObjType::Goods: return CreateGood(GoodsID, x, y);
    case ERoomObjType::Monster:
    case ERoomObjType::Boss:
    case ERoomObjType::MonsterEco: {
      const auto monster = WorldMgr::Get()->CreateEntity<MonsterEntity>(GoodsID, position, Rotation::identity);
      if (type == ERoomObjType::Monster) ShowWarning(*monster);
      return monster;
    }
    case ERoomObjType::NeutralTrap:
      return WorldMgr::Get()->CreateEntity<NeutralTrapEntity>(GoodsID, position, Rotation::identity);
    default: return nullptr;
  }
}

Ref<BaseEntity> CMapMgr::CreateGood(int goodID, int x, int y) {
  return WorldMgr::Get()->CreateEntityByTypeID(goodID, ETypeEntity::Goods, GetWorldPosition(x, y), Rotation::identity);
}

// --- liquids

bool CMapMgr::IsLiquidByPos(int x, int y) const {
  return map.mapBase1_floor.Contains(x, y) && map.mapBase1_floor(x, y) == ObjectIds::water;
}

Ref<BaseEntity> CMapMgr::CreateLiquid(int id, int x, int y) {
  const auto entity = CreateOneGoods(id, x, y);
  if (auto* const liquid = dynamic_cast<LiquidCell*>(entity.Get())) liquid->spriteID = GetLiquidID(x, y);
  return entity;
}

// The row with the pictures for a shape of the shore. Null: none. In some rows, '_' stands for any cell. They only
// count if no row has exactly this shape.
static Row<TGoods_Water> FindShore(const std::string& shape) {
  const auto& table = CDTMgr::Instance().DT_Goods_Water;
  if (const auto row = table.GetItemByID(shape)) return row;
  const auto fits = [&](const TGoods_Water& row) {
    return row.sCheckID.size() <= shape.size() &&
           std::equal(row.sCheckID.begin(), row.sCheckID.end(), shape.begin(),
                      [](char wanted, char cell) { return wanted == '_' || wanted == cell; });
  };
  for (const TGoods_Water& row : table.GetAllItems()) {
    if (fits(row)) return &row;
  }
  return nullptr;
}

int CMapMgr::GetLiquidID(int x, int y) const {
  // This cell and the eight around it, row by row: "000011000" is a cell of water with more water on its right.
  std::string shape;
  for (int row = y - 1; row <= y + 1; ++row) {
    for (int column = x - 1; column <= x + 1; ++column) shape += IsLiquidByPos(column, row) ? '1' : '0';
  }
  const auto shore = FindShore(shape);
  const auto sprites = shore ? CellNumbers(shore->sWaterID, '|') : std::vector<int>();
  if (!sprites.empty()) return sprites[std::size_t(RandomMgr::Get().Range(0, int(sprites.size())))];
  constexpr int plainWater = 1501;
  Diagnostic::Error("CheckIsLiquid {0} is check error.", shape);
  return plainWater;
}

// --- helpers, and bullets that stay

Ref<AssistCalledEntity> CMapMgr::AddRoleToPos(int goodsID, TSVector position, Entity* callerEntity) {
  const auto role =
      WorldMgr::Get()->CreateEntity<AssistCalledEntity>(goodsID, position, Rotation::identity, callerEntity);
  AddMapEntity(role);
  return role;
}

void CMapMgr::CacheBullet(BulletBaseEntity& bullet) {
  X2MBridge::Post(LMEvent_AddFollowEntity{.ViewFollow = bullet.BaseEntView});
  std::erase_if(CacheBullets, [](const auto& cached) { return cached->IsDisposed(); });
  CacheBullets.push_back(Ref(&bullet));
}
