// The battle that the player is in, as its servers know it. A team's battle has a room on the battle server: the module
// enters it, gets everybody ready, and passes frames and inputs on. A battle alone is only reported to the lobby
// server.
#pragma once

#include <atomic>
#include <set>
#include <span>

#include "battle/world/prop_data.h"
#include "lobby/module.h"
#include "platform/engine/routine.h"
#include "platform/shared_ref.h"
#include "proto/battle_room.h"
#include "proto/team_room.h"

enum class E_MSG_ID : int32_t;

class Battle_Module : public Module<Battle_Module> {
 public:
  // --- any thread. Nobody changes these records.
  static inline std::atomic<bool> bModeTeam = false;
  static bool IsTeamMode() { return bModeTeam; }
  static int GetTeamCount() {
    if (const auto room = msgResPVPEnterRoom.Get()) return int(room->PVPRoomMemInfo.size());
    return DebugTeamCount != 0 ? int(DebugTeamCount) : 1;
  }
  static int GetMemPos();          // the player's place in the room, 0 outside
  static int64_t GetCaptainUin();  // 0 outside
  static inline SharedRef<TMsgResPVPEnterRoom> msgResPVPEnterRoom;
  static inline SharedRef<TMsgResGetMemberInfoBatch> msgResGetMember;
  static inline SharedRef<TNotifyPVPStart> msgResPVPStart;  // there: the battle has started
  static inline SharedRef<TMsgReqSetWeapon> WeaponsSingle;  // what the player takes along when alone
  static inline std::atomic<int> DebugTeamCount = 0;        // of the debug tool: how many a battle alone counts as

  // --- main thread
  void SendRUdpEnterRoomReq();  // once the battle server has answered
  void SendRUdpLoadingProgressReq(int progress);
  void SendRUdpLoadingProgressReq(Ref<TMsgReqPopLoadingProgress> report);
  void SendRUdpSyncDataReq(Ref<TFrameOnePlayerInput> input);
  void SendRudpPvpFrameReq(Ref<TMsgReqFrame> frames);
  void SendGameOver(bool won, std::span<const PropData> items);
  void SendSingleGameStartReq();  // nothing for a team
  void SendUpdateItemWear(const PropData& item);
  void SendRUdpGetItemReq(Ref<TMsgReqPopGetItem> request);
  void SendRUdpUseItemReq(Ref<TMsgReqPopUseItem> request);
  void SendRUdpDiscardItemReq(Ref<TMsgReqPopDiscardItem> request);
  void Reset();

  // For the debug tool: all inputs sent and all frames received, with the time and the state of the battle's chance.
  template <class Record>
  struct Logged {
    Ref<Record> record;
    std::string time;
    uint64_t Seed;
  };
  std::vector<Logged<TFrameOnePlayerInput>> allClientSendInputDatas;
  std::vector<Logged<TNotifySync>> allServerNotifySyncDatas;

 private:
  void OnCreate() override;
  void Forget() override { Reset(); }
  void ParserRUdpEnterRoomRsp(const Ref<TMsgResPVPEnterRoom>& rsp);
  void SendRoomPlayersInfoReq();
  void ParserRoomPlayersInfoRsp(const Ref<TMsgResGetMemberInfoBatch>& rsp);
  Routine EnterBattle();
  void ParserLoadingProgressNotify(const Ref<TNotifyPopLoadingProgress>& rsp);
  void ParserReadyRsp(const Ref<TMsgResPVPReady>& rsp);
  void ParserStartNotify(const Ref<TNotifyPVPStart>& rsp);
  void ParserRudpSyncDataRsp(const Ref<TNotifySync>& rsp);
  void ParserRudpPvpPlayerStateNotify(const Ref<TNotifyPVPPlayerStatus>& rsp);
  template <class Record>
  void Leave(const Ref<Record>&);  // the battle server has nothing more to tell
  template <E_MSG_ID id, class Record>
  void PassOn(const Ref<Record>& record);  // to the logic
  template <class Record>
  void Note(const Ref<Record>&);
  static void ForgetRoom();

  bool enteringTeamBattle = false, awaitsMembers = false;
  Ref<RunningRoutine> progressRetry;
  std::set<int> pushedFrames;  // the first frame of each push
};
