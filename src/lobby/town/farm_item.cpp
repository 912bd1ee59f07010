#include "lobby/town/farm_item.h"

#include <algorithm>

#include "battle/town/houses.h"
#include "battle/world/frame_time.h"
#include "config/curve_group.h"
#include "config/tables.h"
#include "config/tables/curves.h"
#include "config/tables/items.h"
#include "core/framework/resource_mgr.h"
#include "core/log/diagnostic.h"
#include "platform/engine/engine.h"
#include "platform/local_random.h"
#include "view/marl_game_view_mgr.h"

void CGameObjFoodFarmItem::Init(const TItem& item, Vector3 from, Vector3 to) {
  for (std::size_t i = 0; i < Effects.size(); ++i) Effects[i].SetActive(item.iQuality == int(i) + 1);
  sprite->sprite = MarlGameViewMgr::GetItemIcon(item.sIcon);
  targetPos = to;
  GetNode().SetWorldTransform({{from.x, 0, from.z}});
  const float x = LocalRandom::NextFloat(-1.0f, 1.0f);
  dir = Vector3{x, 0, LocalRandom::NextFloat(-1.0f, 1.0f)}.Normalized();
}

void CGameObjFoodFarmItem::Update() {
  Transform place = GetNode().WorldTransform();
  delayTime -= Time::Delta();
  if (delayTime >= 0) {
    Bounce(place.position);
  } else {
    Absorbing(place.position);
  }
  GetNode().SetWorldTransform(place);
  if (place.position == targetPos) GetNode().Destroy();
}

// Two hops, the second one lower. The steps are per rendered frame.
void CGameObjFoodFarmItem::Bounce(Vector3& position) const {
  const float rise = delayTime >= 0.6 ? 0.15f : delayTime >= 0.4 ? -0.15f : delayTime >= 0.2 ? 0.05f : -0.05f;
  position = position + Vector3{0, rise, 0} + dir * 0.05f;
}

// The piece hops, hangs in the air, and then flies to the warehouse, faster and faster.
void CGameObjFoodFarmItem::Absorbing(Vector3& position) {
  constexpr float flyTime = 0.12f, flyDelayTime = 0.4f, flySpeed = 0.3f, arrives = 0.5f;
  flightTime += LogicFrameDeltaFP.ToFloat();
  if (flightTime < flyTime) {
    const FP height = CDTMgr::Instance().DT_Curve_Curve.GetCurve(100021).SampleFP(FP::FromFloat(flightTime / flyTime));
    position.y = height.ToFloat() * 1.7f;
  } else if (flightTime > flyDelayTime) {
    const Vector3 way = targetPos - position;
    position = position + way.Normalized() * std::min((flightTime - flyDelayTime) * 2.5f * flySpeed, 1.0f);
    if ((targetPos - position).Length() <= arrives) position = targetPos;
  }
}

void PlayFlyToWarehouse(Vector3 from, int item, int pieces) {
  constexpr int most = 30;
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item);
  if (!row) return Diagnostic::Error("CGameObjFoodView4001 Data == null");
  const Node* const warehouse = Node::Find("Entrance/" + std::to_string(CangKu));
  Node& root = *MarlGameViewMgr::Get().UIRoot_Common();
  const int flying = int(root.GetAllBelow<CGameObjFoodFarmItem>().size());
  for (int i = 0; warehouse && i < std::min(pieces, most - flying); ++i) {
    Node& piece = ResourceMgr::LoadGameObj("Prefab/Food/farmPlant")->Clone(&root);
    piece.Require<CGameObjFoodFarmItem>().Init(*row, from, warehouse->WorldTransform().position);
  }
}
