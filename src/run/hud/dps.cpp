/*
 * Ranks a team's players by damage and draws the ranking. Opening the panel fills the shared
 * member list from the match's room and shows it. Each counted hit then adds to one member, moves
 * him up if needed and sends a notification, on which the panel redraws everything from that list.
 */
#include "run/hud/dps.h"

#include <algorithm>

#include "lobby/team/battle_module.h"
#include "platform/text.h"
#include "proto/battle_room.h"
#include "resources/resource_manager.h"
#include "ui/framework/ui_frame.h"
#include "view/marl_game_view_mgr.h"

// Begins a new ranking of the team's players, by the damage that they do in this battle.
void DPS_Moudle::Begin() {
  auto& members = GetModuleData().members;
  // Cleared before the check below, so without a match or a room the ranking is empty and doesn't
  // keep the last battle's players.
  members.clear();
  const Ref<TeamMatch> match = Battle_Module::GetModule().match;
  if (!match || !match->room) return;
  for (const auto& member : match->room->PVPRoomMemInfo) {
    const int hero = member->stPlayingInfo ? member->stPlayingInfo->iPlayerID : 0;
    members.push_back({member->lMemGid, hero, std::string(member->sNickName.begin(), member->sNickName.end())});
  }
}

void DPS_Moudle::OnHit(int64_t uid, int damage) {
  auto& members = GetModuleData().members;
  auto member = std::ranges::find(members, uid, &Member::UID);
  if (damage < 1 || member == members.end()) return;
  member->TotalHurt += damage;
  // Moves the member up, past all who have done less damage.
  for (; member != members.begin() && std::prev(member)->TotalHurt < member->TotalHurt; --member) {
    // The swap moves the player up one place, and --member follows him there. With 50, 30 and 20,
    // a hit of 15 by the last one makes 35, which passes 30 and stops below 50.
    std::iter_swap(member, std::prev(member));
  }
  CUIFrame::SendNotification(N::Mode_DPS::DPSUpdate);
}

void DPSItem::Show(const DPS_Moudle::Member& member, std::size_t rank) {
  TxtRank->text = std::to_string(rank + 1);
  TxtName->text = EscapeTags(member.name);
  TxtDPS->text = std::to_string(member.TotalHurt);
  ImgHead->sprite = ResourceManager::Load<Sprite>(Format("Images/RoleIcon/{0}", member.hero));
  ImgRank->GetNode().SetActive(rank == 0);
  outline->SetEnabled(rank == 0);
  constexpr std::size_t ranksWithPicture = 3;
  ImgBg->SetEnabled(rank < ranksWithPicture);
  if (rank < ranksWithPicture)
    ImgBg->sprite = MarlGameViewMgr::GetSpriteBattleInUI(Format("action_bg_rank_0{0}", rank + 1));
}

void DPS_Panel::OnOpen() {
  letsPointerThrough = true;
  DPS_Moudle::GetModule().Begin();
  Show();
}

void DPS_Panel::Show() {
  const auto& members = DPS_Moudle::GetModule().GetModuleData().members;
  int64_t total = 0;
  for (const auto& member : members) total += member.TotalHurt;
  TxtTotalDPS->text = std::to_string(total);
  for (std::size_t i = 0; i < DPSItems.size(); ++i) {
    // Rows without a player are hidden. Players beyond the last row aren't shown, but the total
    // above includes them.
    DPSItems[i].GetNode().SetActive(i < members.size());
    if (i < members.size()) DPSItems[i].Show(members[i], i);
  }
}
