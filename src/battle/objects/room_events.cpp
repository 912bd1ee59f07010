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
  const AfterPress then = OprateTimes == 1 ? OnFirstPress(hero) : OnSecondPress(hero);
  if (then == AfterPress::UsedUp) {  // OprateTimes stays: its 2 tells the view to play the gift
    bEnableOprate = false;
  } else if (then != AfterPress::OfferShown) {
    OprateTimes = 0;
  }
  SetNullOnOprate = then == AfterPress::LosesButton;
  ShowTips(hero, then == AfterPress::OfferShown);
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
  if (!BattleContext::Get().isTeamBattle)
    bEnableOprate = false;  // in a team, the other devices don't know of this window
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
  GoLogic->SetLayer(CLayerMgr::Stone);
}

void RoomEventObject::OnDispose() {
  CPlayerOprateEntityBase::OnDispose();
  for (const auto& booth : std::exchange(boothList, {})) booth->DisposeAll();
}

void RoomEventObject::ReleaseRefs() {
  boothList.clear();
  CPlayerOprateEntityBase::ReleaseRefs();
}

TSVector RoomEventObject::NearestFreeInRoom(TSVector place) const {
  const CRoomInstance* const room = CMapMgr::Get()->GetEntityRoomInstance(this);
  return room ? room->NearestFree(place) : place;
}

void RoomEventObject::CreateBooths(const std::vector<FP>& places) {
  constexpr int boothID = 10702;
  for (const FP place : places) {
    boothList.push_back(WorldMgr::Get()->CreateEntityByTypeID(
        boothID, ETypeEntity::Goods, Position() + TSVector{place * 2.5_fp, 0, -2}, Rotation::identity));
  }
}

Ref<BaseEntity> RoomEventObject::PutOnBooth(std::size_t booth, const DropList& goods) const {
  if (goods.empty()) return nullptr;
  const TSVector place = boothList[booth]->Position();
  const auto made = WorldMgr::Get()->PlaceGoods(place + TSVector{0, 0.4_fp, 0}, goods);
  const bool leftmost = std::ranges::all_of(boothList, [&](const auto& each) { return place.x <= each->Position().x; });
  return BattleContext::Get().isTeamBattle || !leftmost || made.empty() ? nullptr : made[0];
}

// --- turn events

namespace {

enum TurnEvent {
  Booths = 10703,
  Wheel,
  Weapons,
  Well,
  Shrine,  // a shrine
  Parcel   // a parcel
};

bool GivesAttributes(int event) { return event == Well || event == Shrine; }  // the others give goods

}  // namespace

int CRoomObjGoodEntity10703::DrawEvent() const { return RandomMgr::Get().Range(Booths, Weapons + 1); }

int CRoomObjGoodEntity10704::DrawEvent() const {
  const int roll = RandomMgr::Get().Range(0, 100);  // a third for each
  return roll <= 32 ? Well : roll <= 66 ? Shrine : Parcel;
}

void CRoomObjGoodEntity10703::OnBindPhysics(int id) {
  RoomEventObject::OnBindPhysics(id);
  event_Custom_Turn = CDTMgr::Instance().DT_Event_Custom_Turn.FindItemByMapEntityID(DrawEvent());
}

void CRoomObjGoodEntity10703::CallAwake() {
  RoomEventObject::CallAwake();
  if (!event_Custom_Turn) {
    bEnableOprate = false;
    return;
  }
  const int event = event_Custom_Turn->iMapEntityID;
  if (GivesAttributes(event)) {  // sValues: such as "HPMax + 20"
    bEnableOprate = !CDT_Goods_Goods::GetGoodData(event_Custom_Turn->sValues).goodType.empty();
    return;
  }
  ReadAwards();
  if (event != Booths || awards.empty()) return;
  CreateBooths({0, -1, 1});
  CreateRewardItem();
}

// Reads entries such as "2;30101;1;5000": type, id, count, weight out of 10,000. Only booths may have longer ones.
void CRoomObjGoodEntity10703::ReadAwards() {
  const TEvent_Custom_Turn& row = *event_Custom_Turn;
  const auto entries = ReadGoods(row.sAwards);
  for (const auto& entry : entries) {
    const auto fields = CellNumbers(entry, ';');
    if (fields.size() < 4 || fields[3] <= 0 || (fields.size() > 4 && row.iMapEntityID != Booths)) continue;
    awards.push_back({Format("{0};{1};{2}", fields[0], fields[1], fields[2]), fields[3]});
  }
  if (awards.empty() && !entries.empty()) return DisableWithError("award with a weight");
  bEnableOprate = !awards.empty();
}

// Lays a different award on each booth. If there are fewer awards than booths, the last booths stay empty.
void CRoomObjGoodEntity10703::CreateRewardItem() {
  auto left = awards;
  for (std::size_t booth = 0; booth < boothList.size() && !left.empty();) {
    const auto drawn =
        std::ranges::find_if(left, [](const Award& each) { return RandomMgr::Get().Range(0, 10000) < each.weight; });
    if (drawn == left.end()) continue;  // none was lucky: all of them draw again
    // With a weight of 10,000, it drops for certain. The last number is its price.
    const std::string goods = Format("{0};10000;{1}", drawn->goods, event_Custom_Turn->iPrices);
    left.erase(drawn);
    const auto advertised = PutOnBooth(booth++, BattleDropObject::CreateDropObjs({goods}, Rolls::Once));
    if (auto* const pickup = dynamic_cast<CGameObjFoodEntity6001*>(advertised.Get())) pickup->CanLookAd = true;
  }
}

