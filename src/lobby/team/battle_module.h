// Exchanges the messages about the player's battle with the servers. In a team's battle, that is mostly the inputs of
// this player, and the frames with the inputs of all players, over the connection to the battle server ("RUdp"). The
// battle itself runs on the logic core. Main thread.
#pragma once

#include <set>
#include <span>

#include "core/framework/module.h"
#include "lobby/team/team_match.h"
#include "shell/events/prop_data.h"

enum class E_MSG_ID : int32_t;

class Battle_Module : public Module<Battle_Module> {
 public:
  // --- the match: a team's battle, and the way into it
  Ref<TeamMatch> match;  // the last one, which may be over; null: none yet
  void StartMatch(Ref<TNotifyPvpMatchStart> start);
  // The player's team has been called to a battle that isn't there yet. The loading window covers everything meanwhile.
  bool IsMatchStarting() const { return match && match->IsStarting(); }
  static bool IsTeamMode();     // the player is in the battle of a team, which may still load
  int GetMemPos() const;        // the player's place in the battle's room; 0: in no room
  void PublishPlayers() const;  // writes into BattleContext who plays. Call it before a battle or a town starts
  void Reset();                 // the player is back in the town

  // --- to the battle server
  void SendRUdpLoadingProgressReq(int progress);  // how much of the battle has loaded, %
  void SendRUdpLoadingProgressReq(Ref<TMsgReqPopLoadingProgress> report);
  void SendRUdpSyncDataReq(Ref<TFrameOnePlayerInput> input);  // what the player does in one logic frame
  void SendRudpPvpFrameReq(Ref<TMsgReqFrame> frames);         // requests frames that haven't arrived

  // --- to the lobby server
  void SendSingleGameStartReq();  // a battle without a team starts. Does nothing in the battle of a team
  void SendUpdateItemWear(const PropData& item);  // a tool in the player's bag has worn

  // The battle is over. In a team's battle, this goes to the battle server, otherwise to the lobby server.
  // items: what the player has won, for analytics.
  void SendGameOver(bool won, std::span<const PropData> items = {});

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
  void OnBattleOver(const Ref<Record>&);  // closes the connection to the battle server
  template <E_MSG_ID id, class Record>
  void PassToLogic(const Ref<Record>& record);
  template <class Record>
  void LogRecord(const Ref<Record>&);  // only the record's class
  // Sends a report to the lobby server. The reply only goes to the log.
  template <class Reply, class Request>
  void Report(E_MSG_ID id, const Ref<Request>& request);
  template <class Request, class Reply>
  void OnReported(const Request&, const Ref<Reply>& reply);

  // For each message with frames that has come, the number of its first frame. A repeated message is ignored.
  std::set<int> firstFramesReceived;
};
