// The window of the bounty board: a card for each bounty of the day, and the details of the selected one.
#include "core/log/diagnostic.h"
#include "lobby/bounty/npc_reward_task_module.h"
#include "lobby/reward/reward_cells.h"
#include "lobby/services/ads.h"
#include "platform/text.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/ui_helpers.h"
#include "view/marl_game_view_mgr.h"
#include "view/role_model_ctrl.h"

static NpcRewardTask_Module& Board() { return NpcRewardTask_Module::GetModule(); }

namespace {

using enum TaskStateType;
using Target = NpcRewardTaskTargetInfo;

// old name: NpcRewardTask_Item
struct BountyCard : Component {
  Child<CButtonVok> button{this};
  Child<Node> m_redNode{this, "m_redNode"};            // the reward can be claimed
  Child<Node> m_completeFlag{this, "m_completeFlag"};  // the reward is claimed
  Child<Image> m_bgImg{this, "m_bgImg"};
  Child<Text> m_titleText{this, "m_titleText"}, m_descText{this, "m_descText"};

  void RefreshTaskItem(const NpcRewardTaskInfo* task) {
    GetNode().SetActive(task);
    if (!task) return;
    m_redNode->SetActive(task->ProgressType == CanGetReward);
    m_completeFlag->SetActive(task->ProgressType == AlreadyGetReward);
    m_titleText->text = task->TaskTitle;
    m_descText->text = task->TaskDesc;
    const auto background = MarlGameViewMgr::GetNpcRewardTaskIcon(task->QualityImgResPath);
    if (!background) {  // "the card's background is missing"
      return Diagnostic::Error("【悬赏任务】 获取任务图片背景失败 路径:{0}", task->QualityImgResPath);
    }
    m_bgImg->sprite = background;
  }
};

class TargetModel : public Component {  // a goal with the model of a monster or person
 public:
  void Show(const Target* target);  // null: hides this
  void Reset() {
    view->Reset();
    shownPath.clear();
  }

 private:
  void Awake() override { view->viewType = ModelViewType::ShowByRenderTexture; }
  Child<RoleModelCtrl> view{this, "view"};
  Child<Text> progress{this, "progress"};
  std::string shownPath;  // of the model; empty: none is shown
};

std::string ProgressText(const Target& target) {  // "追击者(1/2)": one of two chasers is dead
  return Format("{0}({1}/{2})", target.TargetName, target.CurProgress, target.TargetProgress);
}

void TargetModel::Show(const Target* target) {
  GetNode().SetActive(target);
  if (!target) return Reset();
  progress->text = ProgressText(*target);
  const std::string& path = target->ProgTargetShowResPath;
  const bool isSameSize = view->modelLocalScale == target->UIScale && view->modelLocalPos == target->UIPos;
  if (isSameSize && shownPath == path) return;
  Reset();
  shownPath = path;
  if (path.empty()) return;
  view->modelLocalScale = target->UIScale;
  view->modelLocalPos = target->UIPos;
  view->Initialize(path);
  view->SetRoleAnimation("Idle");
}

struct TargetItem : Component {  // a goal with an item's icon
  Child<Image> icon{this, "icon"};
  Child<Text> name{this, "name"}, progress{this, "progress"};

  void Show(const Target* target) {  // null: hides this
    GetNode().SetActive(target);
    if (!target) return;
    icon->sprite = MarlGameViewMgr::GetItemIcon(target->ProgTargetShowResPath);
    name->text = target->TargetName;
    progress->text = Format("({0}/{1})", target->CurProgress, target->TargetProgress);
  }
};

// old name: NpcRewardTask_Panel
class BountyBoardPanel : public CPanelBase {
  ChildArray<BountyCard> m_tasks{this, "m_tasks/task", NpcRewardTask_Module::slotCount};
  Child<Rectangle> m_selectorImage{this, "m_selectorImage"};  // the frame of the selected card
  Child<Rectangle> m_offsetTarget{this, "m_offsetTarget"};    // the parent of the goals
  Child<Text> m_title{this, "m_title"}, m_desc{this, "m_desc"};
  // There is room for three goals. Each has a model, an icon or only a text.
  ChildArray<TargetModel> m_targetType_Models{this, "m_offsetTarget/model", 3};
  ChildArray<TargetItem> m_targetType_Images{this, "m_offsetTarget/item", 3};
  ChildArray<Text> m_targetType_Texts{this, "m_offsetTarget/text", 3};
  Child<RewardCells> m_rewards{this, "m_rewards"};
  Child<CButtonVok> m_btnGetReward{this, "m_btnGetReward", "领取奖励"};            // "claim the reward"
  Child<CButtonVok> BtnGetRewardDouble{this, "BtnGetRewardDouble", "双倍领取"};    // "claim it twice", for an ad
  Child<CButtonVok> m_BtnNoComplete{this, "m_BtnNoComplete", "未完成"};            // "not finished"; does nothing
  Child<CButtonVok> m_BtnAlreadyComplete{this, "m_BtnAlreadyComplete", "已领取"};  // "claimed"; does nothing
  Child<CButtonVok> m_bakcBtn{this, "m_bakcBtn", "返回"};                          // "back"

