/*
 * Gives an entity its behaviour tree and the parts that turn the tree's wishes into steps and
 * attacks. CallAwake() builds them, FrameTick() decides by pause and room whether the tree runs,
 * and TickAndMove() follows it with the push, the walk and the attack. The tree may dispose its
 * own entity in the middle of a frame, so the ticks run under a held reference and check
 * IsDisposed() before they go on. DisposeAI() drops the tree and both managers and reports to the
 * summoner, for which m_Parent still has to be set.
 */
#include "battle/entity/ai_entity.h"

#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/patterns/summons.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_walk.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/config_mgr.h"
#include "battle/world/frame_time.h"
#include "battle/world/game_mgr.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

AIEntity::AIEntity() = default;
AIEntity::~AIEntity() = default;

void AIEntity::SetParent(Entity* parent) { m_Parent = Ref<Entity>(parent); }

void AIEntity::CallAwake() {
  Entity::CallAwake();
  GameMgr::AddEvent(QVMapEvent::CreateRoomOver, {this, &AIEntity::OnMapCreate});
  CallManager = Make<::CallManager>(*this);
  DivideManager = Make<::DivideManager>(*this);
  // Create() may yield no tree for this IDType. FrameTick() then stops after the base tick, and
  // IsAttack() counts such a monster as hostile.
  BehaviorTree = AIBehaviorTree_entity::Create(IDType);
  if (BehaviorTree) BehaviorTree->Initialize(*this);
  // The map may not exist yet. RoomIndex then keeps its -1, and OnMapCreate() tries again.
  SetRoomIndex();
  WalkCtrl = Make<CWalkCtrl>();
  WalkCtrl->Init(*this);
  AttackCtrl = Make<AttackControl>();
  AttackCtrl->Init(*this);
  AttackCtrl->Start();
  m_SoldierData = CDTMgr::Instance().DT_Soldier_Soldier.GetItemByID(IDType);
}

void AIEntity::OnBindView() {
  Entity::OnBindView();
  if (EntView) X2MBridge::Post(LMEvent_SetAniObj{.EntSelf = Ref<Entity>(this), .View = AnimComp});
}

void AIEntity::OnMapCreate(const std::string&, int, const EventArgs&) { SetRoomIndex(); }

void AIEntity::SetRoomIndex() {
  const CMapMgr* const map = CMapMgr::Get();
  const CRoomInstance* const room = map ? map->GetEntityRoomInstance(this) : nullptr;
  if (room) RoomIndex = room->index;
}

// Monsters act only in the current room, and while it fights. Pasture creatures also act without a fight. Helpers,
// townspeople and traps act wherever they are.
void AIEntity::FrameTick() {
  const Ref<AIEntity> keep(this);  // this frame may dispose the entity
  Entity::FrameTick();
  // A reference of its own, because the tick below can end in DisposeAI(), which empties
  // BehaviorTree while the tree is still running.
  const auto tree = BehaviorTree;
  if (IsDisposed() || mWorldMgr->PauseAction() || !tree) return;
  if (!IsMonster()) {
    tree->SetIsUpdate(true);
    return tree->FrameTick(LogicFrameDeltaFP);
  }
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  const bool isInCurrentRoom = room && room->index == RoomIndex;
  if (isInCurrentRoom) {
    const bool mayAct = tree->ActsInPeace() || room->RoomState() == ERoomState::eFight;
    // Without a fight the tree still gets its tick, but with updating switched off.
    tree->SetIsUpdate(mayAct);
    return tree->FrameTick(LogicFrameDeltaFP);
  }
  if (tree->IsUpdate()) tree->Deactivate();
}

bool AIEntity::TickAndMove() {
  if (!AnimInitOver) return false;
  // Named with its class to bypass the override: MonsterEntity::FrameTick() calls TickAndMove(),
  // so a virtual call would never end.
  AIEntity::FrameTick();
  if (IsDisposed()) return false;
  if (IsDead()) {
    if (std::exchange(removeBodyNextTick, false)) DisposeLogicGo();
    return false;
  }
  UpdateHittedBack();
  WalkCtrl->UpdateProgress();
  AttackCtrl->UpdateProgress();
  return true;
}

