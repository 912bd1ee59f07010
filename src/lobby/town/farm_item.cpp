/*
 * Animates the pieces of an item on their way to the warehouse. PlayFlyToWarehouse() clones a
 * template below the common UI root for each piece, and Init() gives it its picture, start and
 * target. From then on the piece drives itself: Update() bounces it until bounceTimeLeft runs out,
 * then lets it fly, and destroys its node on arrival.
 */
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

void HarvestFlight::Init(const TItem& item, Vector3 from, Vector3 to) {
  // Quality 1 lights Effects[0]. A quality outside 1 to 5 shows no glow.
  for (std::size_t i = 0; i < Effects.size(); ++i) Effects[i].SetActive(item.iQuality == int(i) + 1);
  sprite->sprite = MarlGameViewMgr::GetItemIcon(item.sIcon);
  targetPos = to;
  GetNode().SetWorldTransform({{from.x, 0, from.z}});
  const float x = LocalRandom::NextFloat(-1.0f, 1.0f);
  dir = Vector3{x, 0, LocalRandom::NextFloat(-1.0f, 1.0f)}.Normalized();
}

void HarvestFlight::Update() {
  Transform transform = GetNode().WorldTransform();
  bounceTimeLeft -= Time::Delta();
  if (bounceTimeLeft >= 0) {
    Bounce(transform.position);
  } else {
    Fly(transform.position);
  }
  GetNode().SetWorldTransform(transform);
  // The exact comparison works because Fly() copies targetPos into the position on arrival.
  if (transform.position == targetPos) GetNode().Destroy();
}

// Two hops, the second one lower: up for 0.2 s, down for 0.2 s, and again. The steps are per rendered frame.
void HarvestFlight::Bounce(Vector3& position) const {
  const bool isFirstHop = bounceTimeLeft >= 0.4;
  // With 0.5 s left, for example, it is still the first hop, but less than 0.6 s remain, so the
  // piece falls by 0.15.
  const bool isRising = bounceTimeLeft >= (isFirstHop ? 0.6 : 0.2);
  const float step = isFirstHop ? 0.15f : 0.05f;
  position = position + Vector3{0, isRising ? step : -step, 0} + dir * 0.05f;
}

// The piece hops, hangs in the air, and then flies to the warehouse, faster and faster.
void HarvestFlight::Fly(Vector3& position) {
  constexpr float hopTime = 0.12f, flightDelay = 0.4f;  // s, by flightTime
  constexpr float hopHeight = 1.7f, flightSpeed = 0.3f, arrivalDistance = 0.5f;
  constexpr int hopCurve = 100021;
  // Each rendered frame counts as a logic frame of 66 ms here.
  flightTime += LogicFrameDeltaFP.ToFloat();
  // The first frame samples the curve at 0.066 / 0.12 = 0.55. From the second one, at 0.132,
  // neither branch applies, and the piece hangs until flightTime exceeds 0.4.
  if (flightTime < hopTime) {
    const CurveGroup& curve = CDTMgr::Instance().DT_Curve_Curve.GetCurve(hopCurve);
    position.y = curve.SampleFP(FP::FromFloat(flightTime / hopTime)).ToFloat() * hopHeight;
  } else if (flightTime > flightDelay) {
    const Vector3 toTarget = targetPos - position;
    // The seventh frame, at 0.462, gives a step of 0.062 * 2.5 * 0.3, about 0.047. Each further
    // frame adds about 0.05, up to 1.
    const float step = std::min((flightTime - flightDelay) * 2.5f * flightSpeed, 1.0f);
    position = position + toTarget.Normalized() * step;
    // The largest step, 1, can't jump across this radius: from a distance of 1.3, the piece lands
    // 0.3 away and snaps to the target.
    if ((targetPos - position).Length() <= arrivalDistance) position = targetPos;
  }
}

void PlayFlyToWarehouse(Vector3 from, int item, int pieces) {
  constexpr int maxPieces = 30;
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item);
  if (!row) return Diagnostic::Error("CGameObjFoodView4001 Data == null");
  const Node* const warehouse = Node::Find("Entrance/" + std::to_string(CangKu));
  Node& root = *MarlGameViewMgr::Get().UIRoot_Common();
  const int flying = int(root.GetAllBelow<HarvestFlight>().size());
  if (!warehouse) return;
  // With 25 pieces in the air, a request for 10 creates 5. At 30, the loop doesn't run.
  for (int i = 0; i < std::min(pieces, maxPieces - flying); ++i) {
    Node& piece = ResourceMgr::LoadGameObj("Prefab/Food/farmPlant")->Clone(&root);
    piece.Require<HarvestFlight>().Init(*row, from, warehouse->WorldTransform().position);
  }
}
