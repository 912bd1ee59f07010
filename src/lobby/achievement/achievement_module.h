// The player's museum. An achievement makes progress until the player can claim it ("activate"), for a reward and
// honour. Enough honour brings awards and trophies ("cups"). Three achievements can be shown in the town.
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

// Notifications for the museum's objects in the town (achi_lobby.h), which then read the module.
enum E_ACHI_LOBBY_MSG_ID { E_MSG_UPDATE_ACHI_SHOW, E_MSG_ACHI_UPDATE_ACHI_HONOR, E_MSG_ACHI_UPDATE_ACHI_CUP };
struct Achi_Lobby_Controller {
  static inline std::array<HandlerList<>, 3> recvSwitch;  // by E_ACHI_LOBBY_MSG_ID
};

struct AchievementStruct {
  explicit AchievementStruct(Ref<TAchiInfo> info);
  void UpdateAchiInfo(Ref<TAchiInfo> info);
  void UpdateProgress(int progress);  // shows the player a hint when the achievement can be claimed
  // The player has claimed it.
  bool IsActivated() const { return mAchiInfo->iGetTime > 0; }

  int mAchiId;
  Ref<TAchiInfo> mAchiInfo;
  Row<TMuseum> mAchiCfg;  // null: the tables don't know it, and no window shows it
  bool CanGet = false;    // the player can claim it now

 private:
  void UpdateCanGet();
};

class Achievement_Module : public Module<Achievement_Module> {
 public:
  struct Museum {
    std::vector<AchievementStruct> totalAchiList;  // sorted: claimed (the last one first), claimable, others
    std::map<int, int> showList;                   // the achievements in the town, by their places from 1 to 3
    std::vector<int> HonorGetIDList;               // claimed awards of DT_HonorValue
    Records<TCupInfo> CupInfoList;                 // the trophies that the player has
    int HonorValue = 0;
    bool IsClaimed(const THonorValue& award) const;
  };
  struct ModuleData : Museum {
    std::optional<Museum> own;                 // the player's museum, while the rest of this is a friend's
    int activateAchiID = 0;                    // the achievement that was claimed last
    Records<TItemParam> activateAchiItemList;  // its reward

    Museum& OwnMuseum() { return own ? *own : *this; }
    const AchievementStruct* Find(int achievement) const;   // null: none
    bool IsInShowcase(int achievement) const;               // in the town
    std::vector<AchievementStruct> GetShowable() const;     // the claimed ones. Those in the town come first
    bool IsReached(const THonorValue& award) const;         // there is enough honour for it
    Row<THonorValue> NextAward() const;                     // the first unclaimed one, reached or not; null: none
    std::vector<Row<THonorValue>> GetSortedAwards() const;  // sorted: claimable, not reached, claimed
  };
  static constexpr int showcaseSize = 3;          // for achievements in the town
  bool CanActivateCup(const TCup& cup);           // it is the player's next trophy, and he has the honour for it
  int GetMaxActivedAchiId();                      // the highest trophy (not achievement); 0: none
  static std::string StarTime(int64_t unixTime);  // "2021.03.07"

  void Refresh() { SendQueryMuseumReq(); }
  void SendQueryMuseumReq();
  // Reports something that may count for achievements: an EN_ACHI_TYPE, and how often or how much.
  static void SendAchiValuereq(int type, int value);
  void SendActivateAchiReq(int achievement);           // claims an achievement
  static void GMSendActivateAchiReq(int achievement);  // for the debug tool
  void SendChangeShowreq(int achievement, int place);  // shows it at this place of the town, from 1 to 3
  void SendGetHonorAwardReq(int award, bool doubled);  // claims an award for honour. Doubled: an ad was watched
  static bool IsBeingClaimed(int award);               // the award is requested, and there is no reply yet
  void SendActivateCupReq(int cup);                    // takes a trophy

  // --- a visit to a friend
  void SetMuseumData(const Ref<TMsgRspQueryMuseum>& museum);  // shows the friend's museum
  void EndVisit();                                            // shows the own one as it was, and requests it again

 private:
  void ClearData() override;
  void OnMuseum(const TMsgReqQueryMuseum&, const Ref<TMsgRspQueryMuseum>& answer);
  void OnProgress(const TMsgReqReportAchi&, const Ref<TMsgRspReportAchi>& answer);
  void OnActivated(const TMsgReqActivateAchi&, const Ref<TMsgRspActivateAchi>& answer);
  void OnShowcaseChanged(const TMsgReqChangeShowAchi&, const Ref<TMsgRspChangeShowAchi>& answer);
  void OnAward(const TMsgReqGetHonorAward& request, const Ref<TMsgRspGetHonorAward>& answer);
  void OnCupActivated(const TMsgReqActivateCup&, const Ref<TMsgRspActivateCup>& answer);
  void Apply(const TMsgRspQueryMuseum& museum);
  static void SortAchiList(Museum& museum);
  static void UpdateTown();
  void PublishTrophy();  // others see the highest trophy at the hero
};

// Shows a hint for each achievement that can be claimed, one after the other.
class AchieveHint_Module : public Module<AchieveHint_Module> {
 public:
  struct ModuleData {
    bool achiHitPanelIsOpen = false;
    std::vector<int> needShowList;  // queued achievements
  };
  void ShowAchiHitTips(int achievement);
  void ShowQueued();  // opens the window if there is something to show. The end of a scene closes it too early
};
