// What a hit does to an entity: how much HP it loses, whether it flinches, and how far it is pushed back.
#include <algorithm>
#include <limits>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/skill/passive_skill_comp.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables/characters.h"
#include "proto/enums.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "shell/post.h"

// --- a hit

// The hero who gets the credit for a hit. Hits of his summoned helpers count for him, too. Null: no hero has hit.
static const Player* CreditedHero(const BaseEntity* source) {
  const auto* entity = dynamic_cast<const Entity*>(source);
  if (entity && entity->TypeEntity == ETypeEntity::Assist) entity = entity->CallerEntity.Get();
  return dynamic_cast<const Player*>(entity);
}

// The kills of the own hero count for his player's achievements. killer: null if nobody gets the credit.
static void ReportAchievement(const Entity& victim, const BaseEntity* killer) {
  // The buffs of a burning area name the victim itself as their source. If the player is alone, he gets the credit.
  const bool hasBurntForPlayer = killer == &victim && !BattleContext::Get().isTeamBattle;
  const Player* const hero = hasBurntForPlayer ? WorldMgr::Get()->EntHost() : CreditedHero(killer);
  if (!hero || !hero->IsSelf) return;
  if (victim.TypeEntity == ETypeEntity::Monster) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_KILL_NUM, 1);
  if (victim.TypeEntity == ETypeEntity::Boss) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_KILL_BOSS, 1);
}

static bool IsRoomFighting() {
  const CMapMgr* const map = CMapMgr::Get();
  const CRoomInstance* const room = map ? map->GetCurRoomInstance() : nullptr;
  return room && room->RoomState() == ERoomState::eFight;
}

void Entity::BeHit(const HpChange& hit) {
  const Ref<BaseEntity> source(hit.src ? hit.src->Entity() : nullptr);
  const int sourceID = source ? source->ID : 0;
  const bool isHero = TypeEntity == ETypeEntity::Hero, isTrap = TypeEntity == ETypeEntity::NeutralTrap;

  // --- does the hit count?
  CMapMgr* const map = CMapMgr::Get();
  // Some skills give a hero energy or HP for each hit on a monster, even if the hit has no effect.
  if (IsMonster() && map) map->DispatchEvent(EntityEvent::MonsterBeHit, 0, {Ref<BaseEntity>(this), sourceID});
  if (hit.bNeedFight && !isHero && !isTrap && !IsRoomFighting()) return;
  if (IsDead() || IsDisposed()) return;
  if (isHero && DataEntity->recoveShield) DataEntity->recoveShield->Reset();  // his shield waits again before it grows
  const bool heals = hit.num < 0;
  if (!heals && !GetCanHitted()) return;  // invincible

  // --- HP, and the number over the entity's head
  const int lost = ApplyDefence(hit.num);  // below 0: HP that the entity gains
  const int64_t before = HPValue(), max = HPMaxValue();
  if (before - lost > max) OnOverHp();
  const int64_t after = std::max<int64_t>(std::min(before - lost, max), 0);
  SetHPValue(after);
  SendChangeHPView(after - before);
  // A hit shows at most the HP that were left. A heal shows all of its HP, even if fewer were missing.
  const int64_t shownNumber = -std::min<int64_t>(lost, before);
  const BaseEntity* const dealer = source ? source.Get() : hit.dealer;  // the hits of skills only name their dealer
  const Player* const creditedHero = CreditedHero(dealer);
  X2MBridge::Post(LMEvent_EnityBeHit{.View = EntView,
                                     .Num = int(shownNumber),
                                     .HP = int(HPValue()),
                                     .MaxHP = int(HPMaxValue()),
                                     .SrcGo = Ref<LogicGo>(hit.src),
                                     .AtkType = hit.atkType,
                                     .PlayerUin = creditedHero ? creditedHero->PlayerUinID : 0});
  if (lost < 0) return;  // healed

  // --- flinch, death, push
  OnBeHit();
  if (EnableHittedAni && !IsBusy()) Flinch();
  if (HPValue() <= 0 && !IsDead()) {
    const bool isSaved = WeaponComp && WeaponComp->LimitDead();  // some weapons save their hero's life
    if (!isSaved) {
      ReportAchievement(*this, dealer);
      ExcuteDead(hit.src);
    }
  }
  HittedSrc = source;  // also if the entity is dead now
  if (!source) return;
  ExtraBackRatio = hit.backRatio;
  lastHittedTime = mWorldMgr->CurTime();
  HittedSrcPos = source->Position();
  SetHittedBack();
}

