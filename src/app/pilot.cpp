#include "app/pilot.h"

#include <algorithm>
#include <deque>
#include <map>

#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/level/drop_spread.h"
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

// The buttons, as PlayerInput::skillId names them.
constexpr int contextButton = SkillBtns::Interaction, skillButton = SkillBtns::ActiveSkill,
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

// The neighbour of `from` through which the shortest way leads to `end`. If `end` is null, the way leads to the nearest
// room that he hasn't seen, or hasn't cleared of its monsters, and to the boss only if no other is left. Null: no way.
CRoomInstance* NextRoom(const CMapMgr& map, CRoomInstance& from, const CRoomInstance* end, const std::set<int>& seen) {
  std::map<const CRoomInstance*, CRoomInstance*> firstStep{{&from, nullptr}};
  std::deque<CRoomInstance*> open{&from};
  CRoomInstance* toBoss = nullptr;
  while (!open.empty()) {
    CRoomInstance* const at = open.front();
    open.pop_front();
    const bool wanted = end                 ? at == end
                        : at->IsMonstRoom() ? at->RoomState() != ERoomState::ePassed
                                            : !seen.contains(at->index);
    if (at != &from && wanted) {
      if (end || !at->IsBossRoom()) return firstStep[at];
      toBoss = firstStep[at];
      continue;
    }
    for (const auto& next : map.GetRoomInsts()) {
      if (firstStep.contains(next.Get()) || !AreNeighbours(*at, *next)) continue;
      firstStep[next.Get()] = at == &from ? next.Get() : firstStep[at];
      open.push_back(next.Get());
    }
  }
  return toBoss;
}

}  // namespace

void Pilot::UpdateStats() {
  constexpr int interval = 8;  // frames between two hashes of the state
  WorldMgr& world = *WorldMgr::Get();
  if (BattleContext::Get().isTeamBattle || world.CurTick % interval == 0) {  // a team compares the states of each frame
    hashedFrame = world.CurTick;
    stateHash = StateHash(world);
    hash = (hash ^ stateHash) * 1099511628211u;
  }
  ++frames;
  if (world.EntHost()) ReportChanges(*world.EntHost());
}

void Pilot::Play(PlayerInput& input) {
  WorldMgr& world = *WorldMgr::Get();
  Player* const hero = world.EntHost();
  if (!hero || hero->IsDead() || world.PauseAction()) return;
  CRoomInstance* const room = CMapMgr::Get()->GetRoomInstByIndex(hero->CurRoomIndex);  // a friend may be elsewhere
  if (!room) return void(++idleFrames);  // the file of this map is damaged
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
  const auto isCharm = [](const Ref<WeaponNormal>& weapon) { return weapon && weapon->GetAttackValue() == 0; };
  if (std::ranges::none_of(hero.WeaponComp->WeaponList(), isCharm)) return;
  if (!isCharm(hero.WeaponComp->CurData())) {
    if (input.skillId == weaponButton) input.skillId = 0;
  } else if (frames % 8 == 0) {
    input.skillId = weaponButton;
  }
}