RoomEventObject::AfterPress CRoomObjGoodEntity10703::OnSecondPress(Player& hero) {
  const TEvent_Custom_Turn& row = *event_Custom_Turn;
  const int event = row.iMapEntityID;
  if (event == Booths) return AfterPress::LosesButton;  // each thing on them is sold on its own
  CBattleData& run = hero.BattleData();
  if (run.GetGold() < row.iPrices) {
    SendPressReply(hero, NotEnoughGold);
    return AfterPress::LosesButton;
  }
  const auto achieve = [&](EN_ACHI_TYPE what) {
    if (hero.IsSelf) X2MBridge::SendL2MAppearAchievement(what, 1);
  };
  const auto pay = [&] {
    if (row.iPrices > 0) run.AddGold(-row.iPrices);
  };
  if (GivesAttributes(event)) {
    if (!hero.DataEntity->ExcuteAttributes(row.sValues)) return AfterPress::LosesButton;
    pay();
    achieve(event == Well ? EN_ACHI_TYPE::EN_ACHI_TYPE_DRINK_WELL_WATER : EN_ACHI_TYPE::EN_ACHI_TYPE_SAY_LOVE_COUNT);
    return AfterPress::UsedUp;
  }
  const DropList goods = DrawAward(hero);
  if (goods.empty()) return AfterPress::LosesButton;  // he has won nothing, and pays nothing
  pay();
  WorldMgr::Get()->BattleDrop(NearestFreeInRoom(Position() - transform->Forward() * 1.5_fp), goods, 1);
  if (event == Weapons) achieve(EN_ACHI_TYPE::EN_ACHI_TYPE_BUY_ALL_WEAPON3000);
  if (event == Parcel) achieve(EN_ACHI_TYPE::EN_ACHI_TYPE_EXPRESS_COUNT);
  return AfterPress::UsedUp;
}

// At most one award. Each one draws a new number against the sum of the weights so far.
DropList CRoomObjGoodEntity10703::DrawAward(const Player& hero) const {
  int sum = 0;
  for (const Award& award : awards) {
    sum += award.weight;
    if (RandomMgr::Get().Range(0, 10000) >= sum) continue;
    return BattleDropObject::CreateDropObjs({award.goods + ";10000"}, Rolls::ForEach, EDropItemFrom::eDefault,
                                            hero.PlayerUinID);
  }
  return {};
}

// --- the challenge

void CRoomObjGoodEntity10705::OnBindPhysics(int id) {
  RoomEventObject::OnBindPhysics(id);
  event_Custom_Task = CDTMgr::Instance().DT_Event_Custom_Task.RandomItem();
  bEnableOprate = event_Custom_Task && !ReadGoods(event_Custom_Task->sVictoryRewards).empty();
}

void CRoomObjGoodEntity10705::CallStart() {
  RoomEventObject::CallStart();
  CMapMgr::Get()->AddEvent(QVMapEvent::PassRoom, {this, &CRoomObjGoodEntity10705::OnPassRoom});
}

void CRoomObjGoodEntity10705::OnDispose() {
  RoomEventObject::OnDispose();
  if (CMapMgr* const map = CMapMgr::Get()) {
    map->RemoveEvent(QVMapEvent::PassRoom, {this, &CRoomObjGoodEntity10705::OnPassRoom});
  }
}

RoomEventObject::AfterPress CRoomObjGoodEntity10705::OnSecondPress(Player& hero) {
  CMapMgr& map = *CMapMgr::Get();
  CRoomInstance* const room = map.GetEntityRoomInstance(this);
  if (!room) return AfterPress::LosesButton;
  if (!map.GetRoomFight().CanBegin(*room))
    return AfterPress::OfferShown;  // his team fights elsewhere, and he was fetched there
  if (hero.IsSelf) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE::EN_ACHI_TYPE_CHALLENGE_KING, 1);
  bUsed = true;
  challenger = hero.PlayerUinID;
  SetHide(true);  // with its body, since the first monster appears on the same cell
  Vector2Int cell = map.GetMapCoordinate(Position());
  room->AddMonsterToRoom(event_Custom_Task->iMonsterID, cell);
  const auto free = room->GetNearEmptyList(Position(), cell, 5);
  for (const int soldier : CellNumbers(event_Custom_Task->SSoldoerID, '|')) {
    if (free.empty()) break;
    room->AddMonsterToRoom(soldier, free[std::size_t(RandomMgr::Get().Range(0, int(free.size())))]);
  }
  const TSVector place = room->NearestFree(hero.Position());  // he may have pressed from a doorway
  map.GetRoomFight().Begin(*room, place);
  if (room->RoomState() == ERoomState::eFight) map.ResetPlayerPos(place);
  return AfterPress::UsedUp;
}

// A room was won. Since only one room fights at a time, it is that of the challenge.
void CRoomObjGoodEntity10705::OnPassRoom(const std::string&, int, const EventArgs&) {
  if (!bUsed || IsDeleate()) return;
  const auto entries = ReadGoods(event_Custom_Task->sVictoryRewards);
  const auto goods = BattleDropObject::CreateDropObjs(entries, Rolls::ForEach, EDropItemFrom::eDefault, challenger);
  if (!goods.empty()) WorldMgr::Get()->BattleDrop(Position(), goods, 1);
  SetIsDeleate(true);
}
