// The battle that the player is in, as its servers know it: frames and inputs of a team's battle pass through here, and
// the end of each battle is told. Main thread.
#pragma once

#include <set>
#include <span>

#include "core/framework/module.h"
#include "lobby/team/team_match.h"
#include "shell/events/prop_data.h"

enum class E_MSG_ID : int32_t;

class Battle_Module : public Module<Battle_Module> {
 public:
  static bool IsTeamMode();  // the battle of a team is on
  int GetMemPos() const;     // the player's place in the room, 0 outside
  Ref<TeamMatch> match;      // the last one
  void StartMatch(Ref<TNotifyPvpMatchStart> start);
  void TellBattle() const;  // who plays in the world that comes up now
  void SendRUdpLoadingProgressReq(int progress);
  void SendRUdpLoadingProgressReq(Ref<TMsgReqPopLoadingProgress> report);
  void SendRUdpSyncDataReq(Ref<TFrameOnePlayerInput> input);
  void SendRudpPvpFrameReq(Ref<TMsgReqFrame> frames);
  void SendGameOver(bool won, std::span<const PropData> items = {});
  void SendSingleGameStartReq();  // nothing for a team
  void SendUpdateItemWear(const PropData& item);
  bool IsCalled() const { return match && match->IsOnItsWay(); }  // whatever he does is covered
  void Reset();                                                   // he is back in the town

  // For the debug tool: all inputs sent and all frames received, with the time and the state of the battle's chance.
  template <class Record>
  struct Logged {
    Ref<Record> record;
    std::string time;
    uint64_t Seed;
  };
  std::vector<Logged<TFrameOnePlayerInput>> allClientSendInputDatas;
  std::vector<Logged<TNotifySync>> allServerNotifySyncDatas;

  // --- nothing here calls these
  int64_t GetCaptainUin() const;  // 0 outside
  void SendRUdpGetItemReq(Ref<TMsgReqPopGetItem> request);
  void SendRUdpUseItemReq(Ref<TMsgReqPopUseItem> request);
  void SendRUdpDiscardItemReq(Ref<TMsgReqPopDiscardItem> request);

 private:
  void OnCreate() override;
  void Forget() override;
  void ParserRudpSyncDataRsp(const Ref<TNotifySync>& rsp);
  void ParserRudpPvpPlayerStateNotify(const Ref<TNotifyPVPPlayerStatus>& rsp);
  template <class Record>
  void Leave(const Ref<Record>&);  // the battle server has nothing more to tell
  template <E_MSG_ID id, class Record>
  void PassOn(const Ref<Record>& record);  // to the logic
  template <class Record>
  void Note(const Ref<Record>&);
  template <class Reply, class Request>
  void Report(E_MSG_ID id, const Ref<Request>& request);
  template <class Request, class Reply>
  void OnReported(const Request&, const Ref<Reply>& reply);

  std::set<int> pushedFrames;  // the first frame of each push
};
