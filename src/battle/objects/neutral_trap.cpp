/*
 * Gives a fighting trap its layer, its walk and attack controls and its view, then ticks it until
 * it dies. Death starts two timers: one drops the goods and disposes the trap, the other
 * dispatches NeutralTrapDead. Both hold a reference, so the trap outlives its removal until they
 * have run.
 */
#include "battle/objects/neutral_trap.h"

#include "battle/entity/animator.h"
#include "battle/entity/attack_control.h"
#include "battle/entity/walk_ctrl.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/game_mgr.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "core/log/diagnostic.h"
#include "shell/app/common_function.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"
#include "view/entity_views.h"

void NeutralTrapEntity::OnBindPhysics(int id) {
  AIEntity::OnBindPhysics(id);
  GoLogic->SetLayer(CLayerMgr::Monster);
}

// Init() hands each control its trap, and the attack control needs it before Start().
void NeutralTrapEntity::CallAwake() {
  AIEntity::CallAwake();
  WalkCtrl = Make<CWalkCtrl>();
  WalkCtrl->Init(*this);
  AttackCtrl = Make<AttackControl>();
  AttackCtrl->Init(*this);
  AttackCtrl->Start();
  m_SoldierData = CDTMgr::Instance().DT_Soldier_Soldier.GetItemByID(IDType);
}

// The animation event needs the mask, which only a NeutralTrapView has. With no view, or one of
// another class, this logs an error and posts nothing.
void NeutralTrapEntity::OnBindView() {
  AIEntity::OnBindView();
  const auto* const view = dynamic_cast<NeutralTrapView*>(BaseEntView.Get());
  if (!view) {
    const std::string type = BaseEntView ? ClassName(typeid(*BaseEntView.Get())) : "";
    return Diagnostic::Error("[NeutralTrapEntity]类型转换错误 type:{0}", type);
  }
  X2MBridge::Post(LMEvent_SetAniObj{.EntSelf = Ref<Entity>(this), .View = AnimComp, .Mask = view->Mask});
}

void NeutralTrapEntity::FrameTick() {
  // If the tick removes the trap, this reference keeps the object alive until the method returns.
  const Ref<NeutralTrapEntity> keep(this);
  TickAndMove();
}

void NeutralTrapEntity::OnDead() {
  AIEntity::OnDead();
  const Ref<NeutralTrapEntity> self(this);
  mTimerSys->AddDelayToTrrgger(
      [self](FP) {
        if (self->IsDisposed()) return;  // its map has ended meanwhile
        self->DropLocal();
        self->DisposeAI();
        self->NeedDisposeLogic = true;
        self->StopTheDoor = false;
        if (self->Data_table) CSoundMgr::LPlaySound(self->Data_table->iDeadSoundID);
        // This has to come before DisposeAll(), because the effect is placed at the trap's
        // position.
        self->ShowDeadEffect();
        self->DisposeAll();
      },
      deadDelay);
  const CMapMgr& map = *CMapMgr::Get();
  mTimerSys->AddDelayToTrrgger(
      [self, index = map.CurMapIndex](FP) {
        // The index was taken at the death. If the heroes change maps within these 2 s, the new
        // map gets no event about a trap of the old one.
        if (CMapMgr::Get()->CurMapIndex == index)
          GameMgr::DispatchEvent(EntityEvent::NeutralTrapDead, 0, {Ref<BaseEntity>(self)});
      },
      2);
}

void NeutralTrapEntity::ShowDeadEffect() {
  const auto effect = Data_table ? mWorldMgr->CreatePureEffect(Data_table->iDeadEffectID, Position(), this) : nullptr;
  if (!effect) return;
  effect->SetScale(TSVector::one);
  effect->SetActive(true);
}
