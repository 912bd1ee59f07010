#include "battle/objects/room_events.h"

#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/level/room_fight.h"
#include "battle/level/room_instance.h"
#include "battle/objects/pickups.h"
#include "battle/world/battle_context.h"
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
#include "shell/app/layers.h"
#include "shell/events/rooms.h"
#include "shell/post.h"

// --- presses

void RoomEventObject::TriggerOprate(Player& hero) {
  if (!bEnableOprate) return;  // used up. The hero still has the button, since he hasn't moved
  const Ref<RoomEventObject> keep(this);
  ++OprateTimes;
  SetHideName();
  const AfterPress result = OprateTimes == 1 ? OnFirstPress(hero) : OnSecondPress(hero);
  if (result == AfterPress::UsedUp) {  // OprateTimes stays 2, which lets the view play the gift
    bEnableOprate = false;
  } else if (result != AfterPress::OfferShown) {
    OprateTimes = 0;
  }
  SetNullOnOprate = result == AfterPress::LosesButton;
  ShowTips(hero, result == AfterPress::OfferShown);
}

void RoomEventObject::SendShowTips(int64_t uin, bool show) {
  X2MBridge::Post(
      LMEvent_OnPlalyerOprate{.nEntityID = ID, .bShow = show, .IndexOprate = OprateTimes, .PlayerUin = uin});
}

void RoomEventObject::SendPressReply(const Player& hero, PressReply reply) const {
  X2MBridge::Send_LMEvent_SkillBtnPressTick(reply, ID, hero.IsSelf);
}

bool RoomEventObject::OnDisableOprate(const MLEvent_DisableOprate& event) {
  if (event.nEntityID != ID) return false;
  // In a team, the other devices don't know of this player's window.
  if (!BattleContext::Get().isTeamBattle) bEnableOprate = false;
  return true;
}

void RoomEventObject::DisableWithError(std::string_view missing) {
  Diagnostic::Error("the event {0} has no {1}", IDType, missing);
  bEnableOprate = false;
}

std::vector<std::string> RoomEventObject::ReadGoods(std::string_view cell) const {
  auto entries = BattleDropObject::UsableEntries(cell);
  if (entries.empty() || entries.size() < CDTMgr::SpliteStrToString(cell, '|').size())
    LogErrorOnce(cell, Format("the event {0} cannot give all of this: {1}", IDType, cell).c_str());
  return entries;
}

// --- body and booths

void RoomEventObject::OnBindPhysics(int id) { CreateBody(id, {1.2_fp, 5, 1.2_fp}, {0, 0, 0.5_fp}); }

void RoomEventObject::CreateBody(int id, TSVector size, TSVector center) {
  OnCreatePhxBox(id, size, center);
  Body()->SetLayer(CLayerMgr::Stone);
}

void RoomEventObject::OnDispose() {
  UsableObject::OnDispose();
  for (const auto& booth : std::exchange(boothList, {})) booth->DisposeAll();
}

void RoomEventObject::ReleaseRefs() {
  boothList.clear();
  UsableObject::ReleaseRefs();
}

TSVector RoomEventObject::NearestFreeInRoom(TSVector place) const {
  const CRoomInstance* const room = CMapMgr::Get()->GetEntityRoomInstance(this);
  return room ? room->NearestFree(place) : place;
}

void RoomEventObject::CreateBooths(const std::vector<FP>& places) {
  constexpr FP distance = 2.5_fp;
  for (const FP place : places) {
    boothList.push_back(WorldMgr::Get()->CreateEntityByTypeID(
        ObjectIds::booth, ETypeEntity::Goods, Position() + TSVector{place * distance, 0, -2}, Rotation::identity));
  }
}

Ref<BaseEntity> RoomEventObject::PutOnBooth(std::size_t booth, const DropList& goods) const {
  if (goods.empty()) return nullptr;
  constexpr FP height = 0.4_fp;
  const TSVector place = boothList[booth]->Position();
  const auto pickups = WorldMgr::Get()->PlaceGoods(place + TSVector{0, height, 0}, goods);
  const bool isLeftmost =
      std::ranges::all_of(boothList, [&](const auto& other) { return place.x <= other->Position().x; });
  const bool hasAd = isLeftmost && !BattleContext::Get().isTeamBattle;
  return hasAd && !pickups.empty() ? pickups[0] : nullptr;
}

// --- turn events