  static const NpcRewardTaskInfo* Selected() {
    return Board().GetTaskInfoBySlot(Board().GetModuleData().CurSelectTaskSlot);
  }
  void OnInitialize() override;
  void OnOpen() override {
    Board().ReqGetDayTaskInfo();
    RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);  // RIZeRezeded: the ads
  }
  void OnClose() override {
    for (std::size_t i = 0; i < m_targetType_Models.size(); ++i) m_targetType_Models[i].Reset();
    if (UIModelMgr* const models = UIModelMgr::Instance()) models->SetCameraActive(false, this);
  }
  void OnFill() override;
  void RefreshTaskDetail(const NpcRewardTaskInfo& task);
  void ShowTargets(const std::vector<Target>& targets);
};

void BountyBoardPanel::OnInitialize() {
  m_bakcBtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_NpcRewardTaskPanel); };
  for (std::size_t i = 0; i < m_tasks.size(); ++i) {
    m_tasks[i].button->onClick = [this, i] {
      Board().GetModuleData().CurSelectTaskSlot = int(i) + 1;
      FillLater();
    };
  }
  m_btnGetReward->onClick = [] {
    if (const auto* const task = Selected()) Board().ReqDrawDayTaskAward(task->TaskId);
  };
  BtnGetRewardDouble->onClick = [] {
    const auto* const selected = Selected();
    if (!selected || Board().IsBeingClaimed(selected->TaskId)) return;
    ClaimAfterAd(AdSituationEnum::RewardTask, [id = selected->TaskId] {
      constexpr bool hasWatchedAd = true;
      const auto* const task = Board().Find(id);
      if (task && task->ProgressType == CanGetReward) Board().ReqDrawDayTaskAward(id, hasWatchedAd);
    });
  };
}

void BountyBoardPanel::OnFill() {
  for (std::size_t i = 0; i < m_tasks.size(); ++i) m_tasks[i].RefreshTaskItem(Board().GetTaskInfoBySlot(int(i) + 1));
  int& slot = Board().GetModuleData().CurSelectTaskSlot;
  if (!Selected()) slot = 1;  // there are fewer bounties than before
  m_selectorImage->GetNode().SetParent(&m_tasks[std::size_t(slot - 1)].GetNode());
  m_selectorImage->SetAnchoredPosition({0, 0});
  // Shown while there are no bounties: empty texts, and no buttons.
  static const NpcRewardTaskInfo noBounty{.ProgressType = NoGetTask};
  const auto* const task = Selected();
  RefreshTaskDetail(task ? *task : noBounty);
}

void BountyBoardPanel::RefreshTaskDetail(const NpcRewardTaskInfo& task) {
  m_title->text = task.TaskTitle;
  m_desc->text = task.TaskDesc;
  ShowTargets(task.TaskTargets);
  m_rewards->Show(task.TaskRewards, "【悬赏任务】 无法得到正确的道具图标 id:");  // for the log: "no such item"
  m_btnGetReward->GetNode().SetActive(task.ProgressType == CanGetReward);
  BtnGetRewardDouble->GetNode().SetActive(task.ProgressType == CanGetReward);
  m_BtnNoComplete->GetNode().SetActive(task.ProgressType == IsDoingTask);
  m_BtnAlreadyComplete->GetNode().SetActive(task.ProgressType == AlreadyGetReward);
  for (const auto* const button : {&m_btnGetReward, &BtnGetRewardDouble})
    (*button)->SetEnabledLook(!Board().IsBeingClaimed(task.TaskId));
  m_BtnNoComplete->SetEnabledLook(false);
  m_BtnAlreadyComplete->SetEnabledLook(false);
}

void BountyBoardPanel::ShowTargets(const std::vector<Target>& targets) {
  // The goal with this index, if it is shown in this way; otherwise null.
  const auto target = [&](std::size_t i, TaskTargetShowType type) {
    return i < targets.size() && targets[i].showType == type ? &targets[i] : nullptr;
  };
  const auto hasAny = [&](TaskTargetShowType type) { return std::ranges::count(targets, type, &Target::showType) > 0; };
  for (std::size_t i = 0; i < m_targetType_Models.size(); ++i)
    m_targetType_Models[i].Show(target(i, TaskTargetShowType::Model));
  for (std::size_t i = 0; i < m_targetType_Images.size(); ++i)
    m_targetType_Images[i].Show(target(i, TaskTargetShowType::Image));
  for (std::size_t i = 0; i < m_targetType_Texts.size(); ++i) {
    const Target* const textTarget = target(i, TaskTargetShowType::Text);
    m_targetType_Texts[i].GetNode().SetActive(textTarget);
    if (textTarget) m_targetType_Texts[i].text = ProgressText(*textTarget);
  }
  if (UIModelMgr* const stage = UIModelMgr::Instance()) stage->SetCameraActive(hasAny(TaskTargetShowType::Model), this);

  // A single model or icon is shown in the middle.
  const bool isInTheMiddle = targets.size() == 1 && !hasAny(TaskTargetShowType::Text);
  m_offsetTarget->SetAnchoredPosition({isInTheMiddle ? 0.f : -70.f, 22});
}

}  // namespace

void RegisterBounty(Windows& windows) {
  using Notifications = N::Mode_NpcRewardTask;
  windows.Add<BountyBoardPanel>("NpcRewardTask_Control", "Npc_RewardTask/NpcRewardTask_Panel",
                                {Notifications::SuccGetReward, Notifications::RefreshTaskPanel});
}
