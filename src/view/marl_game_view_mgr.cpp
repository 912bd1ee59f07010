#include "view/marl_game_view_mgr.h"

#include "battle/entity/entity.h"
#include "battle/skill/area_effects.h"
#include "battle/world/prop_data.h"
#include "core/framework/resource_mgr.h"
#include "lobby/requests.h"
#include "platform/engine/widgets.h"
#include "platform/text.h"
#include "resources/resource_manager.h"
#include "view/entity_views.h"

MarlGameViewMgr& MarlGameViewMgr::Get() {
  static MarlGameViewMgr instance;
  return instance;
}

void MarlGameViewMgr::CallAwake() { mEntRoot = Node::Find("SpawnParent"); }

void MarlGameViewMgr::CallDestroy() {
  for (const auto& [id, view] : std::exchange(ViewDic, {}))
    view->UnbindView();  // a scene can go before the logic says so
}

template <class View>
void MarlGameViewMgr::MakeView(Ref<BaseEntity> entity) {
  View& view = Node::Create(std::to_string(entity->IDType), mEntRoot.Get()).Add<View>();
  ViewDic[entity->ID] = Ref<BaseEntityView>(&view);
  view.BindView(entity);
}

void MarlGameViewMgr::BindView(Ref<BaseEntity> entity) {
  if (ViewDic.contains(entity->ID)) return;
  switch (entity->TypeEntity) {
    case ETypeEntity::Hero:
      if (dynamic_cast<const Entity&>(*entity).IsSelf) mHostID = entity->ID;
      return MakeView<PlayerView>(entity);
    case ETypeEntity::Monster:
    case ETypeEntity::Boss: return MakeView<MonsterView>(entity);
    case ETypeEntity::Assist: return MakeView<AssistView>(entity);
    case ETypeEntity::NPC:
    case ETypeEntity::NPCAnimal: return MakeView<NPCView>(entity);
    case ETypeEntity::NeutralTrap: return MakeView<NeutralTrapView>(entity);
    case ETypeEntity::Bullet: return MakeView<BulletBaseView>(entity);
    case ETypeEntity::Foods: return MakeView<CGameObjFoodView4001>(entity);
    case ETypeEntity::EntityComp: return MakeView<EntityCompView15000705>(entity);
    default: return MakeView<BaseEntityView>(entity);
  }
}

void MarlGameViewMgr::BindEffView(Ref<EffectEntity> entity, const std::string&) {
  if (!ViewDic.contains(entity->ID)) MakeView<BaseEntityView>(entity);
}

void MarlGameViewMgr::UnBindViewByID(int id) {
  const auto found = ViewDic.find(id);
  if (found == ViewDic.end()) return;
  const auto view = found->second;
  ViewDic.erase(found);
  view->UnbindView();
  if (view->Alive()) view->GetNode().Destroy();
}

BaseEntityView* MarlGameViewMgr::ViewOf(int id) const {
  const auto found = ViewDic.find(id);
  return found == ViewDic.end() || !found->second->Alive() ? nullptr : found->second.Get();
}

// --- for the parts of a scene that are missing yet

void MarlGameViewMgr::PropEntityPick(const PropData& prop) {
  Requests::Make(Format("MarlGameViewMgr.PropEntityPick {0} {1} {2} {3} {4}", prop.IiD, prop.Numebr, prop.Locaposint,
                        prop.Wear, prop.UID));
}
void MarlGameViewMgr::SendCreateLobbyEntity() { Requests::Make("MarlGameViewMgr.SendCreateLobbyEntity"); }
void MarlGameViewMgr::CamDirectFocusTarget() { Requests::Make("MarlGameViewMgr.CamDirectFocusTarget"); }
void MarlGameViewMgr::FinishZoom(float timeScale) {
  Requests::Make(Format("MarlGameViewMgr.FinishZoom {0}", timeScale));
}

// --- pictures

Ref<Sprite> MarlGameViewMgr::GetItemIcon(std::string_view name) {
  return ResourceManager::Load<Sprite>("Images/ItemIcon/" + std::string(name));
}

void MarlGameViewMgr::SetQualityFrame(Image* image, int qualityLevel) {
  constexpr const char* frames[] = {"bg_icon_01", "bg_icon_01", "bg_icon_02", "bg_icon_03",
                                    "bg_icon_04", "bg_icon_05", "bg_icon_05"};
  const bool isKnown = qualityLevel >= 0 && qualityLevel < int(std::size(frames));
  const std::string frame = frames[isKnown ? qualityLevel : 0];
  if (image) image->sprite = ResourceMgr::LoadRes<Sprite>("Images/Warehouse/" + frame);
}