void AIEntity::RangelandAnimalFrameTick() {
  const Ref<AIEntity> keep(this);
  Entity::FrameTick();
  if (const auto tree = BehaviorTree; tree && !IsDisposed()) tree->FrameTick(LogicFrameDeltaFP);
}

void AIEntity::DisposeAI() {
  if (!std::exchange(CallManager, nullptr)) return;  // already done, or CallAwake() never ran
  DivideManager = nullptr;
  // The member is empty before Terminate() runs, so whatever that calls finds no tree, and a
  // nested DisposeAI() returns at its first line.
  if (const auto tree = std::exchange(BehaviorTree, nullptr)) tree->Terminate();
  const auto* const summoner = dynamic_cast<AIEntity*>(m_Parent.Get());
  constexpr int count = 1;
  // A summoner that was disposed first has no CallManager left, and nothing is counted.
  if (summoner && summoner->CallManager) summoner->CallManager->Die(IDType, count);
}

void AIEntity::CallDestroy() {
  GameMgr::RemoveEvent(QVMapEvent::CreateRoomOver, {this, &AIEntity::OnMapCreate});
  Entity::CallDestroy();
  DisposeAI();
}

void AIEntity::ReleaseRefs() {
  m_Parent = nullptr;
  Entity::ReleaseRefs();
}

// Takes this weapon, and starts one attack on the target. The old names for this are
// CAttackBase, CAttack and CAtkDataMgr.
void AIEntity::UpdateAttackManager(int idWeapon, bool needRotate) {
  const Entity* const target = AttackTarget();
  if (!target) return;
  ChangeWeapon(idWeapon);
  FP angle = transform->GetAngle();
  if (needRotate) {
    TSVector toTarget = target->Position() - Position();
    // Height is left out, so a target on a ledge gives the same angle as one on the ground below
    // it.
    toTarget.y = 0;
    angle = MathUtils::getAngle(toTarget.Normalized());
  }
  AttackCtrl->OnMoveStart({.name = "AttackJoy", .angle = angle});
}

void AIEntity::BindBody(int id, FP defaultRadius, int layer) {
  if (const CustomColliderData* const collider = ConfigMgr::Get().GetColliderData(IDType)) {
    BindPhysicsByCfg(id, *collider);
  } else {
    constexpr int defaultLength = 3;
    OnCreatePhxCapsule(id, defaultLength, defaultRadius);
  }
  if (Body()) Body()->SetLayer(layer);
}

// --- monsters

MonsterEntity::MonsterEntity() { TypeEntity = ETypeEntity::Monster; }
MonsterEntity::~MonsterEntity() = default;

void MonsterEntity::OnBindPhysics(int id) {
  constexpr FP defaultRadius = 0.8_fp;
  BindBody(id, defaultRadius, CLayerMgr::Monster);
}

// The kind of entity has to be right before the view is bound, since the main thread reads it then.
void MonsterEntity::OnBeforeBindView() {
  IsBoss = CMapMgr::IsBoss(IDType);
  if (IsBoss) TypeEntity = ETypeEntity::Boss;
}

void MonsterEntity::FrameTick() {
  const Ref<MonsterEntity> keep(this);  // this frame may dispose the monster
  // The effect follows after the step, so it gets this frame's position. Once the monster is dead
  // or disposed, the effect is no longer moved.
  if (TickAndMove() && IsCrazy && crazyEff) crazyEff->SetPosition(Position());
}

bool MonsterEntity::IsAttack() const { return !BehaviorTree || BehaviorTree->IsHostile(); }

void MonsterEntity::ReleaseRefs() {
  crazyEff = nullptr;
  AIEntity::ReleaseRefs();
}
