#include "battle/creatures/eco_monster.h"

#include "battle/combat/entity_data.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/level/room_fight.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/feeding.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/reports.h"
#include "shell/events/town.h"
#include "shell/post.h"

void PastureAnimalTree::Initialize(::Entity& entity) {
  MonsterTree::Initialize(entity);
  FindEgg();
  tamingFlash = WorldMgr::Get()->CreateEffect<PureEffectEntity>(
      {.effPath = "Prefab/Monster/Stay/Eff_CatchMonster", .caller = &entity});
  tamingFlash->SetActive(false);
}

// Finds the egg: the item that is used for this kind of pasture animal.
void PastureAnimalTree::FindEgg() {
  const CDTMgr& tables = CDTMgr::Instance();
  int animal = 0;
  if (!tables.DT_PastureItem.GetIndexByAnimalID(Entity->IDType, animal))
    return Diagnostic::Error("[AIBehaviorTree_EcoMonster]牧场配置错误:{0}", Entity->IDType);  // pasture config error
  for (const TItem& item : tables.DT_Item.GetAllItems()) {
    if (item.iUseItemID != animal) continue;
    eggID = item.iID;
    return;
  }
  Diagnostic::Error("[AIBehaviorTree_EcoMonster]道具配置错误:{0}", animal);  // item config error
}

void PastureAnimalTree::Terminate() {
  ReleaseButton();
  if (const auto effect = std::exchange(tamingFlash, nullptr)) effect->DisposeAll();
  MonsterTree::Terminate();
}

void PastureAnimalTree::Deactivate() {
  ReleaseButton();
  MonsterTree::Deactivate();
}

// --- what it does

BehaviorNode PastureAnimalTree::Build() {
  BehaviorNodes branches{EatFood()};
  if (idlesNearHero) branches.push_back(StandBesideHero());
  branches.push_back(WanderAndTalk());
  branches.push_back(FightBack());
  return Selector(std::move(branches));
}

BehaviorNode PastureAnimalTree::EatFood() {
  const auto hasFood = [this] { return isEating && !isCaught; };
  return ConditionalSequence{{hasFood}, {PlayClip(FeedAnim), PauseMs(3400), Callback([this] { isEating = false; })}};
}

BehaviorNode PastureAnimalTree::StandBesideHero() {
  const auto isFree = [this] { return !isFighting && !isCaught; };
  const auto isBesideHero = [this] { return isHeroNear; };
  return ConditionalSequence{{isFree, isBesideHero}, {PauseMs(5000, 10000), Callback([this] { Chat(); })}};
}

BehaviorNode PastureAnimalTree::WanderAndTalk() {
  const auto isFree = [this] { return !isFighting && !isCaught; };
  const auto mayWander = [this] { return !idlesNearHero || !isHeroNear; };
  return ConditionalSequence{
      {isFree, mayWander},
      {Wander(4), Together({PauseMs(5000, 10000), Sequence({PauseMs(1500, 5000), Callback([this] { Chat(); })})})}};
}

BehaviorNode PastureAnimalTree::FightBack() {
  return ConditionalSequence{{[this] { return IsHostile(); }},
                             {Approach(2.5_fp), TurnToTarget(), PlayClip("Skill05"), PauseMs(200),
                              Callback([this] { Strike(); }), PauseMs(600)}};
}

void PastureAnimalTree::Strike() {
  constexpr int blowWeapon = 11000101;
  if (auto* const weapon = EquipWeaponNow(blowWeapon)) weapon->CreateBulletOne(Ahead(1.9_fp));
}

void PastureAnimalTree::Chat() {  // it says something, and in one of three cases it also moves
  Talk(WalkingLine);
  if (WorldMgr::Get()->CurTick % 3 == 0) AniMachine().PlayAni({.aniClipName = "Skill01", .canAbort = true});
}

void PastureAnimalTree::FrameTick(FP deltaTime) {
  if (!isCaught && !Entity->IsDead()) {
    MonsterTree::FrameTick(deltaTime);
    if (IsDeadOrRemoved(Entity)) return;
    ChangeToAttackState();
    LookForHeroes();
  }
  if (!shrinks || scale == 0) return;
  constexpr FP shrinkingPerFrame = 0.06_fp;
  scale = Max(scale - shrinkingPerFrame, 0);
  Entity->transform->SetScale({scale, scale, scale});
  Entity->SetScale(scale);
}

