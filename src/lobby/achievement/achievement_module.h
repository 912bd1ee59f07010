// The museum: what the player has achieved, what he shows of it, his honour, and the trophies that it has brought him.
// The server counts; the client tells it what happens. During a visit it holds the host's museum.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "config/row.h"
#include "core/framework/module.h"
#include "platform/handler.h"
#include "proto/bag.h"
#include "proto/museum.h"

struct TCup;
struct THonorValue;
struct TMuseum;

// What the town shows of the museum hears of it here, and asks the module.
enum E_ACHI_LOBBY_MSG_ID { E_MSG_UPDATE_ACHI_SHOW, E_MSG_ACHI_UPDATE_ACHI_HONOR, E_MSG_ACHI_UPDATE_ACHI_CUP };
struct Achi_Lobby_Controller {
  static inline std::array<HandlerList<>, 3> recvSwitch;  // by the above
};

struct AchievementStruct {
  explicit AchievementStruct(Ref<TAchiInfo> info);
  void UpdateAchiInfo(Ref<TAchiInfo> info);
  void UpdateProgress(int progress);  // announces it once it can be claimed
  bool IsActivated() const { return mAchiInfo->iGetTime > 0; }

  int mAchiId;
  Ref<TAchiInfo> mAchiInfo;
  Row<TMuseum> mAchiCfg;  // none: it is shown nowhere
  bool CanGet = false;    // what it asks for is done, and the player has not claimed it

 private:
  void UpdateCanGet();
};

class Achievement_Module : public Module<Achievement_Module> {
 public:
  struct Museum {
    std::vector<AchievementStruct> totalAchiList;  // the latest claim first, then what can be claimed, then by ids
    std::map<int, int> showList;                   // achievements by their places, from 1
    std::vector<int> HonorGetIDList;               // awards that were claimed
    Records<TCupInfo> CupInfoList;                 // trophies
    int HonorValue = 0;
    bool IsClaimed(const THonorValue& award) const;
  };
  struct ModuleData : Museum {
    std::optional<Museum> own;  // while that is a friend's
    int activateAchiID = 0;     // claimed last, and what it has brought
    Records<TItemParam> activateAchiItemList;

    Museum& Own() { return own ? *own : *this; }
    const AchievementStruct* Find(int achievement) const;  // or none
    bool IsShown(int achievement) const;                   // in the town
    std::vector<AchievementStruct> GetShowable() const;    // those that are on show first
    bool IsReached(const THonorValue& award) const;
    Row<THonorValue> NextAward() const;                     // that he has not claimed, reached or not; or none
    std::vector<Row<THonorValue>> GetSortedAwards() const;  // what can be claimed first, what has been last
  };
  static constexpr int showPlaces = 3;            // for achievements in the town
  bool CanActivateCup(const TCup& cup);           // one after the other
  int GetMaxActivedAchiId();                      // his highest trophy, or 0
  static std::string StarTime(int64_t unixTime);  // "2021.03.07"

  void Refresh() { SendQueryMuseumReq(); }
  void SendQueryMuseumReq();
  static void SendAchiValuereq(int type, int value);  // an EN_ACHI_TYPE, and how often or how much
  void SendActivateAchiReq(int achievement);
  static void GMSendActivateAchiReq(int achievement);  // for the debug tool
  void SendChangeShowreq(int achievement, int place);
  void SendGetHonorAwardReq(int award, bool doubled);
  static bool IsBeingClaimed(int award);  // and the server has not answered
  void SendActivateCupReq(int cup);

  // --- a visit to a friend
  void SetMuseumData(const Ref<TMsgRspQueryMuseum>& museum);  // his
  void ShowOwn();                                             // as it was, until the server has told it again

 private:
  void Forget() override;
  void OnMuseum(const TMsgReqQueryMuseum&, const Ref<TMsgRspQueryMuseum>& answer);
  void OnProgress(const TMsgReqReportAchi&, const Ref<TMsgRspReportAchi>& answer);
  void OnActivated(const TMsgReqActivateAchi&, const Ref<TMsgRspActivateAchi>& answer);
  void OnShown(const TMsgReqChangeShowAchi&, const Ref<TMsgRspChangeShowAchi>& answer);
  void OnAward(const TMsgReqGetHonorAward& request, const Ref<TMsgRspGetHonorAward>& answer);
  void OnCup(const TMsgReqActivateCup&, const Ref<TMsgRspActivateCup>& answer);
  void Apply(const TMsgRspQueryMuseum& museum);
  static void SortAchiList(Museum& museum);
  static void TellTown();
  void TellWorld();
};

// Announces what can be claimed, one after the other.
class AchieveHint_Module : public Module<AchieveHint_Module> {
 public:
  struct ModuleData {
    bool achiHitPanelIsOpen = false;
    std::vector<int> needShowList;  // the next one first
  };
  void ShowAchiHitTips(int achievement);
  void GoOn();  // the end of a scene has closed the window in the middle
};
