#include "battle/entity/player.h"

#include "battle/combat/entity_data.h"
#include "battle/combat/foods.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/entity/hero_walk.h"
#include "battle/entity/teammate_revive.h"
#include "battle/level/drop_chances.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/skill_comp.h"
#include "battle/skill/skill_offers.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/config_mgr.h"
#include "battle/world/frame_time.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "platform/text.h"
#include "shell/app/layers.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "shell/events/windows.h"
#include "shell/post.h"

Player::Player() { TypeEntity = ETypeEntity::Hero; }
Player::~Player() = default;

CBattleData& Player::BattleData() {
  if (!_BattleData) _BattleData = std::make_unique<CBattleData>(*this);
  return *_BattleData;
}

// --- life

void Player::OnBindComps() {
  Entity::OnBindComps();
  RegisterComp(MoveComp = Make<::MoveComp>());
  RegisterComp(WeaponComp = Make<CWeaponComp>());
  RegisterComp(SkillComp = Make<::SkillComp>());
  RegisterComp(FoodBuffComp = Make<::FoodBuffComp>());
}

void Player::OnBindPhysics(int id) {
  if (const CustomColliderData* const collider = ConfigMgr::Get().GetColliderData(IDType)) {
    BindPhysicsByCfg(id, *collider);
  } else {
    Entity::OnBindPhysics(id);
  }
  Body()->SetLayer(CLayerMgr::Player);
}

void Player::CallAwake() {
  Entity::CallAwake();
  DataEntity->InitExp();
  if (IsSelf) AddEvent(EntityEvent::LevelUp, {this, &Player::OnLevelUpEvent});
  AttackCtrl = Make<HeroAttackControl>();
  AttackCtrl->Init(*this);
  AttackCtrl->Start();
  DataEntity->ExcuteAttributes("AttackSpeed%", 5000);  // 50 %, which are 0.5 attacks more per second
  if (CMapMgr* const map = CMapMgr::Get()) {
    map->AddEvent(EntityEvent::BeKill, {this, &Player::OnBeKill});
    map->AddEvent(QVMapEvent::PassRoom, {this, &Player::OnPassRoom});
    map->AddEvent(EntityEvent::MonsterBeHit, {this, &Player::OnMonsterBeHitBeHit});
  }
  constexpr int soloRevives = 1002, invincibleAfterRevive = 1004;  // ids of global settings
  const auto& global = CDTMgr::Instance().DT_Global;
  m_ReviveCount = global.Number(soloRevives).value_or(0);
  invincibleTime = FP(global.Number(invincibleAfterRevive).value_or(0)) * 0.001_fp;
}

void Player::CallStart() {
  Entity::CallStart();
  MoveComp->AddActionPlayerMove({CMapMgr::Get(), &CMapMgr::OnPlayerMove});
  // Skills that his weapons and stars have brought aren't offered again. So the offers are drawn after these.
  if (IsSelf) CHeroSkillRandom::Instance().Init(*this);
}

void Player::CallDestroy() {
  if (IsSelf) RemoveEvent(EntityEvent::LevelUp, {this, &Player::OnLevelUpEvent});
  Entity::CallDestroy();
  CMapMgr* const map = CMapMgr::Get();
  if (map) {
    if (MoveComp) MoveComp->RemoveActionPlayerMove({map, &CMapMgr::OnPlayerMove});
    map->RemoveEvent(EntityEvent::BeKill, {this, &Player::OnBeKill});
    map->RemoveEvent(QVMapEvent::PassRoom, {this, &Player::OnPassRoom});
    map->RemoveEvent(EntityEvent::MonsterBeHit, {this, &Player::OnMonsterBeHitBeHit});
  }
  CHeroSkillRandom::Instance().DeInit(*this);
  contextButton.ReleaseAll();
  GameMgr::DispatchEvent(EntityEvent::PLAYER_DESTROYED, 0, {Ref<BaseEntity>(this)});
}

void Player::ReleaseRefs() {
  OptTarget = nullptr;
  fellTarget = nullptr;
  ReviveComp = nullptr;
  Entity::ReleaseRefs();
}

