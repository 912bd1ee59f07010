#include "lobby/achievement/achi_lobby.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/town.h"
#include "core/framework/resource_mgr.h"
#include "lobby/achievement/achievement_module.h"
#include "platform/text.h"
#include "view/marl_game_view_mgr.h"

static auto& Town() { return Achi_Lobby_Controller::recvSwitch; }

void Achi_Lobby_gonggaopai::Awake() {
  Town()[E_MSG_UPDATE_ACHI_SHOW].Add({this, &Achi_Lobby_gonggaopai::UpdateAchiShow});
  UpdateAchiShow();
}

void Achi_Lobby_gonggaopai::UpdateAchiShow() {
  const auto& showList = Achievement_Module::GetModule().GetModuleData().showList;
  for (std::size_t i = 0; i < ShowSprite.size(); ++i) {
    const auto shown = showList.find(int(i) + 1);
    const auto row = shown == showList.end() ? nullptr : CDTMgr::Instance().DT_Museum.GetItemByID(shown->second);
    ShowSprite[i].sprite = row ? MarlGameViewMgr::GetAchievementIcon(row->sIcon) : nullptr;
  }
}

void Achi_Lobby_jiangbei::Awake() {
  Town()[E_MSG_ACHI_UPDATE_ACHI_HONOR].Add({this, &Achi_Lobby_jiangbei::UpdateHonorValue});
  Town()[E_MSG_ACHI_UPDATE_ACHI_CUP].Add({this, &Achi_Lobby_jiangbei::UpdateAchiCup});
  UpdateHonorValue();
  UpdateAchiCup();
}

void Achi_Lobby_jiangbei::UpdateHonorValue() {
  textHonorValue->text = std::to_string(Achievement_Module::GetModule().GetModuleData().HonorValue);
}

void Achi_Lobby_jiangbei::UpdateAchiCup() {
  while (!jiangbeiParent->Children().empty()) jiangbeiParent->Children().back()->Destroy();
  const int cup = std::max(Achievement_Module::GetModule().GetMaxActivedAchiId(), 1);  // without any, the first one
  const Node* const model = ResourceMgr::LoadGameObj(Format("MainMap/Prefab/Trophy/jiangbei_{0:D2}", cup));
  if (model) model->Clone(&*jiangbeiParent).local = {};
}
