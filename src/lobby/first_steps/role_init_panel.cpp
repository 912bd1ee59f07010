// The window in which a new player picks one of two heroes, and a name.
#include "core/log/diagnostic.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/first_steps/battle_guide_module.h"
#include "lobby/first_steps/select_role_scene.h"
#include "lobby/heroes/role_editing_module.h"
#include "platform/local_random.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "ui/framework/panel.h"
#include "ui/framework/windows.h"
#include "ui/texts/dirty_text_filter.h"
#include "ui/texts/float_tips.h"
#include "ui/texts/random_nick_name.h"
#include "ui/widgets/button_vok.h"

namespace {

using Notifications = N::Mode_LoginGuide;
constexpr int nini = SelectInitRoleMgr::ID_NINI, kaka = SelectInitRoleMgr::ID_KAKA;

class RoleInit_Panel : public CPanelBase {
  Child<Node> loadingPanel{this, "loadingPanel"}, mainPanel{this, "mainPanel"};
  Child<CButtonVok> btnSelNini{this, "mainPanel/btnSelNini", "妮妮"}, btnSelKaka{this, "mainPanel/btnSelKaka", "卡卡"},
      btnEnter{this, "mainPanel/btnEnter", "进入游戏"}, btnRandom{this, "mainPanel/btnRandom", "随机"};
  Child<InputField> inputField{this, "mainPanel/inputField", "名字"};
  Child<Text> charName{this, "mainPanel/charName"};
  Child<Image> imgSex{this, "mainPanel/imgSex"};
  int selectRoleID = kaka;
  bool hasDirtyText = false;

  void OnInitialize() override {
    btnSelNini->onClick = [this] { Pick(nini); };
    btnSelKaka->onClick = [this] { Pick(kaka); };
    btnRandom->onClick = [this] { inputField->Set(RandomName()); };
    btnEnter->onClick = [this] { Enter(); };
    inputField->onValueChanged = [this](const std::string& text) {
      bool dirty = false;
      const std::string filtered = DirtyTextFilter::FilterText(text, dirty);
      // Set() below calls this function again, with a text that is clean by then. So `dirty` doesn't tell it.
      hasDirtyText = filtered.find('*') != std::string::npos;
      if (filtered != text) inputField->Set(filtered);
    };
  }
  void OnOpen() override {  // clears what another player may have typed and picked before
    mainPanel->SetActive(false);
    inputField->Set("");
    Show(kaka);
    BattleGuide_Module::GetModule().SendGetRecommandNameReq();
  }

  void Show(int hero) {
    selectRoleID = hero;
    charName->text = hero == nini ? "妮妮" : "卡卡";
    imgSex->sprite =
        Assets::Load<Sprite>(hero == nini ? "Images/Guide/icon_female_login" : "Images/Guide/icon_male_login");
  }
  void Pick(int hero) {
    SelectInitRoleMgr* const scene = SelectInitRoleMgr::Find();
    if (!scene) return Diagnostic::Error("[RoleInit_Panel]=>cant find selectInitRoleMgr");
    // Not while a hero runs, nor after the player has pressed "进入游戏" with the hero that he had picked.
    if (scene->IsMoving() || RoleEditing_Module::IsFirstHeroPending(selectRoleID)) return;
    scene->MoveForward(hero);
    Show(hero);
  }
  static std::string RandomName() {
    const auto& names = BattleGuide_Module::GetModule().GetModuleData().recommandNames;
    return names.empty() ? RandomNickNameMgr::GetRandomName(8)
                         : names[std::size_t(LocalRandom::Next(0, int(names.size())))];
  }
  void Enter() {
    if (Trim(inputField->text).empty()) return FloatTipsManager::Show("名字不能为空");
    if (hasDirtyText) return FloatTipsManager::Show("昵称含非法字符，请重新输入");
    BattleGuide_Module::GetModule().SendModifyNickNameReq(inputField->text);
  }

  void OnControlNotify(const Notification& news) override {
    BattleGuide_Module& guide = BattleGuide_Module::GetModule();
    if (news.Name == Notifications::ShowLoading) {
      loadingPanel->SetActive(true);
      mainPanel->SetActive(false);
    } else if (news.Name == Notifications::CloseLoading) {
      CallLater("CloseLoading", 0.1, [this] { loadingPanel->SetActive(false); });
    } else if (news.Name == Notifications::VideoPlayFinish) {
      mainPanel->SetActive(true);
    } else if (news.Name == Notifications::NameIsVaild) {
      RoleEditing_Module::GetModule().SendSelectRoleNewbieReq(selectRoleID);
      guide.SendReportNewPlayerReq(NewPlayerReport::NameAccepted);
    } else if (news.Name == Notifications::EnterGuide && !BattleGuideManager::Instance().isStart &&
               CGameBoot::Instance()) {
      guide.SendSetNewBieStepReq(NewbieType::FirstHero);
      BattleGuideManager::Instance().StartGuide();
      CGameBoot::Instance()->EnterToBattle();
    }
  }
};

}  // namespace

void RegisterBattleGuide(Windows& windows);
void RegisterFirstSteps(Windows& windows) {
  RegisterBattleGuide(windows);
  windows.Add<RoleInit_Panel>("RoleInit_Control", "Guide/RoleInit_Panel",
                              {Notifications::ShowLoading, Notifications::CloseLoading, Notifications::EnterGuide,
                               Notifications::VideoPlayFinish, Notifications::NameIsVaild, N::Mode_Role::ChangedRole,
                               Notifications::GetRecommandName});
}