namespace {

// What a turn event has become: values of iMapEntityID. These aren't the ids of the objects on a map.
enum TurnEvent { Booths = 10703, Wheel, Weapons, Well, Shrine, Parcel };

bool GivesAttributes(int event) { return event == Well || event == Shrine; }  // the others give goods

}  // namespace

int RandomEvent::DrawEvent() const { return RandomMgr::Get().Range(Booths, Weapons + 1); }

int WellShrineOrParcel::DrawEvent() const {
  const int roll = RandomMgr::Get().Range(0, 100);  // about a third for each
  return roll <= 32 ? Well : roll <= 66 ? Shrine : Parcel;
}

void RandomEvent::OnBindPhysics(int id) {
  RoomEventObject::OnBindPhysics(id);
  event_Custom_Turn = CDTMgr::Instance().DT_Event_Custom_Turn.FindItemByMapEntityID(DrawEvent());
}

void RandomEvent::CallAwake() {
  RoomEventObject::CallAwake();
  if (!event_Custom_Turn) {
    bEnableOprate = false;
    return;
  }
  const int event = event_Custom_Turn->iMapEntityID;
  if (GivesAttributes(event)) {
    const auto change = CDT_Goods_Goods::GetGoodData(event_Custom_Turn->sValues);  // such as "HPMax + 20"
    const bool isReadable = !change.goodType.empty();
    bEnableOprate = isReadable;
    return;
  }
  ReadAwards();
  if (event != Booths || awards.empty()) return;
  CreateBooths({0, -1, 1});
  CreateRewardItem();
}

// Reads entries such as "2;30101;1;5000": type, id, count, weight out of 10,000. Only entries for booths may have more
// fields, which don't count.
void RandomEvent::ReadAwards() {
  const TEvent_Custom_Turn& row = *event_Custom_Turn;
  const auto entries = ReadGoods(row.sAwards);
  for (const auto& entry : entries) {
    const auto fields = CellNumbers(entry, ';');
    const bool isTooLong = fields.size() > 4 && row.iMapEntityID != Booths;
    if (fields.size() < 4 || isTooLong) continue;
    const int weight = fields[3];
    if (weight > 0) awards.push_back({Format("{0};{1};{2}", fields[0], fields[1], fields[2]), weight});
  }
  if (awards.empty() && !entries.empty()) return DisableWithError("award with a weight");
  bEnableOprate = !awards.empty();
}

// Lays a different award on each booth. If there are fewer awards than booths, the last booths stay empty.
void RandomEvent::CreateRewardItem() {
  auto remaining = awards;
  for (std::size_t booth = 0; booth < boothList.size() && !remaining.empty();) {
    const auto drawn = std::ranges::find_if(
        remaining, [](const Award& award) { return RandomMgr::Get().Range(0, 10000) < award.weight; });
    if (drawn == remaining.end()) continue;  // no award was lucky: all of them draw again
    // An entry with its weight and its price. With a weight of 10,000, it drops for certain.
    const std::string goods = Format("{0};10000;{1}", drawn->goods, event_Custom_Turn->iPrices);
    remaining.erase(drawn);
    const auto advertised = PutOnBooth(booth++, BattleDropObject::CreateDropObjs({goods}, DropRule::AtMostOne));
    if (auto* const pickup = dynamic_cast<SkillPickup*>(advertised.Get())) pickup->CanLookAd = true;
  }
}

RoomEventObject::AfterPress RandomEvent::OnSecondPress(Player& hero) {
  const TEvent_Custom_Turn& row = *event_Custom_Turn;
  const int event = row.iMapEntityID;
  if (event == Booths) return AfterPress::LosesButton;  // each thing on them is sold on its own
  CBattleData& run = hero.BattleData();
  if (run.GetGold() < row.iPrices) {
    SendPressReply(hero, NotEnoughGold);
    return AfterPress::LosesButton;
  }
  const auto reportAchievement = [&](EN_ACHI_TYPE what) {
    if (hero.IsSelf) X2MBridge::SendL2MAppearAchievement(what, 1);
  };
  const auto pay = [&] {
    if (row.iPrices > 0) run.AddGold(-row.iPrices);
  };
  if (GivesAttributes(event)) {
    if (!hero.DataEntity->ExcuteAttributes(row.sValues)) return AfterPress::LosesButton;
    pay();
    reportAchievement(event == Well ? EN_ACHI_TYPE::EN_ACHI_TYPE_DRINK_WELL_WATER
                                    : EN_ACHI_TYPE::EN_ACHI_TYPE_SAY_LOVE_COUNT);
    return AfterPress::UsedUp;
  }
  const DropList goods = DrawAward(hero);
  if (goods.empty()) return AfterPress::LosesButton;  // the hero wins nothing, and pays nothing
  pay();
  constexpr int radius = 1;
  WorldMgr::Get()->BattleDrop(NearestFreeInRoom(Position() - transform->Forward() * 1.5_fp), goods, radius);
  if (event == Weapons) reportAchievement(EN_ACHI_TYPE::EN_ACHI_TYPE_BUY_ALL_WEAPON3000);
  if (event == Parcel) reportAchievement(EN_ACHI_TYPE::EN_ACHI_TYPE_EXPRESS_COUNT);
  return AfterPress::UsedUp;
}

