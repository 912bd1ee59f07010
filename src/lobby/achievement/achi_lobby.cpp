#include "lobby/achievement/achi_lobby.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/town.h"
#include "core/framework/resource_mgr.h"
#include "lobby/achievement/achievement_module.h"
#include "platform/text.h"
#include "view/marl_game_view_mgr.h"

// Achi_Lobby_Controller::recvSwitch has the handlers for each kind of change in the museum.
void AchievementBoard::Awake() {
  Achi_Lobby_Controller::recvSwitch[E_MSG_UPDATE_ACHI_SHOW].Add({this, &AchievementBoard::UpdateAchiShow});
  UpdateAchiShow();
}

void AchievementBoard::UpdateAchiShow() {
  for (std::size_t i = 0; i < ShowSprite.size(); ++i) {
    const auto achievement = Achievement_Module::GetModule().GetModuleData().GetFromShowcase(int(i) + 1);
    ShowSprite[i].sprite = achievement ? MarlGameViewMgr::GetAchievementIcon(achievement->sIcon) : nullptr;
  }
}

void TrophyStand::Awake() {
  Achi_Lobby_Controller::recvSwitch[E_MSG_ACHI_UPDATE_ACHI_HONOR].Add({this, &TrophyStand::UpdateHonorValue});
  Achi_Lobby_Controller::recvSwitch[E_MSG_ACHI_UPDATE_ACHI_CUP].Add({this, &TrophyStand::UpdateAchiCup});
  UpdateHonorValue();
  UpdateAchiCup();
}

void TrophyStand::UpdateHonorValue() {
  textHonorValue->text = std::to_string(Achievement_Module::GetModule().GetModuleData().HonorValue);
}

void TrophyStand::UpdateAchiCup() {
  while (!jiangbeiParent->Children().empty()) jiangbeiParent->Children().back()->Destroy();  // jiangbei: trophy
  // A player without trophies sees the model of the first one.
  const int trophy = std::max(Achievement_Module::GetModule().GetMaxActivedAchiId(), 1);
  const Node* const model = ResourceMgr::LoadGameObj(Format("MainMap/Prefab/Trophy/jiangbei_{0:D2}", trophy));
  if (model) model->Clone(&*jiangbeiParent).local = {};  // exactly at the place of the parent
}
