#include "battle/objects/challenge.h"

#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/level/room_fight.h"
#include "battle/level/room_instance.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/events.h"
#include "proto/enums.h"
#include "shell/post.h"

// The object is a gong. A hero who accepts its challenge is shut in with monsters.

void MonsterChallenge::OnBindPhysics(int id) {
  OfferingObject::OnBindPhysics(id);
  event_Custom_Task = CDTMgr::Instance().DT_Event_Custom_Task.RandomItem();
  // A challenge may have no reward. But if its row promises one that can't be read, the hero would fight for it in
  // vain. So he can't use this gong.
  const bool hasDamagedReward = HasReward() && ReadGoods(*this, event_Custom_Task->sVictoryRewards).empty();
  bEnableOprate = event_Custom_Task && !hasDamagedReward;
}

bool MonsterChallenge::HasReward() const { return event_Custom_Task && !event_Custom_Task->sVictoryRewards.empty(); }

void MonsterChallenge::CallStart() {
  OfferingObject::CallStart();
  CMapMgr::Get()->AddEvent(QVMapEvent::PassRoom, {this, &MonsterChallenge::OnPassRoom});
}

void MonsterChallenge::OnDispose() {
  OfferingObject::OnDispose();
  if (CMapMgr* const map = CMapMgr::Get()) {
    map->RemoveEvent(QVMapEvent::PassRoom, {this, &MonsterChallenge::OnPassRoom});
  }
}

OfferingObject::Outcome MonsterChallenge::Accept(Player& hero) {
  CMapMgr& map = *CMapMgr::Get();
  CRoomInstance* const room = map.GetEntityRoomInstance(this);
  const bool canBegin = room && map.GetRoomFight().CanBegin(*room);  // false: the team fights in another room
  if (!canBegin) return Outcome::KeepsButton;
  if (hero.IsSelf) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE::EN_ACHI_TYPE_CHALLENGE_KING, 1);
  challenger = hero.PlayerUinID;
  SetHide(true);  // the first monster appears in the place of the gong
  AddMonsters(*room);

  const TSVector place = room->NearestFree(hero.Position());  // the hero may stand in a doorway
  map.GetRoomFight().Begin(*room, place);
  const bool isFightOn = room->RoomState() == ERoomState::eFight;  // not if no monster could be created
  if (isFightOn) map.ResetPlayerPos(place);
  return Outcome::UsedUp;
}

void MonsterChallenge::AddMonsters(CRoomInstance& room) {
  constexpr int radius = 5;  // cells
  Vector2Int cell = CMapMgr::Get()->GetMapCoordinate(Position());
  room.AddMonsterToRoom(event_Custom_Task->iMonsterID, cell);
  const auto freeCells = room.GetNearEmptyList(Position(), cell, radius);
  for (const int soldier : CellNumbers(event_Custom_Task->SSoldoerID, '|')) {
    if (freeCells.empty()) break;
    room.AddMonsterToRoom(soldier, freeCells[std::size_t(RandomMgr::Get().Range(0, int(freeCells.size())))]);
  }
}

// A room was won. Heroes fight in one room at a time, so after the challenge has begun, this is its room.
void MonsterChallenge::OnPassRoom(const std::string&, int, const EventArgs&) {
  if (!challenger || IsRemoved()) return;
  if (HasReward()) {
    const auto entries = ReadGoods(*this, event_Custom_Task->sVictoryRewards);
    const auto goods =
        BattleDropObject::CreateDropObjs(entries, DropRule::EachByItsChance, EDropItemFrom::eDefault, *challenger);
    constexpr int radius = 1;  // cells
    if (!goods.empty()) WorldMgr::Get()->BattleDrop(Position(), goods, radius);
  }
  RemoveFromWorld();
}
