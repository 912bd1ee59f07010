#include "view/creatures/creature_views.h"

#include "battle/entity/entity.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "platform/text.h"
#include "view/entity_templates.h"

static float BodyScale(int id) {
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(id);
  const auto scale = row ? ParseFloat(row->sBodyScale) : std::nullopt;
  return scale ? *scale : 1;
}

void MonsterView::BindView(Ref<BaseEntity> entity) {
  OnBaseBindView(entity);
  OnEntityBindView();
  MakeModel(Format("ModelPrefab/Monster/{0}_01", entity->IDType), BodyScale(entity->IDType));
  TellBound();
}

void AssistView::BindView(Ref<BaseEntity> entity) {
  OnBaseBindView(entity);
  OnEntityBindView();
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(entity->IDType);
  const bool isMade = row && MakeModel(std::string(row->sModelID), BodyScale(entity->IDType), "FriendView");
  TellBound();
  if (isMade) ShowWeapon();
}

void NeutralTrapView::BindView(Ref<BaseEntity> entity) {
  OnBaseBindView(entity);
  OnEntityBindView();
  MakeModel(Format("ModelPrefab/NeutralTrap/{0}_01", entity->IDType), BodyScale(entity->IDType));
  TellBound();
}

void EntityCompView15000705::OnHit() {
  Node& flash = hitEff->GetNode();
  flash.SetActive(false);
  flash.SetActive(true);
  CallLater("flash", 1, [&flash] { flash.SetActive(false); });
}

void ListCreatureViews() {
  ListOthers<MonsterView, HasCharacter>("Prefab/Monster/");
  ListOthers<AssistView, HasCharacter>("Prefab/Assist/");
  ListOthers<NeutralTrapView, HasCharacter>("Prefab/NeutralTrap/");
  ListOthers<EntityCompView>("Prefab/Comp/");
  ListView<EntityCompView15000705>("Prefab/Comp/EntityComp", 15000705);
}