// Updates the numbers of the run, and tells what a player would notice: a new room, a wave, a weapon.
void Pilot::ReportChanges(const Player& hero) {
  const CMapMgr& level = *CMapMgr::Get();
  const CBattleData& run = const_cast<Player&>(hero).BattleData();
  kills = run.KillMonsterCount;
  const int before = std::exchange(gold, run.GetGold().Floor());
  if (gold < before) reportLine(Format("pays {0}", before - gold));
  if (level.CurMapIndex != map && !level.GetRoomInsts().empty()) {
    maps = map = level.CurMapIndex;
    room = wave = -1;
    idleFrames = 0;
    tried.clear();
    visitedRooms.clear();
    reportLine(Format("map {0}: {1}", map, level.MapName));
  }
  const CRoomInstance* const at = level.GetCurRoomInstance();
  if (!at) return;
  if (at->index != room) {
    room = at->index;
    visitedRooms.insert(room);
    wave = -1;
    framesToDoor = 0;
    const std::string& name = at->TmxInfo()->RoomName;  // only the part before the first "_" is told
    reportLine(Format("room {0}{1}", name.substr(0, name.find('_')), at->IsBossRoom() ? ", the boss's" : ""));
  }
  const bool fighting = at->RoomState() == ERoomState::eFight;
  if (fighting && at->CurLayer != wave) {
    wave = at->CurLayer;
    const int monsters = at->GetCurRoomMonsterCount();
    reportLine(wave <= at->TotalLayer
                   ? Format("wave {0} of {1}: {2} monsters", wave, at->TotalLayer, monsters)
                   : Format("another fight: {0} monsters", monsters));  // begun by a trap, an animal or the gong
  }
  if (fights && !fighting && at->RoomState() == ERoomState::ePassed) reportLine("room cleared");
  fights = fighting;
  if (hero.DataEntity->GetLevel() != heroLevel) {
    heroLevel = hero.DataEntity->GetLevel();
    reportLine(Format("level {0}", heroLevel));
  }
  const int inHand = hero.WeaponComp->GetMainWeaponID();
  if (inHand != weapon) {
    weapon = inHand;
    knownWeapons.insert(weapon);
    const auto row = CDTMgr::Instance().DT_Item.GetItemByID(weapon);
    reportLine(row ? Format("takes {0}", row->sName) : "has nothing in his hand");
  }
}

void Pilot::WalkTo(const Player& hero, TSVector target, PlayerInput& input) {
  const TSVector here = hero.Position();
  const auto path = CMapMgr::Get()->WayFinding().FindingPath(here, target);
  if (path.size() > 1) target = CMapMgr::Get()->GetWorldPositionInRoom(path[0].x, path[0].y);
  const TSVector way = target - here;
  // The map of the way finding lacks some obstacles. If he hardly moves, he walks to one side for 8 frames, and the
  // next time to the other side.
  if (frames % 8 == 0 && here.DistanceTo(std::exchange(lastPosition, here)) < 0.4_fp)
    sidestepFrames = 8, sidestepSide = -sidestepSide;
  if (sidestepFrames == 0) return SetStick(input, way);
  --sidestepFrames;
  SetStick(input, TSVector{way.z * sidestepSide, 0, -way.x * sidestepSide});
}

// Walks to a thing until the context button belongs to it. If it belongs to a neighbour, such as another ware of a
// merchant, he goes to the side that is farther from the neighbour.
void Pilot::ApproachThing(const Player& hero, const BaseEntity& thing, PlayerInput& input) {
  TSVector target = thing.Position();
  const bool isNear = target.DistanceTo(hero.Position()) < 4;  // on the way there, the button may belong to anything
  if (isNear && hero.OptTarget) target += (target - hero.OptTarget->Position()).Normalized() * 2;
  WalkTo(hero, target, input);
}

void Pilot::Fight(Player& hero, CRoomInstance& at, PlayerInput& input) {
  MonsterEntity* target = nullptr;
  const auto monsters = at.GetCurRoomMonsters();
  const auto distance = [&](const MonsterEntity& monster) { return monster.Position().DistanceTo(hero.Position()); };
  for (const auto& monster : monsters) {
    if (!monster->IsDead() && (!target || distance(*monster) < distance(*target))) target = monster.Get();
  }
  if (!target) {  // a trap may keep the doors closed until it is destroyed
    BreakThings(hero, at, input);
    return;
  }
  const Ref<WeaponNormal> inHand = hero.WeaponComp->GetCurWeaponData();
  const FP d = distance(*target);
  const FP reach = hero.WeaponComp->GetAttackRangeByCurWeapon();  // of his fists if the weapon lacks energy
  const bool hidden = WorldMgr::Get()->CheckHasObstacle(hero, *target);
  const TSVector towards = target->Position() - hero.Position();
  if (d > reach * 0.8_fp || hidden) {
    WalkTo(hero, target->Position(), input);
  } else if (d < 3 && reach > 3 && frames % 120 < 80) {
    SetStick(input, at.GetRoomCenterWorldPos() - target->Position());  // back off, but not into a corner
  } else {
    const int side = frames / 45 % 2 == 0 ? 1 : -1;  // never stand still
    SetStick(input, TSVector{towards.z * side, 0, -towards.x * side});
  }
  // He attacks within the range of his weapon, even if he only has his fists for the moment. A boss is so wide that
  // fists seem too short, and the hero takes his gun up again only when he attacks.
  if (d <= (inHand ? FP(inHand->GetAttackRange()) : reach)) Attack(hero, input);
  const int64_t health = target->HPValue();
  if (std::exchange(targetHealth, health) != health) lastHitFrame = frames;
  constexpr int inVain = 200;            // frames
  if (frames > lastHitFrame + inVain) {  // this weapon doesn't hurt the monster
    input.skillId = weaponButton;
    lastHitFrame = frames;
  } else if (frames % 90 == 0) {
    input.skillId = skillButton;
  } else if (frames % 30 == 0) {
    // He puts a weapon away when its energy is used up, and takes it again when half of the energy is back.
    const bool rested = hero.DataEntity->CurrentMP * 2 > hero.DataEntity->MpMax;
    const bool needsEnergy = inHand && inHand->GetMPCost() > 0;
    if (needsEnergy ? !hero.WeaponComp->CheckMP(inHand.Get()) : rested) input.skillId = weaponButton;
  }
}

