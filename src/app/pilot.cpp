#include "app/pilot.h"

#include <algorithm>
#include <deque>
#include <map>

#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/level/drop_spread.h"
#include "battle/level/object_ids.h"
#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/objects/boxes.h"
#include "battle/objects/cage.h"
#include "battle/objects/fighting_trap.h"
#include "battle/objects/pickups.h"
#include "battle/objects/portal.h"
#include "battle/objects/room_events.h"
#include "battle/objects/trees_and_ores.h"
#include "battle/sync/state_hash.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/world_mgr.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "platform/text.h"
#include "view/controls/skill_btns.h"

namespace {

// Values of PlayerInput::skillId. The weapon button takes the other weapon in the hand.
constexpr int noButton = 0, contextButton = SkillBtns::Interaction, skillButton = SkillBtns::ActiveSkill,
              weaponButton = SkillBtns::Weapon;

void SetStick(PlayerInput& input, TSVector direction) {
  input.inputDir = TSVector2{direction.x, direction.z}.Normalized();
}

// Whether two ranges of cells overlap.
bool Overlap(int startA, int sizeA, int startB, int sizeB) {
  return startA < startB + sizeB && startB < startA + sizeA;
}

// Whether a corridor leads from one room straight to the other.
bool AreNeighbours(const CRoomInstance& a, const CRoomInstance& b) {
  const CRoomTmxInfo &from = *a.TmxInfo(), &to = *b.TmxInfo();
  const bool sameColumn = Overlap(from.RoomStartX, from.RoomWidth, to.RoomStartX, to.RoomWidth);
  const bool sameRow = Overlap(from.RoomStartY, from.RoomHeight, to.RoomStartY, to.RoomHeight);
  return (sameColumn && from.Corridor_S > 0 && to.RoomStartY == from.RoomStartY + from.RoomHeight + from.Corridor_S) ||
         (sameColumn && from.Corridor_N > 0 && from.RoomStartY == to.RoomStartY + to.RoomHeight + from.Corridor_N) ||
         (sameRow && from.Corridor_E > 0 && to.RoomStartX == from.RoomStartX + from.RoomWidth + from.Corridor_E) ||
         (sameRow && from.Corridor_W > 0 && from.RoomStartX == to.RoomStartX + to.RoomWidth + from.Corridor_W);
}

// The neighbour of `start` through which the shortest way leads to `goal`. If `goal` is null, the way leads to the
// nearest room that he hasn't visited, or hasn't cleared of its monsters, and to the boss only if no other is left.
// Null: no way.
CRoomInstance* NextRoom(const CMapMgr& map, CRoomInstance& start, const CRoomInstance* goal,
                        const std::set<int>& visitedRooms) {
  const auto isGoal = [&](const CRoomInstance& room) {
    if (goal) return &room == goal;
    return room.IsMonstRoom() ? room.RoomState() != ERoomState::ePassed : !visitedRooms.contains(room.index);
  };
  std::map<const CRoomInstance*, CRoomInstance*> firstStep{{&start, nullptr}};  // on the way to each room
  std::deque<CRoomInstance*> queue{&start};
  CRoomInstance* stepToBoss = nullptr;
  while (!queue.empty()) {
    CRoomInstance* const room = queue.front();
    queue.pop_front();
    if (room != &start && isGoal(*room)) {
      if (goal || !room->IsBossRoom()) return firstStep[room];
      stepToBoss = firstStep[room];
      continue;
    }
    for (const auto& next : map.GetRoomInsts()) {
      if (firstStep.contains(next.Get()) || !AreNeighbours(*room, *next)) continue;
      firstStep[next.Get()] = room == &start ? next.Get() : firstStep[room];
      queue.push_back(next.Get());
    }
  }
  return stepToBoss;
}

MonsterEntity* NearestMonster(const CRoomInstance& room, TSVector position) {
  MonsterEntity* nearest = nullptr;
  for (const auto& monster : room.GetCurRoomMonsters()) {
    if (monster->IsDead()) continue;
    if (!nearest || monster->Position().DistanceTo(position) < nearest->Position().DistanceTo(position))
      nearest = monster.Get();
  }
  return nearest;
}

NextMapPortal* FindPortal() {  // null: it has not opened yet
  for (NextMapPortal* const portal : WorldMgr::Get()->GetEntities<NextMapPortal>(ObjectIds::portal)) return portal;
  return nullptr;
}

}  // namespace

