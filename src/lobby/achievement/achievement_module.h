// The player's museum: his achievements and what they bring him.
//   - An achievement makes progress until the player can claim it ("activate"), for a reward and honour.
//   - Enough honour brings awards, and trophies ("cups").
//   - Three claimed achievements can be shown in the town: the showcase.
//
// The server counts the progress; the client reports what happens. During a visit, the module has the friend's museum.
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

// Tells the museum's objects in the town (achi_lobby.h) to read the module again: the showcase, the honour or the
// trophies have changed.
enum E_ACHI_LOBBY_MSG_ID { E_MSG_UPDATE_ACHI_SHOW, E_MSG_ACHI_UPDATE_ACHI_HONOR, E_MSG_ACHI_UPDATE_ACHI_CUP };
struct Achi_Lobby_Controller {
  static inline std::array<HandlerList<>, 3> recvSwitch;  // by E_ACHI_LOBBY_MSG_ID
};

struct AchievementStruct {
  explicit AchievementStruct(Ref<TAchiInfo> info);
  void UpdateAchiInfo(Ref<TAchiInfo> info);
  void UpdateProgress(int progress);                            // shows a hint if the player can claim it now
  bool IsActivated() const { return mAchiInfo->iGetTime > 0; }  // the player has claimed it

  int mAchiId;
  Ref<TAchiInfo> mAchiInfo;
  Row<TMuseum> mAchiCfg;  // null: the tables don't have it, and no window shows it
  bool CanGet = false;    // the player can claim it now

 private:
  void UpdateCanGet();
};

class Achievement_Module : public Module<Achievement_Module> {
 public:
  struct Museum {
    std::vector<AchievementStruct> totalAchiList;  // sorted: claimed ones (the latest first), claimable ones, others
    std::map<int, int> showList;                   // the showcase: achievements by their places from 1 to 3
    std::vector<int> HonorGetIDList;               // claimed awards of DT_HonorValue
    Records<TCupInfo> CupInfoList;                 // the trophies that the player has
    int HonorValue = 0;
    bool IsClaimed(const THonorValue& award) const;
  };
  struct ModuleData : Museum {                 // the museum that the windows show: during a visit, the friend's
    std::optional<Museum> ownMuseum;           // the player's museum during a visit; empty: there is no visit
    int activateAchiID = 0;                    // the achievement that was claimed last
    Records<TItemParam> activateAchiItemList;  // its reward

    Museum& OwnMuseum() { return ownMuseum ? *ownMuseum : *this; }  // the player's, also during a visit
    const AchievementStruct* Find(int achievement) const;           // null: none
    bool IsInShowcase(int achievement) const;
    Row<TMuseum> GetFromShowcase(int place) const;          // null: the place is empty
    std::vector<AchievementStruct> GetShowable() const;     // the claimed ones. Those of the showcase come first
    bool IsReached(const THonorValue& award) const;         // there is enough honour for it
    Row<THonorValue> NextAward() const;                     // the first unclaimed one, reached or not; null: none
    std::vector<Row<THonorValue>> GetSortedAwards() const;  // sorted: claimable, not reached, claimed
  };
  static constexpr int showcaseSize = 3;
  bool CanActivateCup(const TCup& cup);           // it is the player's next trophy, and he has the honour for it
  int GetMaxActivedAchiId();                      // the highest trophy (not achievement); 0: none
  static std::string StarTime(int64_t unixTime);  // the date as a text: "2021.03.07"

  void Refresh() { SendQueryMuseumReq(); }
  void SendQueryMuseumReq();
  // Reports something that may count for achievements. type: an EN_ACHI_TYPE. value: how often it happened, or how much
  // there was.
  static void SendAchiValuereq(int type, int value);
  void SendActivateAchiReq(int achievement);                        // claims an achievement
  static void GMSendActivateAchiReq(int achievement);               // for the debug tool
  void SendChangeShowreq(int achievement, int place);               // puts it into the showcase
  void SendGetHonorAwardReq(int award, bool hasWatchedAd = false);  // claims an award for honour. An ad doubles it
  static bool IsBeingClaimed(int award);                            // the award is requested, and there is no reply yet
  void SendActivateCupReq(int cup);                                 // takes a trophy

  // --- a visit to a friend
  void SetMuseumData(const Ref<TMsgRspQueryMuseum>& museum);  // shows the friend's museum; null: an empty one
  void EndVisit();  // shows the player's museum as it was, and requests it again

 private:
  void ClearData() override;
  void OnMuseum(const TMsgReqQueryMuseum&, const Ref<TMsgRspQueryMuseum>& reply);
  void OnProgress(const TMsgReqReportAchi&, const Ref<TMsgRspReportAchi>& reply);
  void OnActivated(const TMsgReqActivateAchi&, const Ref<TMsgRspActivateAchi>& reply);
  void OnShowcaseChanged(const TMsgReqChangeShowAchi&, const Ref<TMsgRspChangeShowAchi>& reply);
  void OnAward(const TMsgReqGetHonorAward& request, const Ref<TMsgRspGetHonorAward>& reply);
  void OnCupActivated(const TMsgReqActivateCup&, const Ref<TMsgRspActivateCup>& reply);
  void ShowMuseum(const TMsgRspQueryMuseum& museum);  // replaces the museum in the module's data
  static void SortAchiList(Museum& museum);
  static void UpdateTown();
  void PublishTrophy();  // tells the battle the player's highest trophy, which others see at his hero
};

// Shows a hint for each achievement that can be claimed, one after the other.
class AchieveHint_Module : public Module<AchieveHint_Module> {
 public:
  struct ModuleData {
    bool achiHitPanelIsOpen = false;
    std::vector<int> needShowList;  // achievements whose hints are still to be shown
  };
  void ShowAchiHitTips(int achievement);
  // Opens the window if hints are queued. Some may be left from before, since the window closes with its scene.
  void ShowQueued();
};