// Applies all that changes the damage of a hit, and uses up shields. Returns the HP that the hit takes. Below 0: it
// heals.
int Entity::ApplyDefence(int damage) {
  const BattleContext& context = BattleContext::Get();
  const bool isHero = TypeEntity == ETypeEntity::Hero;
  if (isHero && (context.mHeroDamageReduct || IsInvincible)) damage = 0;  // the tutorial, the debug tool, or a revival
  if (IsMonster() && context.mMonsterDamageReduct) damage = 0;
  if (!isHero && context.mHackAttack) damage = 999999;     // the debug tool: each hit kills
  if (TypeEntity == ETypeEntity::NeutralTrap) damage = 1;  // the HP of a trap are the number of hits that it stands

  const FP extraShare = DataEntity->attribute->BeHitAddPercent.Value();  // 0.5: 50 % more damage
  if (damage >= 1 && DataEntity->CurOverShieldNum >= 1) {                // a layer of the over-shield stops the hit
    if (--DataEntity->CurOverShieldNum == 0) AddOverShieldEffect(false);
    AddOverShieldEndEffect();
    damage = 0;
  } else if (damage >= 1 && extraShare > 0) {
    // In 128 bits, since the damage of hits that kill at once is near the largest int.
    const Int128 raised = Int128(damage) * (1 + extraShare).raw >> 32;  // FP::raw has 32 fractional bits
    damage = int(std::min<Int128>(raised, std::numeric_limits<int>::max()));
  }
  damage = DataEntity->ChangeDecreaseHurt(damage);
  return damage < 1 ? damage : DataEntity->ChangeShieldValue(damage);
}

// The entity charges or prepares an attack, or is a hero who attacks. BeHit() doesn't make it flinch then.
bool Entity::IsBusy() const {
  if (IsInCumulateState || (TypeEntity == ETypeEntity::Hero && AnimComp && AnimComp->IsAttacking())) return true;
  return AnimComp && AnimComp->AniFSMMachine && AnimComp->AniFSMMachine->IsPreparing();
}

// A boss flinches only while he stands or walks.
void Entity::Flinch() {
  if (!AnimComp || !AnimComp->AniFSMMachine) return;
  const std::string_view state = AnimComp->AniFSMMachine->CurStateName();
  if (TypeEntity != ETypeEntity::Boss || state == "Idle" || state == "Run") AnimComp->ForceState("Hitted");
}

// Here, a number above 0 heals. For BeHit(), it is damage.
void Entity::BeHitAdd(HpChange change) {
  if (change.num > 0) change.bNeedFight = false;            // monsters can be healed without a fight
  constexpr int lowest = -std::numeric_limits<int>::max();  // -lowest is an int, too
  change.num = -std::max(change.num, lowest);
  BeHit(change);
}

void Entity::OnBeHit() { DispatchPassiveSkillEvent(NameOf(PassiveSkillEventType::BeHit)); }

void Entity::ChangeHP(int64_t damage) {
  const int64_t after = HPValue() - damage;
  if (after > HPMaxValue()) OnOverHp();
  SetHPValue(std::clamp<int64_t>(after, 0, std::max<int64_t>(HPMaxValue(), 0)));
  SendChangeHPView(-damage);
}
void Entity::ChangeMP(int64_t cost) { DataEntity->ChangeMPValue(cost); }