void Pilot::UpdateStats() {
  constexpr int framesPerHash = 8;
  constexpr uint64_t hashPrime = 1099511628211;  // of the hash function FNV
  WorldMgr& world = *WorldMgr::Get();
  const bool comparesEachFrame = BattleContext::Get().isTeamBattle;  // with the states of the friends
  if (comparesEachFrame || world.CurTick % framesPerHash == 0) {
    hashedFrame = world.CurTick;
    stateHash = StateHash(world);
    hash = (hash ^ stateHash) * hashPrime;
  }
  ++frames;
  if (world.EntHost()) ReportChanges(*world.EntHost());
}

void Pilot::Play(PlayerInput& input) {
  WorldMgr& world = *WorldMgr::Get();
  Player* const hero = world.EntHost();
  if (!hero || hero->IsDead() || world.PauseAction()) return;
  CRoomInstance* const room = CMapMgr::Get()->GetRoomInstByIndex(hero->CurRoomIndex);  // a friend may be elsewhere
  if (!room) {  // the file of this map is damaged
    ++idleFrames;
    return;
  }
  if (room->RoomState() == ERoomState::eFight) {
    Fight(*hero, *room, input);
  } else if (!PickUpItems(*hero, *room, input) && !UseThings(*hero, *room, input) &&
             !BreakThings(*hero, *room, input)) {
    Travel(*hero, *room, input);
  }
  KeepCharmOnBack(*hero, input);
}

// A charm is a weapon without an attack. It also works on the hero's back, so he takes his other weapon in his hand.
void Pilot::KeepCharmOnBack(const Player& hero, PlayerInput& input) const {
  constexpr int framesPerPress = 8;
  const auto isCharm = [](const Ref<CarriedWeapon>& weapon) { return weapon && weapon->GetAttackValue() == 0; };
  if (std::ranges::none_of(hero.WeaponComp->WeaponList(), isCharm)) return;
  if (!isCharm(hero.WeaponComp->CurData())) {
    if (input.skillId == weaponButton) input.skillId = noButton;  // he would take the charm in his hand
  } else if (frames % framesPerPress == 0) {
    input.skillId = weaponButton;
  }
}

// Updates the numbers of the run, and reports what a player would notice.
void Pilot::ReportChanges(const Player& hero) {
  const CMapMgr& map = *CMapMgr::Get();
  const CBattleData& battleData = const_cast<Player&>(hero).BattleData();
  kills = battleData.KillMonsterCount;
  const int goldBefore = std::exchange(gold, battleData.GetGold().Floor());
  if (gold < goldBefore) reportLine(Format("pays {0}", goldBefore - gold));
  if (map.CurMapIndex != reportedMap && !map.GetRoomInsts().empty()) {
    maps = reportedMap = map.CurMapIndex;
    reportedRoom = reportedWave = -1;
    idleFrames = 0;
    finishedThings.clear();
    visitedRooms.clear();
    reportLine(Format("map {0}: {1}", reportedMap, map.MapName));
  }
  const CRoomInstance* const room = map.GetCurRoomInstance();
  if (!room) return;
  ReportRoom(*room);
  if (hero.DataEntity->GetLevel() != reportedLevel) {
    reportedLevel = hero.DataEntity->GetLevel();
    reportLine(Format("level {0}", reportedLevel));
  }
  const int weapon = hero.WeaponComp->GetMainWeaponID();
  if (weapon != reportedWeapon) {
    reportedWeapon = weapon;
    knownWeapons.insert(weapon);
    const auto row = CDTMgr::Instance().DT_Item.GetItemByID(weapon);
    reportLine(row ? Format("takes {0}", row->sName) : "has nothing in his hand");
  }
}

// Reports a new room, its waves of monsters, and the end of the fight.
void Pilot::ReportRoom(const CRoomInstance& room) {
  if (room.index != reportedRoom) {
    reportedRoom = room.index;
    visitedRooms.insert(room.index);
    reportedWave = -1;
    framesToDoor = 0;
    const std::string& name = room.TmxInfo()->RoomName;  // such as "room1_2": only "room1" is reported
    reportLine(Format("room {0}{1}", name.substr(0, name.find('_')), room.IsBossRoom() ? ", the boss's" : ""));
  }
  const bool isFighting = room.RoomState() == ERoomState::eFight;
  if (isFighting && room.CurLayer != reportedWave) {
    reportedWave = room.CurLayer;
    const int count = room.GetCurRoomMonsterCount();
    const std::string monsters = Format(count == 1 ? "{0} monster" : "{0} monsters", count);
    reportLine(room.CurLayer <= room.TotalLayer
                   ? Format("wave {0} of {1}: {2}", room.CurLayer, room.TotalLayer, monsters)
                   : Format("another fight: {0}", monsters));  // begun by a trap, an animal or the gong
  }
  if (wasFighting && !isFighting && room.RoomState() == ERoomState::ePassed) reportLine("room cleared");
  wasFighting = isFighting;
}

