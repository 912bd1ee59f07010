// The player's battle, as the servers see it: sends the inputs of a team's battle and receives its frames, and reports
// the start and the end of battles. The battle itself runs on the logic core. Main thread.
#pragma once

#include <set>
#include <span>

#include "core/framework/module.h"
#include "lobby/team/team_match.h"
#include "shell/events/prop_data.h"

enum class E_MSG_ID : int32_t;

class Battle_Module : public Module<Battle_Module> {
 public:
  static bool IsTeamMode();  // the player is in the battle of a team, which may still load
  int GetMemPos() const;     // the player's place in the battle's room; 0: in no room
  Ref<TeamMatch> match;      // the last one, which may be over; null: none yet
  void StartMatch(Ref<TNotifyPvpMatchStart> start);
  void PublishPlayers() const;  // publishes who plays. Call it before a battle or a town starts
  void SendRUdpLoadingProgressReq(int progress);
  void SendRUdpLoadingProgressReq(Ref<TMsgReqPopLoadingProgress> report);
  void SendRUdpSyncDataReq(Ref<TFrameOnePlayerInput> input);
  void SendRudpPvpFrameReq(Ref<TMsgReqFrame> frames);
  void SendGameOver(bool won, std::span<const PropData> items = {});  // items: what the player has won, for analytics
  void SendSingleGameStartReq();                                      // does nothing in the battle of a team
  void SendUpdateItemWear(const PropData& item);
  // The player's team has been called to a battle that isn't there yet. The loading window covers everything meanwhile.
  bool IsMatchStarting() const { return match && match->IsStarting(); }
  void Reset();  // the player is back in the town

  // For the debug tool: all inputs sent and all frames received. Seed is the state of the battle's random source.
  template <class Record>
  struct Logged {
    Ref<Record> record;
    std::string time;
    uint64_t Seed;
  };
  std::vector<Logged<TFrameOnePlayerInput>> allClientSendInputDatas;
  std::vector<Logged<TNotifySync>> allServerNotifySyncDatas;

  // --- nothing here calls these
  int64_t GetCaptainUin() const;  // the first member of the battle's room; 0: no room
  void SendRUdpGetItemReq(Ref<TMsgReqPopGetItem> request);
  void SendRUdpUseItemReq(Ref<TMsgReqPopUseItem> request);
  void SendRUdpDiscardItemReq(Ref<TMsgReqPopDiscardItem> request);

 private:
  void OnCreate() override;
  void ClearData() override;
  void ParserRudpSyncDataRsp(const Ref<TNotifySync>& rsp);
  void ParserRudpPvpPlayerStateNotify(const Ref<TNotifyPVPPlayerStatus>& rsp);
  template <class Record>
  void OnBattleOver(const Ref<Record>&);  // the battle is over: closes the connection to its server
  template <E_MSG_ID id, class Record>
  void PassToLogic(const Ref<Record>& record);
  template <class Record>
  void LogRecord(const Ref<Record>&);  // only its name
  template <class Reply, class Request>
  void Report(E_MSG_ID id, const Ref<Request>& request);
  template <class Request, class Reply>
  void OnReported(const Request&, const Ref<Reply>& reply);

  std::set<int> pushedFrames;  // the first frame of each push, to find repeated ones
};