// Holds the attack button for some frames, and releases it for 4. A bow only shoots when the button is released, and
// bare hands only go on after a new press.
void Pilot::Attack(const Player& hero, PlayerInput& input) const {
  const Ref<WeaponNormal> inHand = hero.WeaponComp->GetCurWeaponData();
  const bool isCharged = inHand && inHand->IsCumulateWeapon();
  const int held = isCharged ? 20 : 40, beat = frames % (held + 4);
  if (beat >= held) return;
  input.isInputFire = beat == 0;
  input.isLongPress = true;  // the attack button sends this from the first frame on
  if (input.isInputFire) input.touchState = int(InputUIEventType::PressDown);
}

// He leaves what is offered for an ad (nothing shows ads here), and what he can't pay. With a weapon in his hand, he
// also leaves weapons that he has had before.
bool Pilot::Wants(Player& hero, CGameObjFoodBaseEntity& item) const {
  auto* const offered = dynamic_cast<InteractivePickup*>(&item);
  const auto* const arms = dynamic_cast<const CGameObjFoodEntity4002*>(&item);
  const bool armed = hero.WeaponComp->GetMainWeaponID() != -1;
  if (armed && arms && arms->Item_Data && knownWeapons.contains(arms->Item_Data->iID)) return false;
  return offered && !offered->CanLookAd && offered->IsCanAbsorbing(hero) == 0 && !tried.contains(item.ID);
}

// In each fifth frame: presses the context button if it does something that he wants. False: not pressed.
bool Pilot::PressContextButton(Player& hero, PlayerInput& input) {
  const SkillBtnState state = hero.GetSkillBtnState();
  if (!hero.OptTarget || state == SkillBtnState::eNull || frames % 5 != 0) return false;
  if (state == SkillBtnState::ePick) {
    auto* const item = dynamic_cast<CGameObjFoodBaseEntity*>(hero.OptTarget.Get());
    if (!item || !Wants(hero, *item)) return false;
    tried.insert(item->ID);
  }
  input.skillId = contextButton;
  return true;
}

// Counts the frames that he spends on a thing. False: more than `most`, so he gives the thing up for good.
bool Pilot::KeepsTrying(const BaseEntity& thing, int most) {
  if (std::exchange(currentThing, thing.ID) != thing.ID) currentThingFrames = 0;
  if (++currentThingFrames <= most) return true;
  tried.insert(thing.ID);
  return false;
}

// The thing that he is after already, or else the nearest. Null: he is done with all of them.
template <class Things>
const BaseEntity* Pilot::ChooseThing(const Things& things, TSVector here) const {
  const BaseEntity* chosen = nullptr;
  for (const auto& thing : things) {
    if (IsDeadOrRemoved(thing.Get()) || tried.contains(thing->ID)) continue;
    if (thing->ID == currentThing) return thing.Get();
    if (!chosen || thing->Position().DistanceTo(here) < chosen->Position().DistanceTo(here)) chosen = thing.Get();
  }
  return chosen;
}