void Pilot::WalkTo(const Player& hero, TSVector target, PlayerInput& input) {
  const TSVector position = hero.Position();
  const auto path = CMapMgr::Get()->WayFinding().FindingPath(position, target);
  if (path.size() > 1) {  // otherwise he is there in one step, or there is no way
    const Vector2Int nextCell = path.front();
    target = CMapMgr::Get()->GetWorldPositionInRoom(nextCell.x, nextCell.y);
  }
  const TSVector direction = target - position;
  // The map of the way finding lacks some obstacles. If he hardly moves, he walks to one side for a moment, and the
  // next time to the other side.
  constexpr int framesPerCheck = 8;
  if (frames % framesPerCheck == 0) {
    const TSVector positionBefore = std::exchange(lastPosition, position);
    if (position.DistanceTo(positionBefore) < 0.4_fp) {
      sidestepFrames = framesPerCheck;
      sidestepSide = -sidestepSide;
    }
  }
  if (sidestepFrames == 0) return SetStick(input, direction);
  --sidestepFrames;
  const TSVector sideways{direction.z * sidestepSide, 0, -direction.x * sidestepSide};
  SetStick(input, sideways);
}

// Walks to a thing until the context button belongs to it. If it belongs to a neighbour, such as another ware of a
// merchant, he goes to the side that is farther from the neighbour.
void Pilot::ApproachThing(const Player& hero, const BaseEntity& thing, PlayerInput& input) {
  TSVector target = thing.Position();
  const bool isNear = target.DistanceTo(hero.Position()) < 4;  // on the way there, the button may belong to anything
  if (isNear && hero.OptTarget) target += (target - hero.OptTarget->Position()).Normalized() * 2;
  WalkTo(hero, target, input);
}

void Pilot::Fight(Player& hero, CRoomInstance& room, PlayerInput& input) {
  MonsterEntity* const target = NearestMonster(room, hero.Position());
  if (!target) {  // a trap may keep the doors closed until it is destroyed
    BreakThings(hero, room, input);
    return;
  }
  const Ref<CarriedWeapon> weapon = hero.WeaponComp->GetCurWeaponData();
  const TSVector toTarget = target->Position() - hero.Position();
  const FP distance = target->Position().DistanceTo(hero.Position());
  const FP reach = hero.WeaponComp->GetAttackRangeByCurWeapon();  // of his fists if the weapon lacks energy
  const bool isHidden = WorldMgr::Get()->CheckHasObstacle(hero, *target);
  const bool keepsAway = reach > 3 && frames % 120 < 80;  // with a far-reaching weapon, 2/3 of the time
  if (distance > reach * 0.8_fp || isHidden) {
    WalkTo(hero, target->Position(), input);
  } else if (distance < 3 && keepsAway) {
    SetStick(input, room.GetRoomCenterWorldPos() - target->Position());  // backs off, but not into a corner
  } else {
    // He never stands still, but walks around the monster, and turns back every 3 s.
    constexpr int framesPerTurn = 45;
    const int side = frames / framesPerTurn % 2 == 0 ? 1 : -1;
    const TSVector aroundTarget{toTarget.z * side, 0, -toTarget.x * side};
    SetStick(input, aroundTarget);
  }
  // He attacks within the range of his weapon, even if he only has his fists for the moment. A boss is so wide that
  // fists seem too short, and the hero takes his gun up again only when he attacks.
  if (distance <= (weapon ? FP(weapon->GetAttackRange()) : reach)) Attack(hero, input);
  ChooseFightButton(hero, *target, input);
}

