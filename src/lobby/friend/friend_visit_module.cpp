/*
 * Carries a visit from the question to the way home. The friend chosen in ShowVisitQuestion()
 * waits in the module's data until the window passes him to SendReqVisitFriend(), and a good reply
 * makes OnVisiting() switch the town to the friend's things. Closing the window leads to
 * EndVisit(), which undoes this. requestedHostId ties a reply to the latest request, and
 * InFreindLobby tells whether there is a visit to undo.
 */
#include "lobby/friend/friend_visit_module.h"

#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/town/town_context.h"
#include "battle/world/solo_world.h"
#include "battle/world/world_mgr.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/farm/farm_module.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "net/proto_controller.h"
#include "proto/farm.h"
#include "ui/framework/app_panel.h"

using enum E_MSG_ID;

void FriendVisit_Module::ClearData() {
  Module::ClearData();
  SetVisiting(false);
}

void FriendVisit_Module::SetVisiting(bool isVisiting) {
  GetModuleData().InFreindLobby = isVisiting;
  TownContext::Publish([&](TownContext& town) { town.isVisitingFriend = isVisiting; });
}

void FriendVisit_Module::ShowVisitQuestion(const Ref<TFriendAccountID>& host) {
  GetModuleData().host = host;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_FriendVisit);
}

void FriendVisit_Module::SendReqVisitFriend(const Ref<TFriendAccountID>& host) {
  App_Panel::Instance().ShowWindow(PanelType::WindowID_FriendVisit);  // has the button that leads back
  GetModuleData().requestedHostId = host->uUin;
  const auto request = Make<TMsgReqVisitFriend>();
  request->stFriend = host;
  ProtoController::SendUnlessPending(E_MSG_ID_VISIT_FRIEND, request, this, &FriendVisit_Module::OnVisiting);
}

void FriendVisit_Module::OnVisiting(const TMsgReqVisitFriend& request, const Ref<TMsgResVisitFriend>& reply) {
  // If 7 was requested and then 9, the reply for 7 is dropped here. After EndVisit() the stored id
  // is 0, so the late reply doesn't match either.
  const bool isOutdated = request.stFriend->uUin != GetModuleData().requestedHostId;
  if (isOutdated) return;  // the player has gone back, or chosen another friend
  GetModuleData().requestedHostId = 0;
  if (!reply) {  // refused: the player stays where he is
    const auto& chosen = GetModuleData().host;
    const bool isAskedAboutAnother = chosen && chosen->uUin != request.stFriend->uUin;
    // During a visit the window has to stay: it holds the way back, and closing it would end the
    // visit.
    const bool isAtHome = !GetModuleData().InFreindLobby;
    if (isAtHome && !isAskedAboutAnother) App_Panel::Instance().CloseWindow(PanelType::WindowID_FriendVisit);
    return;
  }
  SetVisiting(true);
  App_Panel::Instance().CloseWindow(PanelType::WindowID_Friend);
  Farm_Module::GetModule().BeginVisit(reply->stFarm);
  Rangeland_Module::GetModule().BeginVisit(reply->stPasture);
  Achievement_Module::GetModule().SetMuseumData(reply->stMuseum);
  WeaponPlatform_Module::GetModule().OnEnter2FriendHome();
}

void FriendVisit_Module::EndVisit() {
  // Comes before the check, so that closing the window also cancels a request whose reply is still
  // under way.
  GetModuleData().requestedHostId = 0;
  if (!GetModuleData().InFreindLobby) return;
  Farm_Module::GetModule().EndVisit();
  Rangeland_Module::GetModule().EndVisit();
  Achievement_Module::GetModule().EndVisit();
  // Has to precede the move below, because the things of the town check this flag.
  SetVisiting(false);
  WeaponPlatform_Module::GetModule().OnLeaveFriendHome();
  DoInSoloWorld([] {
    WorldMgr* const world = WorldMgr::Get();
    Player* const hero = world ? world->EntHost() : nullptr;
    if (hero && hero->MoveComp) hero->MoveComp->InvokePlayerMove();  // so he can use a house beside him at once
  });
}
