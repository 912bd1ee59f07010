#include "battle/entity/context_button.h"

#include "battle/entity/player.h"
#include "battle/entity/teammate_revive.h"
#include "battle/objects/pickups.h"
#include "battle/objects/portal.h"
#include "battle/objects/trees_and_ores.h"
#include "battle/skill/skill_comp.h"
#include "battle/town/people.h"
#include "battle/town/town_run.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_run.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/reports.h"
#include "shell/events/windows.h"
#include "shell/post.h"

ContextThing::~ContextThing() {  // after its end it only has to be forgotten
  if (!served) return;
  ContextButton& button = served->Button;
  std::erase(button.things, this);
  if (button.holder == this) button.holder = nullptr;
}

void ContextThing::Serve(Player& hero, bool reached) {
  if (served && served.Get() != &hero) return;
  if (!reached || hero.IsDead()) return Withdraw();
  if (!served) {
    served = Ref<Player>(&hero);
    hero.Button.things.push_back(this);
  }
  hero.Button.Choose();
}

void ContextThing::Withdraw() {
  if (!served) return;
  const auto hero = std::exchange(served, nullptr);
  std::erase(hero->Button.things, this);
  hero->Button.Choose();
}

// At a friend's everything is the friend's.
static bool IsVisit() { return BattleRun::Get().InTown() && TownRun::Get().visitsFriend; }

void ContextButton::Choose() {
  ContextThing* nearest = nullptr;
  FP least;
  const bool isVisit = IsVisit();
  for (ContextThing* const thing : things) {
    if (isVisit || !thing->WantsButton()) continue;
    const FP distance = thing->Thing().Position().DistanceTo(hero.Position());
    if (nearest && distance >= least) continue;
    nearest = thing;
    least = distance;
  }
  if (nearest == holder) return;
  if (ContextThing* const before = std::exchange(holder, nearest)) before->OnButton(hero, false);
  hero.OptTarget = holder ? Ref(&holder->Thing()) : nullptr;
  const SkillBtnState use = holder ? holder->Use() : SkillBtnState::eNull;
  if (hero.GetSkillBtnState() != use) hero.SetSkillBtnState(use);
  if (hero.IsSelf) {
    X2MBridge::Post(holder ? LMEvent_ButtonHolder{.entityID = holder->Thing().ID, .configID = holder->Thing().IDType}
                           : LMEvent_ButtonHolder());
  }
  if (holder) holder->OnButton(hero, true);
}

void ContextButton::WithdrawAll() {
  while (!things.empty()) things.back()->Withdraw();
}

// --- a press

void SkillComp::OnContextButton(Player& player) {
  player.ResumeVisible();
  if (IsVisit()) return player.Button.Choose();
  const SkillBtnState button = player.GetSkillBtnState();
  if (button == SkillBtnState::eNull) return;
  CSoundMgr::LPlaySound(10001);
  const Ref<BaseEntity> target = player.OptTarget;
  switch (button) {
    case SkillBtnState::ePick:
      if (!target) return;
      if (player.WeaponComp->IsWeasponReplacing) {
        if (player.IsSelf) player.WeaponComp->ShowCannotPickTip();
      } else if (auto* const pickup = dynamic_cast<OfferedPickup*>(target.Get())) {
        pickup->SetOprate(player);
      }
      return;
    case SkillBtnState::eFell: {
      const int error = player.IsCanHitBreak();
      if (error == 0) return player.FellDown();
      auto* const tree = dynamic_cast<CRoomObjGoodEntityBreakBase*>(target.Get());
      if (!tree) return;
      X2MBridge::Send_LMEvent_SkillBtnPressTick(1, error, tree->ID, player.IsSelf);
      return tree->Withdraw();  // and offers itself again at his next step
    }
    case SkillBtnState::eTalk:
      if (auto* const object = dynamic_cast<CPlayerOprateEntityBase*>(target.Get())) {
        object->TriggerOprate(player);
        if (object->SetNullOnOprate) object->Withdraw();  // and offers itself again at his next step
      }
      if (auto* const npc = dynamic_cast<NPCEntity*>(target.Get())) npc->OnPress(player);
      if (auto* const mate = dynamic_cast<Player*>(target.Get()); mate && mate->ReviveComp) {
        mate->ReviveComp->TriggerOprate(player);
      }
      return;
    case SkillBtnState::ePortal: {
      const BattleRun& run = BattleRun::Get();
      if (run.isGuided && run.guideStep == EBattleGuideStep::EGuide_Finish) {
        X2MBridge::Post(LMEvent_BattleGuideStep{.guideStep = EBattleGuideStep::EGuide_Finish, .curSubStep = 3});
        CMapMgr::Get()->TutorialEnds = true;
      }
      if (auto* const portal = dynamic_cast<CRoomObjGoodEntity10501*>(target.Get())) {
        portal->OnTranslate(player);
        portal->Withdraw();
      }
      return;
    }
    default: return;  // the animals of the pasture and the ranch are the town's business
  }
}