// Presses the button for the skill or for the other weapon now and then.
void Pilot::ChooseFightButton(const Player& hero, const MonsterEntity& target, PlayerInput& input) {
  constexpr int maxFramesWithoutHit = 200, framesPerSkill = 90, framesPerEnergyCheck = 30;
  const int64_t healthBefore = std::exchange(targetHealth, target.HPValue());
  if (targetHealth != healthBefore) lastHitFrame = frames;
  if (frames > lastHitFrame + maxFramesWithoutHit) {  // this weapon doesn't hurt the monster
    input.skillId = weaponButton;
    lastHitFrame = frames;
  } else if (frames % framesPerSkill == 0) {
    input.skillId = skillButton;
  } else if (frames % framesPerEnergyCheck == 0) {
    // He puts a weapon away when its energy is used up, and takes it again when half of the energy is back.
    const Ref<CarriedWeapon> weapon = hero.WeaponComp->GetCurWeaponData();
    const bool needsEnergy = weapon && weapon->GetMPCost() > 0;
    const bool hasEnergyAgain = hero.DataEntity->CurrentMP * 2 > hero.DataEntity->MpMax;
    if (needsEnergy ? !hero.WeaponComp->CheckMP(weapon.Get()) : hasEnergyAgain) input.skillId = weaponButton;
  }
}

// Holds the attack button for some frames, and releases it for 4. A bow only shoots when the button is released, and
// bare hands only go on after a new press.
void Pilot::Attack(const Player& hero, PlayerInput& input) const {
  constexpr int pauseFrames = 4;
  const Ref<CarriedWeapon> weapon = hero.WeaponComp->GetCurWeaponData();
  const bool isCharged = weapon && weapon->IsCumulateWeapon();
  const int holdFrames = isCharged ? 20 : 40;
  const int frame = frames % (holdFrames + pauseFrames);  // since the last press
  if (frame >= holdFrames) return;
  input.isInputFire = frame == 0;
  input.isLongPress = true;  // the attack button sends this from the first frame on
  if (input.isInputFire) input.touchState = int(InputUIEventType::PressDown);
}

// He leaves what is offered for an ad (nothing shows ads here), and what he can't pay. With a weapon in his hand, he
// also leaves weapons that he has had before.
bool Pilot::Wants(Player& hero, PickupBase& item) const {
  constexpr int noWeapon = -1;
  auto* const offer = dynamic_cast<InteractivePickup*>(&item);
  const auto* const weapon = dynamic_cast<const WeaponPickup*>(&item);
  const bool isArmed = hero.WeaponComp->GetMainWeaponID() != noWeapon;
  if (isArmed && weapon && weapon->Item_Data && knownWeapons.contains(weapon->Item_Data->iID)) return false;
  return offer && !offer->CanLookAd && offer->CanPay(hero) && !finishedThings.contains(item.ID);
}

// In each fifth frame: presses the context button if it does something that he wants. False: not pressed.
bool Pilot::PressContextButton(Player& hero, PlayerInput& input) {
  const SkillBtnState state = hero.GetSkillBtnState();
  if (!hero.OptTarget || state == SkillBtnState::eNull || frames % 5 != 0) return false;
  if (state == SkillBtnState::ePick) {
    auto* const item = dynamic_cast<PickupBase*>(hero.OptTarget.Get());
    if (!item || !Wants(hero, *item)) return false;
    finishedThings.insert(item->ID);
  }
  input.skillId = contextButton;
  return true;
}

// Counts the frames that he spends on a thing. False: more than maxFrames, so he gives the thing up for good.
bool Pilot::KeepsTrying(const BaseEntity& thing, int maxFrames) {
  if (currentThing != thing.ID) currentThingFrames = 0;
  currentThing = thing.ID;
  if (++currentThingFrames <= maxFrames) return true;
  finishedThings.insert(thing.ID);
  return false;
}

// The thing that he is after already, or else the nearest. Null: he is done with all of them.
template <class Things>
const BaseEntity* Pilot::ChooseThing(const Things& things, TSVector heroPosition) const {
  const BaseEntity* nearest = nullptr;
  for (const auto& thing : things) {
    if (IsDeadOrRemoved(thing.Get()) || finishedThings.contains(thing->ID)) continue;
    if (thing->ID == currentThing) return thing.Get();
    if (!nearest || thing->Position().DistanceTo(heroPosition) < nearest->Position().DistanceTo(heroPosition))
      nearest = thing.Get();
  }
  return nearest;
}

// Takes what lies in the room. True: he is busy with that.
bool Pilot::PickUpItems(Player& hero, const CRoomInstance& room, PlayerInput& input) {
  constexpr int maxFramesPerItem = 600;
  if (hero.GetSkillBtnState() == SkillBtnState::ePick && PressContextButton(hero, input)) return true;
  for (const auto& food : WorldMgr::Get()->MonsterDropMgr()->GetAllDropFoods()) {
    auto* const item = dynamic_cast<PickupBase*>(food.Get());
    if (!item || IsDeadOrRemoved(item) || !Wants(hero, *item)) continue;
    if (!room.IsPosInRoom(item->Position()) || !KeepsTrying(*item, maxFramesPerItem)) continue;
    WalkTo(hero, item->Position(), input);
    return true;
  }
  return false;
}