void Player::OnBindView() {
  Entity::OnBindView();
  X2MBridge::Post(LMEvent_SetAniObj{.EntSelf = Ref<Entity>(this), .View = AnimComp});
  // In the town, he goes to his first place now.
  if (IsSelf && !BattleContext::Get().InBattle()) CMapMgr::Get()->ResetPlayerPos({});
}

void Player::ClearView() {
  Entity::ClearView();
  mPlayerView = nullptr;
}

void Player::FrameTick() {
  const Ref<Player> keep(this);  // this frame may dispose the hero
  IsMovedBySkill = false;
  Entity::FrameTick();
  if (IsDisposed() || !AnimInitOver) return;
  DelayEarlyPress();
  timeMustFollow = Max(timeMustFollow - LogicFrameDelta, 0);  // ms: see ForceSelfViewFollowEnt()
  if (mWorldMgr->PauseAction() || IsDead()) return WeaponComp->ExitAttack(WeaponComp->GetCurWeaponData().Get());

  // --- fire, for the attack that runs. isInputFire: pressed in this frame. IsTriggerFire(): pressed or held
  if (Input.isInputFire) DispatchEvent(EntityEvent::SingleAttack, 0);  // a combo goes on
  if (IsTriggerFire()) DispatchEvent(EntityEvent::TrigAttack, 0);      // shots go on
  if (!AllowMove()) return;

  // --- action buttons, by their number from 1 on. 0: none was pressed
  if (Input.skillId > 0 && !IsDizzy()) SkillComp->TriggerSkill(Input.skillId - 1);

  // --- a new attack. Each press starts one. While fire is held, the animation state of the attack shoots on by itself,
  // and the next attack starts when that state has ended
  const auto weapon = WeaponComp->GetCurWeaponData();  // a button may just have changed it
  WeaponComp->OnLongPress(weapon.Get(), Input.isLongPress && !IsDizzy());
  if (Input.isInputFire || (!AnimComp->IsAttacking() && IsTriggerFire())) {
    if (!IsDizzy()) WeaponComp->Attack();
    isPrevAttack = true;
  } else if (isPrevAttack && !IsTriggerFire()) {
    WeaponComp->ExitAttack(weapon.Get());
    isPrevAttack = false;
  }
  if (DataEntity->NeedUpdateRecoveShield() && !IsDead()) DataEntity->UpdateRecoveShield(LogicFrameDelta);
}

// The level has moved the own hero. His view shows his real place for 3 s, even if he walks.
void Player::ForceSelfViewFollowEnt() {
  constexpr int durationMs = 3000;
  timeMustFollow = durationMs;
  SetSelfViewFollowEnt(true);
}

void Player::SetSelfViewFollowEnt(bool follow) {
  isSelfViewCanFollowEnt = follow || IsViewMustFollowEnt();
  mWorldMgr->ViewUpdates.SetChanged();  // the view learns it even if no logic frame follows
}

void Player::ExcludeSkillInRandList(int skillid) { CHeroSkillRandom::Instance().ExcludeSkillInRandList(skillid); }

// --- the context button

void Player::SetSkillBtnState(SkillBtnState nState) {
  skill1BtnState = nState;
  if (IsSelf) X2MBridge::Post(LMEvent_SkillBtnChangeState{.state = nState});
}

// --- input

// A charged weapon attacks when fire is released. If the player presses again before a logic frame has seen that, this
// frame counts as the release, and the next one as the press.
void Player::DelayEarlyPress() {
  if (std::exchange(isPressDelayed, false)) {
    Input.isInputFire = true;
    Input.touchState = int(InputUIEventType::PressDown);
  } else if (Input.isInputFire && AnimComp->AniFSMMachine->IsCumulating()) {
    isPressDelayed = true;
    Input.isInputFire = Input.isLongPress = false;
    Input.touchState = int(InputUIEventType::None);
  }
}

bool Player::IsTriggerFire() const { return Input.isInputFire || Input.isLongPress || Input.IsPressedDown(); }

