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
constexpr int nini = FirstHeroScene::ID_NINI, kaka = FirstHeroScene::ID_KAKA;

class RoleInit_Panel : public CPanelBase {
  Child<Node> loadingPanel{this, "loadingPanel"}, mainPanel{this, "mainPanel"};
  Child<CButtonVok> btnSelNini{this, "mainPanel/btnSelNini", "妮妮"}, btnSelKaka{this, "mainPanel/btnSelKaka", "卡卡"};
  Child<CButtonVok> btnEnter{this, "mainPanel/btnEnter", "进入游戏"};  // "enter the game"
  Child<CButtonVok> btnRandom{this, "mainPanel/btnRandom", "随机"};    // "random": proposes a name
  Child<InputField> inputField{this, "mainPanel/inputField", "名字"};  // "name"
  Child<Text> charName{this, "mainPanel/charName"};                    // of the hero
  Child<Image> imgSex{this, "mainPanel/imgSex"};
  int selectRoleID = kaka;
  bool hasDirtyText = false;  // the name had a forbidden word, in whose place it has stars now

  void OnInitialize() override {
    btnSelNini->onClick = [this] { Pick(nini); };
    btnSelKaka->onClick = [this] { Pick(kaka); };
    btnRandom->onClick = [this] { inputField->Set(RandomName()); };
    btnEnter->onClick = [this] { Enter(); };
    inputField->onValueChanged = [this](const std::string& text) {
      bool isDirty = false;
      const std::string filtered = DirtyTextFilter::FilterText(text, isDirty);
      // Set() below calls this function again, with the filtered text. Then isDirty is false, but the stars are still
      // there.
      hasDirtyText = filtered.find('*') != std::string::npos;
      if (filtered != text) inputField->Set(filtered);
    };
  }
  void OnOpen() override {  // clears what another player may have typed and picked before
    mainPanel->SetActive(false);
    inputField->Set("");
    ShowHero(kaka);
    BattleGuide_Module::GetModule().SendGetRecommandNameReq();
  }

  void ShowHero(int hero) {
    const bool isNini = hero == nini;
    selectRoleID = hero;
    charName->text = isNini ? "妮妮" : "卡卡";
    imgSex->sprite = Assets::Load<Sprite>(isNini ? "Images/Guide/icon_female_login" : "Images/Guide/icon_male_login");
  }
  void Pick(int hero) {
    FirstHeroScene* const scene = FirstHeroScene::Find();
    if (!scene) return Diagnostic::Error("[RoleInit_Panel]=>cant find selectInitRoleMgr");
    // The player can't pick another hero while one runs, nor while the server still has to confirm his choice.
    if (scene->IsMoving() || RoleEditing_Module::IsFirstHeroPending(selectRoleID)) return;
    scene->MoveForward(hero);
    ShowHero(hero);
  }
  static std::string RandomName() {
    constexpr int letters = 8;
    const auto& proposals = BattleGuide_Module::GetModule().GetModuleData().recommandNames;
    if (proposals.empty()) return RandomNickNameMgr::GetRandomName(letters);
    return proposals[std::size_t(LocalRandom::Next(0, int(proposals.size())))];
  }
  void Enter() {
    if (Trim(inputField->text).empty()) return FloatTipsManager::Show("名字不能为空");  // "type a name"
    if (hasDirtyText) return FloatTipsManager::Show("昵称含非法字符，请重新输入");      // "forbidden word"
    BattleGuide_Module::GetModule().SendModifyNickNameReq(inputField->text);
  }

  void OnControlNotify(const Notification& notification) override {
    const std::string& name = notification.Name;
    BattleGuide_Module& guide = BattleGuide_Module::GetModule();
    if (name == Notifications::ShowLoading) {
      loadingPanel->SetActive(true);
      mainPanel->SetActive(false);
    } else if (name == Notifications::CloseLoading) {
      constexpr double delay = 0.1;  // s
      CallLater("CloseLoading", delay, [this] { loadingPanel->SetActive(false); });
    } else if (name == Notifications::VideoPlayFinish) {
      mainPanel->SetActive(true);
    } else if (name == Notifications::NameIsVaild) {
      RoleEditing_Module::GetModule().SendSelectRoleNewbieReq(selectRoleID);
      guide.SendReportNewPlayerReq(NewPlayerReport::NameAccepted);
    } else if (name == Notifications::EnterGuide) {  // the server has noted the first hero
      if (BattleGuideManager::Instance().isStart || !CGameBoot::Instance()) return;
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