// typeID: of the entity. Guests of a room have the names of the people in the town.
static std::string NameOf(int typeID) {
  constexpr int firstGuest = 10721, lastGuest = 10726, firstPerson = 2001;
  if (typeID >= firstGuest && typeID <= lastGuest)
    return std::string(CDTMgr::Instance().DT_NPC.GetItemByID(typeID - firstGuest + firstPerson)->sRoleName);
  constexpr std::pair<int, const char*> names[] = {{10303, "a tree"},
                                                   {10304, "an ore"},
                                                   {10700, "the demon"},
                                                   {10701, "the booths"},
                                                   {10703, "the shop"},
                                                   {10704, "a well, a shrine or a parcel"},
                                                   {10705, "the gong"},
                                                   {10709, "the shop"},
                                                   {10800, "a gift"},
                                                   {ObjectIds::cage, "a cage"},
                                                   {10901, "a trap"},
                                                   {13011, "a crate"},
                                                   {13012, "a crate that somebody sits in"}};
  const auto name = std::ranges::find(names, typeID, &std::pair<int, const char*>::first);
  return name == std::end(names) ? Format("thing {0}", typeID) : name->second;
}

// Fells trees, mines ores, frees captives, and tries the room's other things. True: he is busy with that.
bool Pilot::UseThings(Player& hero, const CRoomInstance& room, PlayerInput& input) {
  std::vector<Ref<BaseEntity>> things;
  for (const auto& entity : room.entities) {
    const auto* const treeOrOre = dynamic_cast<const TreeOrOre*>(entity.Get());
    const bool isDone = treeOrOre && treeOrOre->IsFelled();
    const bool isUsable = treeOrOre || dynamic_cast<const RoomEventObject*>(entity.Get());
    if (isUsable && !isDone) things.push_back(entity);
  }
  for (PrisonerCage* const cage : WorldMgr::Get()->GetEntities<PrisonerCage>(ObjectIds::cage)) {
    if (room.IsPosInRoom(cage->Position())) things.push_back(Ref<BaseEntity>(cage));
  }
  const BaseEntity* const thing = ChooseThing(things, hero.Position());
  if (!thing) return false;
  constexpr int maxFramesPerPress = 300;  // with the way there
  if (!KeepsTrying(*thing, maxFramesPerPress)) return true;
  if (hero.OptTarget.Get() != thing) {
    ApproachThing(hero, *thing, input);
    return true;
  }
  if (frames % 15 != 0) return true;  // a blow at a tree takes about a second
  input.skillId = contextButton;
  currentThingFrames = 0;
  const bool isTreeOrOre = dynamic_cast<const TreeOrOre*>(thing);
  const int presses = ++pressCounts[thing->ID];
  if (presses == 1) reportLine(Format("{0} {1}", isTreeOrOre ? "fells" : "tries", NameOf(thing->IDType)));
  // A tree or an ore needs a press for each blow. Of other things, the first press shows the offer, and the second one
  // takes it.
  const int maxPresses = isTreeOrOre ? 10 : 2;
  if (presses == maxPresses) finishedThings.insert(thing->ID);
  return true;
}

// Destroys boxes, and traps that can be destroyed. True: he is busy with that.
bool Pilot::BreakThings(const Player& hero, const CRoomInstance& room, PlayerInput& input) {
  const TSVector position = hero.Position();
  std::vector<Ref<BaseEntity>> things;
  const int range = room.RoomWidth() + room.RoomHeight();  // reaches all corners
  for (const auto& box : room.BoxesWithin(range, position)) things.push_back(box);
  for (NeutralTrapEntity* const trap : WorldMgr::Get()->GetEntities<NeutralTrapEntity>()) {
    if (room.IsPosInRoom(trap->Position())) things.push_back(Ref<BaseEntity>(trap));
  }
  const BaseEntity* const thing = ChooseThing(things, position);
  if (!thing) return false;
  constexpr int maxFramesPerThing = 450;
  if (!KeepsTrying(*thing, maxFramesPerThing)) return true;
  WalkTo(hero, thing->Position(), input);
  if (thing->Position().DistanceTo(position) >= 3) return true;
  Attack(hero, input);
  const int attacked = ++attackFrames[thing->ID];
  if (attacked == 1) reportLine(Format("breaks {0}", NameOf(thing->IDType)));
  if (attacked % 100 == 0) input.skillId = weaponButton;  // this weapon may be unable to break it
  return true;
}