bool Pilot::PickUpItems(Player& hero, const CRoomInstance& at, PlayerInput& input) {
  if (hero.GetSkillBtnState() == SkillBtnState::ePick && PressContextButton(hero, input)) return true;
  for (const auto& food : WorldMgr::Get()->MonsterDropMgr()->GetAllDropFoods()) {
    auto* const item = dynamic_cast<CGameObjFoodBaseEntity*>(food.Get());
    if (!item || IsDeadOrRemoved(item) || !Wants(hero, *item)) continue;
    if (!at.IsPosInRoom(item->Position()) || !KeepsTrying(*item, 600)) continue;  // frames
    WalkTo(hero, item->Position(), input);
    return true;
  }
  return false;
}

// thing: the entity type's id. Guests of a room have the names of the people in the town.
static std::string NameOf(int thing) {
  constexpr int firstGuest = 10721, lastGuest = 10726, firstPerson = 2001;
  if (thing >= firstGuest && thing <= lastGuest)
    return std::string(CDTMgr::Instance().DT_NPC.GetItemByID(thing - firstGuest + firstPerson)->sRoleName);
  constexpr std::pair<int, const char*> names[] = {{10303, "a tree"},
                                                   {10304, "an ore"},
                                                   {10700, "the demon"},
                                                   {10701, "the booths"},
                                                   {10703, "the shop"},
                                                   {10704, "a well, a shrine or a parcel"},
                                                   {10705, "the gong"},
                                                   {10709, "the shop"},
                                                   {10800, "a gift"},
                                                   {10900, "a cage"},
                                                   {10901, "a trap"},
                                                   {13011, "a crate"},
                                                   {13012, "a crate that somebody sits in"}};
  const auto name = std::ranges::find(names, thing, &std::pair<int, const char*>::first);
  return name == std::end(names) ? Format("thing {0}", thing) : name->second;
}

// Fells trees, mines ores, frees captives, and tries the room's other things. True: he is busy with that.
bool Pilot::UseThings(Player& hero, const CRoomInstance& at, PlayerInput& input) {
  std::vector<Ref<BaseEntity>> things;
  for (const auto& entity : at.entities) {
    const auto* const treeOrOre = dynamic_cast<const CRoomObjGoodEntityBreakBase*>(entity.Get());
    // IsToDeadBody: already felled or mined.
    if (treeOrOre ? !treeOrOre->IsToDeadBody : bool(dynamic_cast<const RoomEventObject*>(entity.Get())))
      things.push_back(entity);
  }
  for (CRoomObjGoodEntity10900* const cage : WorldMgr::Get()->GetEntities<CRoomObjGoodEntity10900>(10900)) {
    if (at.IsPosInRoom(cage->Position())) things.push_back(Ref<BaseEntity>(cage));
  }
  const BaseEntity* const thing = ChooseThing(things, hero.Position());
  if (!thing) return false;
  if (!KeepsTrying(*thing, 300)) return true;  // frames to get there
  if (hero.OptTarget.Get() != thing) {
    ApproachThing(hero, *thing, input);
  } else if (frames % 15 == 0) {  // a blow at a tree takes about a second
    input.skillId = contextButton;
    const bool isTreeOrOre = dynamic_cast<const CRoomObjGoodEntityBreakBase*>(thing);
    const int press = ++pressCounts[thing->ID];
    if (press == 1) reportLine(Format("{0} {1}", isTreeOrOre ? "fells" : "tries", NameOf(thing->IDType)));
    // He gives up after 10 blows at a tree or an ore, and after 2 presses at anything else.
    if (press == (isTreeOrOre ? 10 : 2)) tried.insert(thing->ID);
    currentThingFrames = 0;  // the 300 frames begin again with each press
  }
  return true;
}

