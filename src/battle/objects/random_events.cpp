#include "battle/objects/random_events.h"

#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/objects/pickups.h"
#include "battle/objects/weighted_choice.h"
#include "battle/world/battle_data.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/events.h"
#include "config/tables/goods.h"
#include "core/log/diagnostic.h"
#include "proto/enums.h"
#include "shell/post.h"

static bool ChangesAttribute(int event) { return event == RandomEvent::Well || event == RandomEvent::Shrine; }

// --- which event it becomes

Row<TEvent_Custom_Turn> RandomEvent::DrawEvent() const {
  return CDTMgr::Instance().DT_Event_Custom_Turn.FindItemByMapEntityID(RandomMgr::Get().Range(Booths, Weapons + 1));
}

Row<TEvent_Custom_Turn> WellShrineOrParcel::DrawEvent() const {
  const int roll = RandomMgr::Get().Range(0, 100);
  const Kind kind = roll <= 32 ? Well : roll <= 66 ? Shrine : Parcel;  // about a third for each
  return CDTMgr::Instance().DT_Event_Custom_Turn.FindItemByMapEntityID(kind);
}

void RandomEvent::CallAwake() {
  OfferingObject::CallAwake();
  event_Custom_Turn = DrawEvent();
  if (!event_Custom_Turn) {
    bEnableOprate = false;
  } else if (ChangesAttribute(event_Custom_Turn->iMapEntityID)) {
    const auto change = CDT_Goods_Goods::GetGoodData(event_Custom_Turn->sValues);  // such as "HPMax + 20"
    const bool isReadable = !change.goodType.empty();
    bEnableOprate = isReadable;
  } else {
    awards = ReadAwards();
    bEnableOprate = !awards.empty();
    if (event_Custom_Turn->iMapEntityID == Booths && !awards.empty()) LayAwardsOnBooths();
  }
}

void RandomEvent::OnDispose() {
  OfferingObject::OnDispose();
  boothRow.Remove();
}

// Reads entries such as "2;30101;1;5000": type, id, count, weight out of 10,000. Only entries for booths may have more
// fields, which don't count.
std::vector<RandomEvent::Award> RandomEvent::ReadAwards() const {
  const TEvent_Custom_Turn& row = *event_Custom_Turn;
  const auto entries = ReadGoods(*this, row.sAwards);
  std::vector<Award> readable;
  for (const auto& entry : entries) {
    const auto fields = CellNumbers(entry, ';');
    const bool isTooLong = fields.size() > 4 && row.iMapEntityID != Booths;
    if (fields.size() < 4 || isTooLong) continue;
    const int weight = fields[3];
    if (weight > 0) readable.push_back({Format("{0};{1};{2}", fields[0], fields[1], fields[2]), weight});
  }
  if (readable.empty() && !entries.empty()) Diagnostic::Error("the event {0} has no award with a weight", IDType);
  return readable;
}

// Lays a different award on each booth. If there are fewer awards than booths, the last booths stay empty.
void RandomEvent::LayAwardsOnBooths() {
  boothRow.Build(*this, {0, -1, 1});  // three booths: in the middle, left and right
  auto remaining = awards;
  for (std::size_t booth = 0; booth < boothRow.Count() && !remaining.empty(); ++booth) {
    const int roll = RandomMgr::Get().Range(0, SumOfWeights(remaining, &Award::weight));
    const Award* const award = ChooseByWeight(remaining, &Award::weight, roll);
    constexpr int certain = 10000;  // the weight with which it drops in any case
    const std::string entry = Format("{0};{1};{2}", award->goods, certain, event_Custom_Turn->iPrices);
    remaining.erase(remaining.begin() + (award - remaining.data()));

    const auto pickup = boothRow.LayGoods(booth, BattleDropObject::CreateDropObjs({entry}, DropRule::AtMostOne));
    auto* const skill = dynamic_cast<SkillPickup*>(pickup.Get());
    if (skill && boothRow.IsForAd(booth)) skill->CanLookAd = true;
  }
}

// --- what it gives

RandomEvent::Outcome RandomEvent::Accept(Player& hero) {
  const TEvent_Custom_Turn& row = *event_Custom_Turn;
  if (row.iMapEntityID == Booths) return Outcome::LosesButton;  // each thing on them is sold on its own
  CBattleData& run = hero.BattleData();
  if (run.GetGold() < row.iPrices) {
    SendPressReply(hero, NotEnoughGold);
    return Outcome::LosesButton;
  }

  // The hero only pays if he gets something.
  const auto pay = [&] {
    if (row.iPrices > 0) run.AddGold(-row.iPrices);
  };
  if (ChangesAttribute(row.iMapEntityID)) {
    if (!hero.DataEntity->ExcuteAttributes(row.sValues)) return Outcome::LosesButton;
    pay();
  } else {
    const DropList award = DrawAward(hero);
    if (award.empty()) return Outcome::LosesButton;
    pay();
    constexpr int radius = 1;  // cells
    const TSVector inFront = Position() - transform->Forward() * 1.5_fp;
    WorldMgr::Get()->BattleDrop(NearestFreeInRoom(*this, inFront), award, radius);
  }
  ReportAchievement(hero);
  return Outcome::UsedUp;
}

DropList RandomEvent::DrawAward(const Player& hero) const {
  const Award* const award = ChooseByWeight(awards, &Award::weight, RandomMgr::Get().Range(0, 10000));
  if (!award) return {};
  const std::string certain = award->goods + ";10000";  // with this weight, the award drops in any case
  return BattleDropObject::CreateDropObjs({certain}, DropRule::EachByItsChance, EDropItemFrom::eDefault,
                                          hero.PlayerUinID);
}

void RandomEvent::ReportAchievement(const Player& hero) const {
  if (!hero.IsSelf) return;
  const auto report = [](EN_ACHI_TYPE achievement) { X2MBridge::SendL2MAppearAchievement(achievement, 1); };
  // Two names tell little: SAY_LOVE counts visits to a shrine, and BUY_ALL_WEAPON3000 weapons from an event.
  switch (event_Custom_Turn->iMapEntityID) {
    case Well: return report(EN_ACHI_TYPE::EN_ACHI_TYPE_DRINK_WELL_WATER);
    case Shrine: return report(EN_ACHI_TYPE::EN_ACHI_TYPE_SAY_LOVE_COUNT);
    case Weapons: return report(EN_ACHI_TYPE::EN_ACHI_TYPE_BUY_ALL_WEAPON3000);
    case Parcel: return report(EN_ACHI_TYPE::EN_ACHI_TYPE_EXPRESS_COUNT);
  }
}