// Goes to the portal and enters it. Without a portal, he goes on to the next room.
void Pilot::Travel(Player& hero, CRoomInstance& room, PlayerInput& input) {
  const CMapMgr& map = *CMapMgr::Get();
  const NextMapPortal* const portal = FindPortal();
  if (!portal) {
    constexpr const CRoomInstance* anyNewRoom = nullptr;
    return WalkThroughDoor(hero, room, NextRoom(map, room, anyNewRoom, visitedRooms), input);
  }
  const CRoomInstance* const portalRoom = map.GetRoomInstByPos(portal->Position());
  // ApproachThing() walks around a weapon beside the portal. At the edge of the weapon's reach, this can lead him to
  // and fro without end. So after some time, he goes straight to the portal.
  constexpr int maxFramesWithDetour = 200;
  if (hero.GetSkillBtnState() == SkillBtnState::ePortal) {
    // In the frame of the press he stands still: after a step, the button could belong to a weapon beside the portal.
    // In the frames between, he goes nearer, so that nothing pushes him out of the portal's reach.
    if (!PressContextButton(hero, input)) WalkTo(hero, portal->Position(), input);
  } else if (portalRoom && portalRoom != &room) {
    WalkThroughDoor(hero, room, NextRoom(map, room, portalRoom, visitedRooms), input);
  } else if (hero.OptTarget && hero.OptTarget->Position() == portal->Position()) {
    if (frames % 15 == 0) input.skillId = contextButton;  // takes what lies on the portal first
  } else if (KeepsTrying(*portal, maxFramesWithDetour)) {
    ApproachThing(hero, *portal, input);
  } else {
    WalkTo(hero, portal->Position(), input);
  }
}

// Walks to the cell before the door, and from there straight on. to: null if no way leads on. Then, and after 3000
// frames in vain, he is idle, and the client soon stops the run.
void Pilot::WalkThroughDoor(const Player& hero, const CRoomInstance& from, const CRoomInstance* to,
                            PlayerInput& input) {
  constexpr int maxFrames = 3000;
  const bool isIdle = !to || ++framesToDoor > maxFrames;
  idleFrames = isIdle ? idleFrames + 1 : 0;
  if (!to) return;

  // Doors are in the middle of a wall.
  const CRoomTmxInfo &fromCells = *from.TmxInfo(), &toCells = *to->TmxInfo();
  const bool alongZ = Overlap(fromCells.RoomStartX, fromCells.RoomWidth, toCells.RoomStartX, toCells.RoomWidth);
  Vector2Int cellAtDoor{fromCells.CenterX(), fromCells.CenterY()};
  if (alongZ) {
    const bool isBelow = toCells.RoomStartY > fromCells.RoomStartY;
    cellAtDoor.y = isBelow ? fromCells.RoomStartY + fromCells.RoomHeight - 2 : fromCells.RoomStartY + 1;
  } else {
    const bool isToTheRight = toCells.RoomStartX > fromCells.RoomStartX;
    cellAtDoor.x = isToTheRight ? fromCells.RoomStartX + fromCells.RoomWidth - 2 : fromCells.RoomStartX + 1;
  }
  const TSVector position = hero.Position();
  const TSVector atDoor = CMapMgr::GetWorldPosition(cellAtDoor), behindDoor = to->GetRoomCenterWorldPos();

  constexpr int framesPerCheck = 64;
  if (frames % framesPerCheck == 0) {
    const TSVector positionBefore = std::exchange(lastPositionToDoor, position);
    const bool isStuck = position.DistanceTo(positionBefore) < 1;
    if (isStuck) detourFrames = 40;
  }
  const FP besideDoor = alongZ ? Abs(position.x - atDoor.x) : Abs(position.z - atDoor.z);
  const bool isInside = from.IsPosInRoom(position, {-1, 0, -1});  // or up to 1 m outside, in the door
  const bool isBeforeDoor = besideDoor <= 0.4_fp;
  if (isInside && (!isBeforeDoor || detourFrames > 0)) {
    detourFrames = std::max(detourFrames - 1, 0);
    return WalkTo(hero, atDoor, input);
  }
  // Straight through the door.
  SetStick(input, alongZ ? TSVector{atDoor.x - position.x, 0, behindDoor.z - position.z}
                         : TSVector{behindDoor.x - position.x, 0, atDoor.z - position.z});
}