// --- its fight

// It fights from the first hit on, for as long as a hero is near. True: it fights.
bool PastureAnimalTree::ChangeToAttackState() {
  constexpr FP sight = 10;
  isProvoked = isProvoked && WorldMgr::Get()->FindTargetThroughWalls(*Entity, sight);
  if (isFighting != isProvoked) {
    isEating = false;
    Abort();
    isFighting = isProvoked;
    if (!isFighting) LeaveFight();
  }
  return isFighting;
}

void PastureAnimalTree::OnEntityEvent_Hitted(const std::string&, int, const EventArgs& args) {
  const auto* const hero = args.empty() ? nullptr : args[0].Entity<Player>();
  CMapMgr& map = *CMapMgr::Get();
  CRoomInstance* const room = map.GetRoomInstByPos(Entity->Position());
  if (!hero || !room || isCaught || map.GetRoomFight().ActiveRoom()) return;
  if (hero->CurRoomIndex != room->index || !room->IsPosInRoom(hero->Position())) return;
  isProvoked = true;
  if (ChangeToAttackState()) map.GetRoomFight().Begin(*room, hero->Position());
}

// Tells the room that one fighter less is there, as if the animal had been killed. The last one ends the fight.
void PastureAnimalTree::LeaveFight() {
  CRoomInstance* const room = CMapMgr::Get()->GetRoomFight().ActiveRoom();
  if (room && room->index == Self().RoomIndex) room->OnMonsterDead();
}

// --- the hero at it

// Finds out which hero is near, since his button acts on the animal then. During a fight nothing changes: a hero who
// was near when the fight began may still catch the animal.
void PastureAnimalTree::LookForHeroes() {
  constexpr FP reach = 3;
  if (isFighting) return;
  for (Player* const player : WorldMgr::Get()->GetPlayers()) UpdateHeroInReach(*player, reach);
  const bool wasNear = isHeroNear;
  isHeroNear = HeroInReach() != nullptr;
  if (isHeroNear != wasNear) Abort();
}

// In practice always eNull: a caught animal is tamed in the same call, and then serves no hero any more.
SkillBtnState PastureAnimalTree::ButtonState() const {
  return isCaught ? SkillBtnState::eDocile : SkillBtnState::eNull;
}

void PastureAnimalTree::OnButtonChanged(Player& hero, bool gets) {
  if (!hero.IsSelf) return;
  SetEcoMonsterUI(NameLabel, gets);
  const auto& animals = CDTMgr::Instance().DT_PastureItem;
  int animal = 0;
  if (gets && animals.GetIndexByAnimalID(Entity->IDType, animal))
    CSoundMgr::LPlaySound(animals.GetItemByID(animal)->iNearSoundId);
}

void PastureAnimalTree::OnButtonPress(Player&) { X2LBridge::Send_MLEvent_EcoMonsterDocile(Ref(Entity), EggIntoBag); }

void PastureAnimalTree::SetEcoMonsterUI(HeadLabel label, bool bShow) {
  X2MBridge::Post(LMEvent_ChangeEcoMonsterUI{.view = Entity->BaseEntView, .iOprate = label, .bShow = bShow});
}

// --- fed, caught, tamed

static constexpr int dropRadius = 1;  // m, around the animal

void PastureAnimalTree::Feed(int feedID) {
  if (isCaught || Entity->IsDead()) return;
  const auto foods = CreatureFeeding::CatchCondis.find(Entity->IDType);
  const int percent = foods == CreatureFeeding::CatchCondis.end() ? 0 : foods->second.GetCatchPRbyFeedID(feedID);
  isCaught = percent > 0 && RandomMgr::Get().Range(0, 100) < percent;
  if (isCaught) return Docile(EggOnGround);
  Talk(FedLine);
  if (!isEating) {
    isEating = true;
    Abort();
  }
  DropItemAfterFeed();
}

void PastureAnimalTree::DropItemAfterFeed() {  // leaves an item for the hero beside it
  const auto& row = Self().m_SoldierData;
  if (!row) return;
  const int64_t receiver = HeroInReach() ? HeroInReach()->PlayerUinID : 0;  // 0: anybody
  const auto drops = BattleDropObject::CreateDropObjs(CDTMgr::SpliteStrToString(row->sFeedDropList, '|'),
                                                      DropRule::AtMostOne, EDropItemFrom::eDefault, receiver);
  WorldMgr::Get()->BattleDrop(Entity->Position(), drops, dropRadius);
}