// At most one award. Each one draws a new number against the sum of the weights so far.
DropList RandomEvent::DrawAward(const Player& hero) const {
  int sum = 0;
  for (const Award& award : awards) {
    sum += award.weight;
    if (RandomMgr::Get().Range(0, 10000) >= sum) continue;
    const std::string certain = award.goods + ";10000";  // with this weight, it drops in any case
    return BattleDropObject::CreateDropObjs({certain}, DropRule::EachByItsChance, EDropItemFrom::eDefault,
                                            hero.PlayerUinID);
  }
  return {};
}

// --- the challenge

void MonsterChallenge::OnBindPhysics(int id) {
  RoomEventObject::OnBindPhysics(id);
  event_Custom_Task = CDTMgr::Instance().DT_Event_Custom_Task.RandomItem();
  bEnableOprate = event_Custom_Task && !ReadGoods(event_Custom_Task->sVictoryRewards).empty();
}

void MonsterChallenge::CallStart() {
  RoomEventObject::CallStart();
  CMapMgr::Get()->AddEvent(QVMapEvent::PassRoom, {this, &MonsterChallenge::OnPassRoom});
}

void MonsterChallenge::OnDispose() {
  RoomEventObject::OnDispose();
  if (CMapMgr* const map = CMapMgr::Get()) {
    map->RemoveEvent(QVMapEvent::PassRoom, {this, &MonsterChallenge::OnPassRoom});
  }
}

RoomEventObject::AfterPress MonsterChallenge::OnSecondPress(Player& hero) {
  CMapMgr& map = *CMapMgr::Get();
  CRoomInstance* const room = map.GetEntityRoomInstance(this);
  if (!room) return AfterPress::LosesButton;
  // False: the team fights in another room, and this hero was fetched there.
  if (!map.GetRoomFight().CanBegin(*room)) return AfterPress::OfferShown;
  if (hero.IsSelf) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE::EN_ACHI_TYPE_CHALLENGE_KING, 1);
  bUsed = true;
  challenger = hero.PlayerUinID;

  // The first monster appears in place of this object, and the others nearby.
  SetHide(true);
  constexpr int radius = 5;  // cells
  Vector2Int cell = map.GetMapCoordinate(Position());
  room->AddMonsterToRoom(event_Custom_Task->iMonsterID, cell);
  const auto freeCells = room->GetNearEmptyList(Position(), cell, radius);
  for (const int soldier : CellNumbers(event_Custom_Task->SSoldoerID, '|')) {
    if (freeCells.empty()) break;
    room->AddMonsterToRoom(soldier, freeCells[std::size_t(RandomMgr::Get().Range(0, int(freeCells.size())))]);
  }

  const TSVector place = room->NearestFree(hero.Position());  // the hero may stand in a doorway
  map.GetRoomFight().Begin(*room, place);
  if (room->RoomState() == ERoomState::eFight) map.ResetPlayerPos(place);
  return AfterPress::UsedUp;
}

// A room was won. Heroes fight in one room at a time, so it is the room of the challenge.
void MonsterChallenge::OnPassRoom(const std::string&, int, const EventArgs&) {
  if (!bUsed || IsRemoved()) return;
  const auto entries = ReadGoods(event_Custom_Task->sVictoryRewards);
  const auto goods =
      BattleDropObject::CreateDropObjs(entries, DropRule::EachByItsChance, EDropItemFrom::eDefault, challenger);
  constexpr int radius = 1;
  if (!goods.empty()) WorldMgr::Get()->BattleDrop(Position(), goods, radius);
  RemoveFromWorld();
}
