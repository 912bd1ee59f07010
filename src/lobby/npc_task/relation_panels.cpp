// Two windows: a person of the town knows the player from now on, or likes him more than before.
#include <cmath>

#include "config/tables.h"
#include "config/tables/effects.h"
#include "config/tables/town.h"
#include "lobby/npc_task/npc_task_module.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "proto/zone.h"
#include "shell/app/sound_mgr.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/favour_bar.h"
#include "ui/widgets/ui_helpers.h"
#include "view/marl_game_view_mgr.h"
#include "view/role_model_ctrl.h"
#include "view/view_pools.h"

namespace {

class Relation_Panel : public CPanelBase {  // what both windows have in common
 protected:
  explicit Relation_Panel(PanelType id) : id(id) {}
  void OnInitialize() override {
    modelCtrl->viewType = ModelViewType::ShowByRenderTexture;
    modelCtrl->modelLocalScale = {140, 140, 140};
    BakcBtn->onClick = [id = id] { App_Panel::Instance().CloseWindow(id); };
  }
  void OnClose() override {
    EnableModelCamera(false);
    modelCtrl->Reset();
  }
  void ShowNextPerson(Records<TChangeItem>& people);  // takes the first person from this list, and shows his name
  void ShowModel(RoleModelCtrl::Callback onLoaded) {
    EnableModelCamera(true);
    modelCtrl->Initialize(Format("ModelPrefab/Npc/{0}_01", npc), std::move(onLoaded));
  }
  void EnableModelCamera(bool on) const {
    if (UIModelMgr* const models = UIModelMgr::Instance()) models->SetCameraActive(on, this);
  }

  static constexpr float sideways = -35;  // degrees
  int npc = 0;                            // the person; 0: the list was empty
  Ref<TNotifyNpcFavorChanage> change;     // his old and his new level; null: missing or damaged
  Child<RoleModelCtrl> modelCtrl{this, "modelCtrl"};
  Child<Text> TxtName{this, "TxtName"};
  Child<FavourBar> bar{this, "bar"};
  Child<CButtonVok> BakcBtn{this, "BakcBtn", "返回"};

 private:
  const PanelType id;
};

void Relation_Panel::ShowNextPerson(Records<TChangeItem>& people) {
  const auto person = people.empty() ? nullptr : people.front();
  if (person) people.erase(people.begin());
  npc = person ? int(person->iID) : 0;
  const auto row = CDTMgr::Instance().DT_NPC.GetItemByID(npc);
  TxtName->text = row ? row->sRoleName : "";
  change = nullptr;
  if (person && !person->vecExtData.empty()) {  // an encoded record
    const auto record = Make<TNotifyNpcFavorChanage>();
    try {
      record->ReadFrom({reinterpret_cast<const char*>(person->vecExtData.data()), person->vecExtData.size()});
      change = record;
    } catch (const Failure&) { ReportFailure("what somebody thinks of the player"); }
  }
  bar->GetNode().SetActive(bool(change));
}

// old name: NpcKnow_Panel
class NewAcquaintancePanel : public Relation_Panel {
 public:
  NewAcquaintancePanel() : Relation_Panel(PanelType::WindowID_NpcKnowPanel) {}

 private:
  void OnOpen() override {
    ShowNextPerson(NPCTask_Module::GetModule().GetModuleData().ChangeItem);
    modelCtrl->modelLocalPos = {-22, -11, 60};
    ShowModel([this](Node&) {
      constexpr Vector3 wayIn{0, 0, -180};
      constexpr float seconds = 2;
      modelCtrl->SetRotation(sideways);
      modelCtrl->SetRoleAnimation("Run");
      modelCtrl->SetModelMoveDelta(wayIn, seconds, [this] { modelCtrl->SetRoleAnimation("Idle"); });
    });
    constexpr int firstLevel = 1;
    if (change) bar->Show(npc, firstLevel, change->iFavorCount);
  }
};

// old name: NpcFavorUp_Panel
class FavourRisePanel : public Relation_Panel {
 public:
  FavourRisePanel() : Relation_Panel(PanelType::WindowID_NpcFavorUpPanel) {}

 private:
  void OnOpen() override;
  void OnClose() override;
  Routine GrowBar();
  static void PlayEffect(EffectHandle& handle, int effect, Node& place);

  Child<Node> TransRootProg{this, "TransRootProg"}, EffRoleFull{this, "EffRoleFull"};
  EffectHandle EffAdd, EffFull;  // at the end of the bar while it grows, and when it is full
};

void FavourRisePanel::OnOpen() {
  constexpr int knownSound = 20024, likedSound = 20025;
  EffRoleFull->SetActive(false);
  ShowNextPerson(NPCTask_Module::GetModule().GetModuleData().ChangeItemLv);
  const bool isFirstLevel = change && change->iCurLvl == 1;
  CSoundMgr::Instance().MPlaySound(isFirstLevel ? knownSound : likedSound);
  ShowModel([this](Node&) { modelCtrl->SetRotation(sideways); });
  modelCtrl->SetRoleAnimation("Idle");
  if (change) Run(GrowBar());
}

void FavourRisePanel::OnClose() {
  Relation_Panel::OnClose();
  EffAdd.Release();
  EffFull.Release();
}

// The bar grows from 0 until it is full, and then shows the person's new level and favour.
Routine FavourRisePanel::GrowBar() {
  constexpr int growingEffect = 5000000, fullEffect = 5000001;
  constexpr double growingSeconds = 2, fullSeconds = 0.6;
  const auto next = CDTMgr::Instance().DT_NPCLevel.GetItemByNpcIDAndLv(npc, change->iBefoLvl + 1);
  const int neededFavour = next ? next->iFavor : 0;  // fills the bar
  PlayEffect(EffAdd, growingEffect, *bar->TransDest);
  for (double passed = 0; passed < growingSeconds; passed += Time::Delta()) {
    const double progress = passed / growingSeconds;
    const double filledPart = progress > 0.9 ? 1 : progress;  // the bar is full before this step ends
    bar->Show(npc, change->iBefoLvl, int(std::ceil(filledPart * neededFavour)));
    co_await NextFrame();
  }
  EffAdd.Release();
  PlayEffect(EffFull, fullEffect, *TransRootProg);
  EffRoleFull->SetActive(true);
  co_await Seconds(fullSeconds);
  EffFull.Release();
  bar->Show(npc, change->iCurLvl, change->iFavorCount);
}

// Shows an effect at this place, until the handle is released.
void FavourRisePanel::PlayEffect(EffectHandle& handle, int effect, Node& place) {
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(effect);
  if (!row) return;
  const auto onLoaded = [setHandle = handle.NewCallback(), place = Weak(&place)](Weak<PoolLease> lease) {
    if (lease && place) {
      lease->GetNode().SetParent(place.Get());
      lease->GetNode().local = {};
    }
    setHandle(lease);
  };
  MarlGameViewMgr::Get().EffectCache().GetAsync(std::string(row->sPath), onLoaded);
}

}  // namespace

void RegisterRelations(Windows& windows) {
  windows.Add<NewAcquaintancePanel>("NpcKnow_Control", "Npc/NpcKnow_Panel");
  windows.Add<FavourRisePanel>("NpcFavorUp_Control", "Npc/NpcFavorUp_Panel");
}
