// Two windows: a talk with a person about a task, and the items that the player has got.
#include "battle/town/people.h"
#include "battle/world/solo_world.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "lobby/npc_task/npc_task_module.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "resources/resource_manager.h"
#include "shell/app/scene_state.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/ui_helpers.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

namespace {

class NpcTask_Panel : public CPanelBase {
  Child<Image> ImgNpc{this, "ImgNpc"}, ImgHero{this, "ImgHero"};
  Child<Text> TxtRoleName{this, "TxtRoleName"}, TxtContent{this, "TxtContent"};
  Child<CButtonVok> BtnNext{this, "BtnNext", "继续"}, BtnClose{this, "BtnClose", "离开"};
  std::vector<int> lines;        // ids in DT_NPCDialog
  std::size_t CurPlayIndex = 0;  // the line that the player reads
  int NpcID = 0;

  void OnInitialize() override {
    BtnClose->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_NpcTaskPanel); };
    BtnNext->onClick = [this] { Next(); };
  }
  void OnOpen() override {
    CurPlayIndex = 0;
    NpcID = NPCTask_Module::GetModule().GetModuleData().CurNpcID;
    lines = Lines();
    EnableWalking(false);
    CUIFrame::SendNotification(N::Mode_Friend::Friend_CloseTask);  // closes the list at the side
  }
  void OnClose() override { EnableWalking(true); }
  void EnableWalking(bool on) const {  // the person stands still during the talk
    DoInSoloWorld([npc = NpcID, on] {
      if (NPCEntity* const speaker = GetNpc(npc)) speaker->EnableMove(on);
    });
  }

  static Ref<TUserTaskInfo> Task() { return NPCTask_Module::GetModule().GetModuleData().CurTaskInfo; }
  static Row<TTaskInfo> TaskRow() {
    return Task() ? CDTMgr::Instance().DT_TaskInfo.GetItemByID(Task()->iTaskId) : nullptr;
  }
  bool IsInvolvedIn(const TTaskInfo& row) const {  // the person gives, completes or takes back this task
    return NpcID == row.iNpcID || NpcID == row.iNpcCompleteID || NpcID == row.iNpcSubmitID;
  }
  std::vector<int> Lines() const {
    const auto task = Task();
    const auto row = TaskRow();
    if (!row || !IsInvolvedIn(*row)) return {};
    const std::string_view talk = !CGameBootState::IsLobbyState()               ? row->sTaskDialog
                                  : task->bTaskState == E_TASK_STATE_INITIALIZE ? row->sDialog
                                                                                : row->sFinishDialog;
    return CellNumbers(talk, '|');
  }

  // Without any line, the first press already ends the talk, with the same result.
  void Next() {
    if (++CurPlayIndex < lines.size()) return FillLater();
    App_Panel::Instance().CloseWindow(PanelType::WindowID_NpcTaskPanel);
    if (const auto row = TaskRow(); row && !IsInvolvedIn(*row)) return;
    NPCTask_Module::GetModule().FinishTalk(lines.empty() ? 0 : lines.back());
  }

  static void Show(Image& portrait, std::string_view picture, int id, bool speaks) {
    constexpr float quiet = 144 / 255.0f;
    portrait.sprite = ResourceManager::Load<Sprite>(Format(picture, id));
    portrait.color = speaks ? Color{} : Color{quiet, quiet, quiet, 1};
    const float size = speaks ? 1.2f : 1;
    portrait.GetNode().local.scale = {size, size, size};
  }
  void OnFill() override {
    const auto line =
        CurPlayIndex < lines.size() ? CDTMgr::Instance().DT_NPCDialog.GetItemByID(lines[CurPlayIndex]) : nullptr;
    TxtRoleName->text = line ? line->sRoleName : "";
    TxtContent->text = line ? line->sContent : "";
    const bool isHero = line && line->sRoleName == "我";  // "I"
    const BaseEntityView* const hero = MarlGameViewMgr::Get().OwnHeroView();
    Show(*ImgNpc, "Images/Npc/img_npc_{0}", NpcID, !isHero);
    Show(*ImgHero, "Images/Npc/img_role_{0}", hero ? hero->BaseEntSelf->IDType : 0, isHero);
  }
};

struct AwardCell : Component {
  Child<Image> Icon{this, "Icon"};
  Child<Text> Number{this, "Number"}, Name{this, "Name"};

  void Show(const TItemInfo& award) {
    const auto item = CDTMgr::Instance().DT_Item.GetItemByID(award.iItemId);
    GetNode().SetActive(bool(item));
    if (!item) return;
    Icon->sprite = MarlGameViewMgr::GetItemIcon(item->sIcon);
    Number->text = std::to_string(award.iItemCount);
    Name->text = item->sName;
  }
};

class NpcAward_Panel : public CPanelBase {
  Child<LayoutGroup> PropTransform{this, "PropTransform"};
  ChildList<AwardCell> cells{this, "PropTransform/own:cell"};
  Child<CButtonVok> BakcBtn{this, "BakcBtn", "返回"};
  Records<TItemInfo> shown;

  static void Leave() { App_Panel::Instance().CloseWindow(PanelType::WindowID_NpcAwardPanel); }
  void OnInitialize() override {
    BakcBtn->onClick = Leave;
    UseGridLayout(PropTransform->GetNode());
  }
  void OnOpen() override {
    shown = std::exchange(NPCTask_Module::GetModule().GetModuleData().AwardItemList, {});
    if (shown.empty()) Run(After(0, Leave));  // the window before this one has shown everything
  }
  void OnFill() override { cells.Fill(shown, &TItemInfo::iItemId, &AwardCell::Show); }
};

}  // namespace

void RegisterNpcTask(Windows& windows) {
  windows.Add<NpcTask_Panel>("NPCTask_Control", "Npc/NpcTask_Panel");
  windows.Add<NpcAward_Panel>("NpcAward_Control", "Npc/NpcAward_Panel");
}
