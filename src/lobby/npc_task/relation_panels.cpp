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

class Relation_Panel : public CPanelBase {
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
  void ShowNextPerson(Records<TChangeItem>& waiting);  // takes the next person from this list, and shows his name
  void ShowModel(RoleModelCtrl::Callback loaded) {
    EnableModelCamera(true);
    modelCtrl->Initialize(Format("ModelPrefab/Npc/{0}_01", npc), std::move(loaded));
  }
  void EnableModelCamera(bool on) const {
    if (UIModelMgr* const models = UIModelMgr::Instance()) models->SetCameraActive(on, this);
  }

  static constexpr float sideways = -35;  // degrees
  int npc = 0;
  Ref<TNotifyNpcFavorChanage> change;  // the old and the new level; null: missing or damaged
  Child<RoleModelCtrl> modelCtrl{this, "modelCtrl"};
  Child<Text> TxtName{this, "TxtName"};
  Child<FavourBar> bar{this, "own:bar"};
  Child<CButtonVok> BakcBtn{this, "BakcBtn", "返回"};

 private:
  const PanelType id;
};

void Relation_Panel::ShowNextPerson(Records<TChangeItem>& waiting) {
  const auto news = waiting.empty() ? nullptr : waiting.front();
  if (news) waiting.erase(waiting.begin());
  npc = news ? int(news->iID) : 0;
  const auto row = CDTMgr::Instance().DT_NPC.GetItemByID(npc);
  TxtName->text = row ? row->sRoleName : "";
  change = nullptr;
  if (news && !news->vecExtData.empty()) {
    const auto told = Make<TNotifyNpcFavorChanage>();
    try {
      told->ReadFrom({reinterpret_cast<const char*>(news->vecExtData.data()), news->vecExtData.size()});
      change = told;
    } catch (const Failure&) { ReportFailure("what somebody thinks of the player"); }
  }
  bar->GetNode().SetActive(bool(change));
}

class NpcKnow_Panel : public Relation_Panel {
 public:
  NpcKnow_Panel() : Relation_Panel(PanelType::WindowID_NpcKnowPanel) {}

 private:
  void OnOpen() override {
    ShowNextPerson(NPCTask_Module::GetModule().GetModuleData().ChangeItem);
    modelCtrl->modelLocalPos = {-22, -11, 60};
    ShowModel([this](Node&) {  // walks in
      modelCtrl->SetRotation(sideways);
      modelCtrl->SetRoleAnimation("Run");
      modelCtrl->SetModelMoveDelta({0, 0, -180}, 2, [this] { modelCtrl->SetRoleAnimation("Idle"); });
    });
    if (change) bar->Show(npc, 1, change->iFavorCount);
  }
};

class NpcFavorUp_Panel : public Relation_Panel {
 public:
  NpcFavorUp_Panel() : Relation_Panel(PanelType::WindowID_NpcFavorUpPanel) {}

 private:
  void OnOpen() override;
  void OnClose() override;
  Routine Grow();
  static void Play(EffectHandle& held, int effect, Node& place);

  Child<Node> TransRootProg{this, "TransRootProg"}, EffRoleFull{this, "EffRoleFull"};
  EffectHandle EffAdd, EffFull;
};

void NpcFavorUp_Panel::OnOpen() {
  constexpr int known = 20024, liked = 20025;
  EffRoleFull->SetActive(false);
  ShowNextPerson(NPCTask_Module::GetModule().GetModuleData().ChangeItemLv);
  CSoundMgr::Instance().MPlaySound(change && change->iCurLvl == 1 ? known : liked);
  ShowModel([this](Node&) { modelCtrl->SetRotation(sideways); });
  modelCtrl->SetRoleAnimation("Idle");
  if (change) Run(Grow());
}

void NpcFavorUp_Panel::OnClose() {
  Relation_Panel::OnClose();
  EffAdd.Release();
  EffFull.Release();
}

// The bar grows from 0 until it is full, and then shows the person's new level and favour.
Routine NpcFavorUp_Panel::Grow() {
  constexpr int growing = 5000000, full = 5000001;
  constexpr double growsFor = 2, isFullFor = 0.6;  // s
  const auto next = CDTMgr::Instance().DT_NPCLevel.GetItemByNpcIDAndLv(npc, change->iBefoLvl + 1);
  Play(EffAdd, growing, *bar->TransDest);
  for (double passed = 0; passed < growsFor; passed += Time::Delta()) {
    const double share = passed / growsFor;
    bar->Show(npc, change->iBefoLvl, next ? int(std::ceil((share > 0.9 ? 1 : share) * next->iFavor)) : 0);
    co_await NextFrame();
  }
  EffAdd.Release();
  Play(EffFull, full, *TransRootProg);
  EffRoleFull->SetActive(true);
  co_await Seconds(isFullFor);
  EffFull.Release();
  bar->Show(npc, change->iCurLvl, change->iFavorCount);
}

// Shows an effect at this place, until `held` lets go of it.
void NpcFavorUp_Panel::Play(EffectHandle& held, int effect, Node& place) {
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(effect);
  if (!row) return;
  const auto put = [receive = held.NewCallback(), place = Weak(&place)](Weak<PoolLease> lent) {
    if (lent && place) {
      lent->GetNode().SetParent(place.Get());
      lent->GetNode().local = {};
    }
    receive(lent);
  };
  MarlGameViewMgr::Get().EffectCache().GetAsync(std::string(row->sPath), put);
}

}  // namespace

void RegisterRelations(Windows& windows) {
  windows.Add<NpcKnow_Panel>("NpcKnow_Control", "Npc/NpcKnow_Panel");
  windows.Add<NpcFavorUp_Panel>("NpcFavorUp_Control", "Npc/NpcFavorUp_Panel");
}