// Destroys boxes, and traps that can be destroyed. True: he is busy with that.
bool Pilot::BreakThings(const Player& hero, const CRoomInstance& at, PlayerInput& input) {
  const TSVector here = hero.Position();
  std::vector<Ref<BaseEntity>> things;
  for (const auto& box : at.BoxesWithin(at.RoomWidth() + at.RoomHeight(), here)) things.push_back(box);
  for (NeutralTrapEntity* const trap : WorldMgr::Get()->GetEntities<NeutralTrapEntity>()) {
    if (at.IsPosInRoom(trap->Position())) things.push_back(Ref<BaseEntity>(trap));
  }
  const BaseEntity* const thing = ChooseThing(things, here);
  if (!thing || !KeepsTrying(*thing, 450)) return thing;  // frames
  WalkTo(hero, thing->Position(), input);
  if (thing->Position().DistanceTo(here) >= 3) return true;
  Attack(hero, input);
  const int strokes = ++pressCounts[thing->ID];
  if (strokes == 1) reportLine(Format("breaks {0}", NameOf(thing->IDType)));
  if (strokes % 100 == 0) input.skillId = weaponButton;  // this one may be unable to
  return true;
}

// Goes to the portal and enters it. Without a portal, he goes on to the next room.
void Pilot::Travel(Player& hero, CRoomInstance& at, PlayerInput& input) {
  const CMapMgr& level = *CMapMgr::Get();
  for (CRoomObjGoodEntity10501* const portal : WorldMgr::Get()->GetEntities<CRoomObjGoodEntity10501>(10501)) {
    CRoomInstance* const end = level.GetRoomInstByPos(portal->Position());
    if (hero.GetSkillBtnState() == SkillBtnState::ePortal) {
      // In the frame of the press he stands still: after a step, the button could belong to a weapon beside the portal.
      // In the frames between, he goes nearer, so that nothing pushes him out of the portal's reach.
      if (!PressContextButton(hero, input)) WalkTo(hero, portal->Position(), input);
    } else if (end && end != &at) {
      WalkThroughDoor(hero, at, NextRoom(level, at, end, visitedRooms), input);
    } else if (hero.OptTarget && hero.OptTarget->Position() == portal->Position()) {
      if (frames % 15 == 0) input.skillId = contextButton;  // takes what lies on the portal first
    } else {
      ApproachThing(hero, *portal, input);
    }
    return;
  }
  WalkThroughDoor(hero, at, NextRoom(level, at, nullptr, visitedRooms), input);
}

// Walks to the cell before the door, and from there straight on. to: null if no way leads on. Then, and after 3000
// frames in vain, he is idle, and the client soon stops the run.
void Pilot::WalkThroughDoor(const Player& hero, const CRoomInstance& from, const CRoomInstance* to,
                            PlayerInput& input) {
  constexpr int longest = 3000;  // frames
  idleFrames = to && ++framesToDoor <= longest ? 0 : idleFrames + 1;
  if (!to) return;
  const CRoomTmxInfo &a = *from.TmxInfo(), &b = *to->TmxInfo();
  const TSVector here = hero.Position(), beyond = to->GetRoomCenterWorldPos();
  const bool alongZ = Overlap(a.RoomStartX, a.RoomWidth, b.RoomStartX, b.RoomWidth);
  Vector2Int door{a.CenterX(), a.CenterY()};
  if (alongZ) {
    door.y = b.RoomStartY > a.RoomStartY ? a.RoomStartY + a.RoomHeight - 2 : a.RoomStartY + 1;
  } else {
    door.x = b.RoomStartX > a.RoomStartX ? a.RoomStartX + a.RoomWidth - 2 : a.RoomStartX + 1;
  }
  const TSVector before = CMapMgr::GetWorldPosition(door);
  // How far the hero stands beside the line through the door.
  const FP aside = alongZ ? Abs(here.x - before.x) : Abs(here.z - before.z);
  const bool inside = from.IsPosInRoom(here, {-1, 0, -1});
  if (frames % 64 == 0 && here.DistanceTo(std::exchange(lastPositionToDoor, here)) < 1)
    detourFrames = 40;  // he is stuck
  if (inside && (aside > 0.4_fp || detourFrames > 0)) {
    detourFrames = std::max(detourFrames - 1, 0);
    return WalkTo(hero, before, input);
  }
  SetStick(input, alongZ ? TSVector{before.x - here.x, 0, beyond.z - here.z}
                         : TSVector{beyond.x - here.x, 0, before.z - here.z});
}