MoveDirType Player::GetMoveDir() {
  if (!Input.IsMove()) return MoveDirType::None;
  const Entity* const target = AttackTarget();
  if (!target) return MoveDirType::Foward;
  const TSVector2 stick = Input.inputDir.Normalized();
  const TSVector toTarget = (target->Position() - Position()).Normalized();
  const bool goesAway = TSVector{stick.x, 0, stick.y}.Dot(toTarget) <= 0;
  return goesAway ? MoveDirType::Back : MoveDirType::Foward;
}

std::string Player::GetMoveAttackStateName() {
  const auto weapon = WeaponComp->GetCurWeaponData();
  const bool hasGun = weapon && weapon->WpType == WeaponType::Gun;
  const MoveDirType direction = GetMoveDir();
  if (direction == MoveDirType::None) {  // he stands
    if (!IsContinusAttackState) return "Idle";
    return hasGun ? "AttackPrev" : "Skill";
  }
  const std::string prefix = direction == MoveDirType::Back ? "Back" : "Foward";
  if (!hasGun || WeaponComp->IsInHandMode()) return prefix + "Skill";
  return prefix + (weapon->IsCumulateWeapon() ? "Cumulate" : "AttackPrev");
}

// A free place of the bag for an item of this sort. 0: the first place, or none is free.
int Player::PropPos(int sortType, const std::map<int, int>& takenPlaces) {
  constexpr int bagID = 110101;
  constexpr int sortsForFirstPlaces = 4, firstPlaces = 6;  // sorts from 4 on can't be in the first 6 places
  const auto row = CDTMgr::Instance().Dt_Box_Bag.GetItemByID(bagID);
  for (int place = sortType < sortsForFirstPlaces ? 0 : firstPlaces; row && place < row->iMaxBox; ++place) {
    if (!takenPlaces.contains(place)) return place;
  }
  return 0;
}

// --- changes that one device has decided earlier. They come back with a frame's input, and now happen on all devices
// of the team

void Player::SyncFrameDataItem(const TPlayerInputData* inputData) {
  const auto* const item = inputData ? inputData->oprateItems.Get() : nullptr;
  if (!item || item->nItemID == 0) return;
  CBattleData& run = BattleData();
  run.OnItemConfirmed(*item);
  constexpr bool fromFrame = true;  // the change happens now
  const PropData moved{.Numebr = item->nItemCount,
                       .Locaposint = item->nPos,
                       .IiD = item->nItemID,
                       .Wear = item->nWear,
                       .UID = item->lUid};
  if (!item->bAdd) return run.RemoveItem(moved, fromFrame);
  switch (item->nItemID) {
    case NoItem::Gold: return run.PickGold(item->nItemCount, fromFrame);
    case NoItem::Mana: return run.PickMp(item->nItemCount, fromFrame);
    case NoItem::Experience: return run.PickExp(item->nItemCount, fromFrame);
    default: return run.AddItem(moved, fromFrame);
  }
}

void Player::SyncFrameDataSkill(const TPlayerInputData* inputData) {
  const auto* const skill = inputData ? inputData->oprateSkills.Get() : nullptr;
  if (!skill || skill->nSkillID == 0) return;
  if (skill->bAdd) {
    AddPassiveSkill(skill->nSkillID);
  } else {
    RemovePassiveSkill(skill->nSkillID);
  }
}

void Player::SyncFrameDataBuff(const TPlayerInputData* inputData) {
  const auto* const buff = inputData ? inputData->oprateBuffs.Get() : nullptr;
  if (!buff || buff->nBuffId == 0) return;
  if (buff->bAdd) {
    mWorldMgr->SendBuff(this, buff->nBuffId);
  } else {
    RemoveBuff(buff->nBuffId);
  }
}

void Player::SyncFrameDataAttr(const TPlayerInputData* inputData) {
  const auto* const change = inputData ? inputData->oprateAttrs.Get() : nullptr;
  if (!change || change->iPropValue == 0) return;
  const std::string name = CDTMgr::Instance().DT_Attribute.GetAttrNameByID(change->PropName);
  constexpr int subtract = 2;
  const char* const sign = change->oper == subtract ? "-" : "+";
  const double value = change->iPropValue / 1000.0;                        // from thousandths
  DataEntity->ExcuteAttributes(Format("{0} {1} {2}", name, sign, value));  // such as "Attack + 1.5"
}
