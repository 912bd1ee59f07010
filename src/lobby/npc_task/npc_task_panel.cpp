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

class NpcTask_Panel : public CPanelBase {  // the talk
  Child<Image> ImgNpc{this, "ImgNpc"}, ImgHero{this, "ImgHero"};
  Child<Text> TxtRoleName{this, "TxtRoleName"}, TxtContent{this, "TxtContent"};
  Child<CButtonVok> BtnNext{this, "BtnNext", "继续"}, BtnClose{this, "BtnClose", "离开"};
  std::vector<int> lineIds;      // ids in DT_NPCDialog
  std::size_t CurPlayIndex = 0;  // the place in `lineIds` of the line that the player reads
  int NpcID = 0;                 // the person who talks to the player

  void OnInitialize() override {
    BtnClose->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_NpcTaskPanel); };
    BtnNext->onClick = [this] { Next(); };
  }
  void OnOpen() override {
    CurPlayIndex = 0;
    NpcID = NPCTask_Module::GetModule().GetModuleData().CurNpcID;
    lineIds = FindLines();
    EnableWalking(false);
    CUIFrame::SendNotification(N::Mode_Friend::Friend_CloseTask);  // closes the list at the side
  }
  void OnClose() override { EnableWalking(true); }
  void EnableWalking(bool canWalk) const {  // the person stands still during the talk
    DoInSoloWorld([npc = NpcID, canWalk] {
      if (NPCEntity* const speaker = GetNpc(npc)) speaker->EnableMove(canWalk);
    });
  }

  static Ref<TUserTaskInfo> Task() { return NPCTask_Module::GetModule().GetModuleData().CurTaskInfo; }
  static Row<TTaskInfo> TaskRow() {
    return Task() ? CDTMgr::Instance().DT_TaskInfo.GetItemByID(Task()->iTaskId) : nullptr;
  }
  bool IsInvolvedIn(const TTaskInfo& row) const {  // the person gives or completes this task, or it is handed in to him
    return NpcID == row.iNpcID || NpcID == row.iNpcCompleteID || NpcID == row.iNpcSubmitID;
  }
  std::vector<int> FindLines() const {  // empty: the person has nothing to say
    const auto task = Task();
    const auto row = TaskRow();
    if (!row || !IsInvolvedIn(*row)) return {};
    const bool isInRun = !CGameBootState::IsLobbyState(), isOffered = task->bTaskState == E_TASK_STATE_INITIALIZE;
    if (isInRun) return CellNumbers(row->sTaskDialog, '|');
    return CellNumbers(isOffered ? row->sDialog : row->sFinishDialog, '|');
  }

  // Shows the next line, or ends the talk. If the person has no lines, the first press ends it. For a person who is
  // involved in the task, the end of the talk then also accepts or completes it.
  void Next() {
    if (++CurPlayIndex < lineIds.size()) return FillLater();
    App_Panel::Instance().CloseWindow(PanelType::WindowID_NpcTaskPanel);
    if (const auto row = TaskRow(); row && !IsInvolvedIn(*row)) return;
    NPCTask_Module::GetModule().FinishTalk(lineIds.empty() ? 0 : lineIds.back());
  }

  // path: "{0}" stands for the id. The one who speaks is larger, and the other one is gray.
  static void ShowPortrait(Image& portrait, std::string_view path, int id, bool isSpeaking) {
    constexpr float gray = 144 / 255.0f;
    portrait.sprite = ResourceManager::Load<Sprite>(Format(path, id));
    portrait.color = isSpeaking ? Color{} : Color{gray, gray, gray, 1};
    const float size = isSpeaking ? 1.2f : 1;
    portrait.GetNode().local.scale = {size, size, size};
  }
  void OnFill() override {
    const bool hasLine = CurPlayIndex < lineIds.size();
    const auto line = hasLine ? CDTMgr::Instance().DT_NPCDialog.GetItemByID(lineIds[CurPlayIndex]) : nullptr;
    TxtRoleName->text = line ? line->sRoleName : "";
    TxtContent->text = line ? line->sContent : "";
    const bool isHeroSpeaking = line && line->sRoleName == "我";  // "I"
    const BaseEntityView* const hero = MarlGameViewMgr::Get().OwnHeroView();
    ShowPortrait(*ImgNpc, "Images/Npc/img_npc_{0}", NpcID, !isHeroSpeaking);
    ShowPortrait(*ImgHero, "Images/Npc/img_role_{0}", hero ? hero->BaseEntSelf->IDType : 0, isHeroSpeaking);
  }
};

struct AwardCell : Component {  // an item that the player has got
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
  ChildList<AwardCell> cells{this, "PropTransform/cell"};
  Child<CButtonVok> BakcBtn{this, "BakcBtn", "返回"};
  Records<TItemInfo> items;

  static void CloseWindow() { App_Panel::Instance().CloseWindow(PanelType::WindowID_NpcAwardPanel); }
  void OnInitialize() override {
    BakcBtn->onClick = CloseWindow;
    UseGridLayout(PropTransform->GetNode());
  }
  void OnOpen() override {
    items = std::exchange(NPCTask_Module::GetModule().GetModuleData().AwardItemList, {});
    const bool areAllShown = items.empty();       // by the last window
    if (areAllShown) Run(After(0, CloseWindow));  // not at once, since the window is still opening
  }
  void OnFill() override { cells.Fill(items, KeyedBy(&TItemInfo::iItemId), &AwardCell::Show); }
};

}  // namespace

void RegisterNpcTask(Windows& windows) {
  windows.Add<NpcTask_Panel>("NPCTask_Control", "Npc/NpcTask_Panel");
  windows.Add<NpcAward_Panel>("NpcAward_Control", "Npc/NpcAward_Panel");
}
