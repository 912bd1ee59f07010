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
#include "shell/app/sound_mgr.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "shell/post.h"

// --- a hit

// The account of the player who gets the hit's credit. His hero's summoned helpers count for him. 0: nobody.
static int64_t CreditedPlayer(BaseEntity* source) {
  const auto* entity = dynamic_cast<const Entity*>(source);
  if (entity && entity->TypeEntity == ETypeEntity::Assist) entity = entity->CallerEntity.Get();
  const auto* const player = dynamic_cast<const Player*>(entity);
  return player ? player->PlayerUinID : 0;
}

void Entity::BeHit(const HpChange& hit) {
  // --- does it count?
  const Ref<BaseEntity> source(hit.src ? hit.src->Entity() : nullptr);
  const int sourceID = source ? source->ID : 0;
  CMapMgr* const map = CMapMgr::Get();
  const bool hero = TypeEntity == ETypeEntity::Hero, trap = TypeEntity == ETypeEntity::NeutralTrap;
  // Some skills give a hero energy or HP for each hit on a monster, even if the hit has no effect.
  if (IsMonster() && map) map->DispatchEvent(EntityEvent::MonsterBeHit, 0, {Ref<BaseEntity>(this), sourceID});
  if (hit.bNeedFight && !hero && !trap) {
    const CRoomInstance* const room = map ? map->GetCurRoomInstance() : nullptr;
    if (!room || room->RoomState() != ERoomState::eFight) return;
  }
  if (IsDead() || IsDisposed()) return;

  // --- how much damage is left? Below 0, the hit heals
  int damage = hit.num;
  if (hero && (BattleContext::Get().mHeroDamageReduct || IsInvincible)) damage = 0;
  if (IsMonster() && BattleContext::Get().mMonsterDamageReduct) damage = 0;
  if (!hero && BattleContext::Get().mHackAttack) damage = 999999;  // the debug tool: each hit kills

  if (hero && DataEntity->recoveShield) DataEntity->recoveShield->Reset();  // his shield waits again before it grows
  if (hit.num >= 0 && !GetCanHitted()) return;                              // an invincible entity can still be healed
  if (trap) damage = 1;  // the HP of a trap are the number of hits that it stands
  const FP more = DataEntity->attribute->BeHitAddPercent.Value();
  if (damage >= 1 && DataEntity->CurOverShieldNum >= 1) {  // the over-shield takes this hit
    if (--DataEntity->CurOverShieldNum == 0) AddOverShieldEffect(false);
    AddOverShieldEndEffect();
    damage = 0;
  } else if (damage >= 1 && more > 0) {  // in 128 bits: hits that kill at once are near the largest int
    damage = int(std::min<Int128>(Int128(damage) * (1 + more).raw >> 32, std::numeric_limits<int>::max()));
  }
  const int reduced = DataEntity->ChangeDecreaseHurt(damage);
  const int lost = reduced >= 1 ? DataEntity->ChangeShieldValue(reduced, false) : reduced;

  // --- HP, and the number over the entity's head
  const int64_t before = HPValue(), max = HPMaxValue();
  int64_t after = before - lost, shown = -int64_t(lost);
  if (after > max) {
    OnOverHp();
    after = max;
  } else if (after < 0) {
    shown -= after;  // only what the entity still had
    after = 0;
  }
  SetHPValue(after);
  SendChangeHPView(after - before);
  X2MBridge::Post(LMEvent_EnityBeHit{.View = EntView,
                                     .Num = int(shown),
                                     .HP = int(HPValue()),
                                     .MaxHP = int(HPMaxValue()),
                                     .SrcGo = Ref<LogicGo>(hit.src),
                                     .AtkType = hit.atkType,
                                     .PlayerUin = CreditedPlayer(source.Get())});
  if (lost < 0) return;  // healed

  // --- flinch, death, push
  OnBeHit();
  if (EnableHittedAni && !IsBusy()) Flinch();
  if (HPValue() <= 0 && !IsDead() && !(WeaponComp && WeaponComp->LimitDead())) ExcuteDead(hit.src);
  HittedSrc = source;  // also if the entity is dead now
  if (!source) return;
  ExtraBackRatio = hit.backRatio;
  lastHittedTime = mWorldMgr->CurTime();
  HittedSrcPos = source->Position();
  SetHittedBack();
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

void Entity::BeHitAdd(HpChange change) {
  if (change.num > 0) change.bNeedFight = false;                         // monsters can be healed without a fight
  change.num = -std::max(change.num, -std::numeric_limits<int>::max());  // the lowest int has no opposite
  BeHit(change);
}

void Entity::OnBeHit() { DispatchPassiveSkillEvent(NameOf(PassiveSkillEventType::BeHit)); }

void Entity::ChangeHP(int64_t value) {
  const int64_t wanted = HPValue() - value;
  if (wanted > HPMaxValue()) OnOverHp();
  SetHPValue(std::clamp<int64_t>(wanted, 0, std::max<int64_t>(HPMaxValue(), 0)));
  SendChangeHPView(-value);
}
void Entity::ChangeMP(int64_t value) { DataEntity->ChangeMPValue(value); }

static Ref<PlayerView> HeroView(const Entity& entity) {
  const auto* const player = dynamic_cast<const Player*>(&entity);
  return player ? player->mPlayerView : nullptr;
}

void Entity::SendChangeHPView(int64_t deltaHP) {
  if (TypeEntity != ETypeEntity::Hero) return;
  constexpr int healed = 20012;  // sound
  if (deltaHP < 0 && Data_table) CSoundMgr::LPlaySound(Data_table->iBeHitSoundID);
  if (deltaHP > 0) CSoundMgr::LPlaySound(healed);
  X2MBridge::Post(
      LMEvent_HpValueChange{.View = HeroView(*this), .HpValue = int(HPValue()), .HpValueMax = int(HPMaxValue())});
  DispatchEvent(EntityEvent::HPChange, 0, {HPValue(), HPMaxValue(), DataEntity->GetHPPercent(), deltaHP});
}

void Entity::OnMaxHpChange(const std::string& eventString, int, const EventArgs& args) {
  if (eventString != EntityEvent::MaxHpChange || args.size() < 3) return;
  OnHpChange(args[0].As<int64_t>(), args[1].As<int64_t>(), args[2].As<int64_t>());
}
void Entity::OnHpChange(int64_t before, int64_t after, int64_t current) {
  X2MBridge::Post(LMEvent_EnityMaxHpChange{.View = EntView, .BeforeNum = before, .AfterNum = after, .CurNum = current});
}
void Entity::OnMaxMpChange(const std::string&, int, const EventArgs& args) {
  if (args.size() < 3) return;
  const int before = int(args[0].As<int64_t>()), after = int(args[1].As<int64_t>()),
            current = int(args[2].As<int64_t>());
  X2MBridge::Send_LMEvent_MPValueChange(HeroView(*this), current, after, after - before);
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
  if (TypeEntity == ETypeEntity::Hero ? !IsBusy() : EnableHittedAni) Flinch();
}

// --- knock-back and magnets

// Heroes are never pushed. A boss stays at his place, but he can't walk for as long as others are pushed.
bool Entity::SetHittedBack(FP backRatio) {
  if (backRatio <= 0) return false;
  const bool hero = TypeEntity == ETypeEntity::Hero;
  isPushed = !hero;
  BlockMove(BlockReason::KnockBack, isPushed);
  HitBackCurIndex = 0;
  CurBackRatio = TypeEntity == ETypeEntity::Boss ? FP(0) : backRatio;
  return true;
}

void Entity::UpdateHittedBack() {
  if (!isPushed) return;
  if (++HitBackCurIndex > HitBackFrameCnt) {
    isPushed = false;
    ExtraBackRatio = 0;
    BlockMove(BlockReason::KnockBack, false);
    return;
  }
  const TSVector step = (Position() - HittedSrcPos).Normalized() * LogicFrameDeltaFP * CurBackRatio;
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  const TSVector fromWalls{1.2_fp, 0, 1.2_fp};  // the push ends there
  if (room && room->IsPosInRoom(Position() + step, fromWalls)) SelfMoveBy(step);
}

void Entity::BeDrag(TSVector destPos, FP magneticFactor) {
  SelfMoveBy((destPos - Position()).Normalized() * (LogicFrameDeltaFP * magneticFactor));
}