static Ref<PlayerView> HeroView(const Entity& entity) {  // null: not a hero, or his view isn't bound yet
  const auto* const player = dynamic_cast<const Player*>(&entity);
  return player ? player->mPlayerView : nullptr;
}

void Entity::SendChangeHPView(int64_t deltaHP) {
  if (TypeEntity != ETypeEntity::Hero) return;
  constexpr int healingSound = 20012;
  if (deltaHP < 0 && Data_table) CSoundMgr::LPlaySound(Data_table->iBeHitSoundID);
  if (deltaHP > 0) CSoundMgr::LPlaySound(healingSound);
  X2MBridge::Post(
      LMEvent_HpValueChange{.View = HeroView(*this), .HpValue = int(HPValue()), .HpValueMax = int(HPMaxValue())});
  DispatchEvent(EntityEvent::HPChange, 0, {HPValue(), HPMaxValue(), DataEntity->GetHPPercent(), deltaHP});
}

void Entity::OnMaxHpChange(const std::string& eventString, int, const EventArgs& args) {
  if (eventString != EntityEvent::MaxHpChange || args.size() < 3) return;
  OnHpChange(args[0].As<int64_t>(), args[1].As<int64_t>(), args[2].As<int64_t>());
}
void Entity::OnHpChange(int64_t oldMax, int64_t newMax, int64_t hp) {
  X2MBridge::Post(LMEvent_EnityMaxHpChange{.View = EntView, .BeforeNum = oldMax, .AfterNum = newMax, .CurNum = hp});
}
void Entity::OnMaxMpChange(const std::string&, int, const EventArgs& args) {
  if (args.size() < 3) return;
  const int oldMax = int(args[0].As<int64_t>()), newMax = int(args[1].As<int64_t>());
  const int energy = int(args[2].As<int64_t>());
  X2MBridge::Send_LMEvent_MPValueChange(HeroView(*this), energy, newMax, newMax - oldMax);
}

bool Entity::GetCanHitted() const { return !DataEntity->GetInvincible(); }

CAttackedData Entity::GetHittedData() {
  CAttackedData data;
  if (GetCanHitted()) return OnHittedData(data);
  data.type = EAttackedType::eInvincible;
  return data;
}

// A bullet also makes monsters flinch while they prepare an attack, and so breaks it off. Heroes and bosses go on.
void Entity::SetHitted(const CAttackedData* data) {
  if (data && !data->GetPlayHitted()) return;
  const bool canFlinch = TypeEntity == ETypeEntity::Hero ? !IsBusy() : EnableHittedAni;
  if (canFlinch) Flinch();
}

// --- knock-back and magnets

// Heroes are never pushed. A boss stays at his place, but he can't walk for as long as others are pushed.
bool Entity::SetHittedBack(FP speed) {
  if (speed <= 0 || TypeEntity == ETypeEntity::Hero) return false;
  isPushed = true;
  BlockMove(BlockReason::KnockBack);
  HitBackCurIndex = 0;
  CurBackRatio = TypeEntity == ETypeEntity::Boss ? FP(0) : speed;
  return true;
}

void Entity::UpdateHittedBack() {
  if (!isPushed) return;
  if (++HitBackCurIndex > HitBackFrameCnt) {
    isPushed = false;
    ExtraBackRatio = 0;
    UnblockMove(BlockReason::KnockBack);
    return;
  }
  const TSVector step = (Position() - HittedSrcPos).Normalized() * LogicFrameDeltaFP * CurBackRatio;
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  const TSVector distanceFromWalls{1.2_fp, 0, 1.2_fp};  // nearer to the room's walls, the push stops
  if (room && room->IsPosInRoom(Position() + step, distanceFromWalls)) SelfMoveBy(step);
}

void Entity::BeDrag(TSVector destPos, FP speed) {
  SelfMoveBy((destPos - Position()).Normalized() * (LogicFrameDeltaFP * speed));
}