void PastureAnimalTree::CatchByGun() {
  if (isCaught || Entity->IsDead()) return;
  isCaught = true;
  Docile(EggOnGround);
}

void PastureAnimalTree::Docile(bool GetIntoBag) {
  if (!isCaught || isTamed) return;
  isTamed = true;
  Talk(TamedLine);
  Abort();
  ReleaseButton();
  if (isFighting) {
    isFighting = false;
    LeaveFight();
  }
  const bool hasEgg = eggID > 0;
  if (hasEgg) VanishAndLeaveEgg(GetIntoBag);
}

void PastureAnimalTree::VanishAndLeaveEgg(bool isEggForBag) {
  Entity->DataEntity->UpdateInvincible(true);  // else it could still be killed, and leave its loot besides the egg
  tamingFlash->SetPosition(Entity->Position() + TSVector{0, 0.2_fp, 0});
  tamingFlash->SetActive(true);
  AniMachine().PlayAni({.aniClipName = DocileAnim, .canAbort = true});
  shrinks = !isEggForBag;
  if (isEggForBag) X2MBridge::Post(LMEvent_EggForBag{.egg = eggID, .creature = Entity->IDType});
  const auto later = [self = Ref(&Self())](FP delay, auto action) {
    TimerSystem::Get()->AddDelayToTrrgger(
        [self, action](FP) {
          if (self->BehaviorTree) action();
        },
        delay);
  };
  constexpr FP untilHidden = 0.8_fp, untilRemoved = 2;
  later(untilHidden, [this] {
    Entity->SetActive(false);
    if (shrinks) DropEgg();
  });
  later(untilRemoved, [this] { Entity->Disappear(); });
}

void PastureAnimalTree::DropEgg() {
  const auto egg = BattleDropObject::CreateItem(eggID, {.from = EDropItemFrom::eMonsterDead});
  if (egg) WorldMgr::Get()->BattleDrop(Entity->Position(), {egg}, dropRadius);
}

// --- the functions of a monster that only concern pasture animals

static PastureAnimalTree* TreeOf(const MonsterEntity& monster) {  // null: another monster
  return dynamic_cast<PastureAnimalTree*>(monster.BehaviorTree.Get());
}

bool MonsterEntity::IsEcoMonster() const { return TreeOf(*this); }
bool MonsterEntity::IsCanDocile() const { return IsEcoMonster() && TreeOf(*this)->IsCanDocile(); }

void MonsterEntity::Feed(int feedID) {
  if (!IsEcoMonster()) return Diagnostic::Error("feed=>ai is null");
  TreeOf(*this)->Feed(feedID);
}

void MonsterEntity::Docile(bool GetIntoBag) {
  if (IsEcoMonster()) TreeOf(*this)->Docile(GetIntoBag);
}

void MonsterEntity::CatchByGun() {
  constexpr int netSound = 20033;
  CSoundMgr::LPlaySound(netSound);
  if (IsEcoMonster()) TreeOf(*this)->CatchByGun();
}

void MonsterEntity::Talk() {
  if (IsEcoMonster()) TreeOf(*this)->Talk(PastureAnimalTree::WalkingLine);
}

// --- the kinds

namespace {

// Wanders on while a hero is near.
struct RestlessAnimalTree : PastureAnimalTree {};  // old name: AIBehaviorTree_210002

// Stands still while a hero is near.
struct CalmAnimalTree : PastureAnimalTree {  // old name: AIBehaviorTree_210001
  CalmAnimalTree() { idlesNearHero = true; }
};

// The same, but its model has the clips for eating and for being tamed the other way round.
struct CalmAnimalWithSwappedClipsTree : CalmAnimalTree {  // old name: AIBehaviorTree_210004
  CalmAnimalWithSwappedClipsTree() { std::swap(FeedAnim, DocileAnim); }
};

}  // namespace

void RegisterEcoMonsters(const CreatureClasses& all) {
  for (const int id : {210002, 210003}) all.trees.Add<RestlessAnimalTree>(id);
  for (const int id : {210001, 211001}) all.trees.Add<CalmAnimalTree>(id);
  for (const int id : {210004, 210005, 210006, 211004, 211005, 211006})
    all.trees.Add<CalmAnimalWithSwappedClipsTree>(id);
}
