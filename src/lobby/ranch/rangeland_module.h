// The player's ranch as the lobby server tells it: who grazes there, what they leave behind, and their store of fodder.
// As long as he visits a friend it is the friend's, and nothing is asked of it.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <set>

#include "core/framework/module.h"
#include "platform/engine/space.h"
#include "platform/handler.h"
#include "proto/forward.h"
#include "proto/tars.h"

enum class OptStatusEnum;
enum E_RANGELAND_PANEL_TYPE { E_RANGELAND_UPGRADE, E_RANGELAND_FEED };  // the pages of its window

class Rangeland_Module : public Module<Rangeland_Module> {
 public:
  struct Growth {             // on the clock of Time::Real
    double nextStage, asked;  // the server is asked then
  };
  struct Pasture {
    int usLevel = 1;
    Records<TAnimalSlot> vAnimal;
    std::map<int, Growth> growths;                  // by their slots; who is hungry does not grow
    std::set<int> reaped;                           // slots: he has asked for that
    bool IsReady(const TAnimalSlot& animal) const;  // to be reaped
    int usShitNum = 0;                              // droppings
    int iFodderNum = 0;
  };
  struct ModuleData : Pasture {
    E_RANGELAND_PANEL_TYPE CurrentType = E_RANGELAND_FEED;
    std::optional<Pasture> own;  // while that is a friend's
  };

  void Refresh() { SendQueryPastureInfoReq(); }
  void SendQueryPastureInfoReq();
  void SendPastureUpReq();  // the next level, for its price
  void SendPastureGrazeReq(int animal, int index);
  void SendPastureQueryOneReq(int slot);
  void SendPastureAddFodderReq(int count);
  void SendPastureFeedReq(int slot, int item, int cell);  // from that place in the bag
  void SendPasturePickupShitReq();
  void SendPastureReapReq(int slot, bool isDouble);

  // Whether it likes that item, which it then gets out of that place in the bag; none: it is full, and says so.
  std::optional<bool> Feed(const TAnimalSlot& animal, int item, int cell);
  void Reap(int slot);  // if it has grown. An ad is offered first, as long as there are some

  Ref<TAnimalSlot> GetAnimalSlotBySlotID(int slot);  // or none
  double GrowsAt(const TAnimalSlot& animal);         // to its next stage, by Time::Real
  void AskWhoHasGrown();                             // while he is in the town, at home

  static Vector3 GetRandomPosInRangland();  // seen from the ranch
  static bool IsHeroOnPasture();
  static void OpenRangelandPanel(E_RANGELAND_PANEL_TYPE page);
  static bool GrazeAnimation(int egg);  // false: the hero stands elsewhere, and is told so

  // --- a visit to a friend
  void ShowFriends(const Ref<TMsgResQueryPastureInfo>& ranch);
  void ShowOwn();  // as it was, until the server has told it again

 private:
  void OnCreate() override;
  void OnQueried(const TMsgReqQueryPastureInfo&, const Ref<TMsgResQueryPastureInfo>& answer);
  void OnRaised(const TMsgReqPastureUp&, const Ref<TMsgResPastureUp>& answer);
  void OnGrazes(const TMsgReqPastureGraze&, const Ref<TMsgResPastureGraze>& answer);
  void OnQueriedOne(const TMsgReqPastureQueryOne&, const Ref<TMsgResPastureQueryOne>& answer);
  void OnFodder(const TMsgReqPastureAddFodder&, const Ref<TMsgResPastureAddFodder>& answer);
  void OnFed(const TMsgReqPastureFeed&, const Ref<TMsgResPastureFeed>& answer);
  void OnPickedUp(const TMsgReqPasturePickupShit&, const Ref<TMsgResPasturePickupShit>& answer);
  void OnReaped(const TMsgReqPastureReap&, const Ref<TMsgResPastureReap>& answer);
  void OnZeroTime(const Ref<TMsgZeroTimeNotify>& news);
  void OnReapChoice(int slot, OptStatusEnum choice);
  void Take(const TMsgResQueryPastureInfo& ranch);
  static void TellAll();
  void Learn(const TAnimalSlot& animal);
  bool Replace(const Ref<TAnimalSlot>& animal);  // false: nobody has its slot
};

// What the ranch in the town's scene hears of all this.
enum E_Rangeland_LOBBY_MSG_ID {
  E_MSG_UpdateAnimalNum,
  E_MSG_UpdateAllAnimals,  // or the one that comes with it
  E_MSG_UpdateShitNum,
  E_MSG_AddNewAnimals,
  E_MSG_VisitFriend,
  E_MSG_ExitVisitFriend
};
class Rangeland_Lobby_Controller {
 public:
  using Listener = Handler<E_Rangeland_LOBBY_MSG_ID, const Ref<TAnimalSlot>&>;
  static void addRecvHandler(E_Rangeland_LOBBY_MSG_ID id, const Listener& listener) { recvSwitch[id].Add(listener); }
  static void SendNotification(E_Rangeland_LOBBY_MSG_ID id, const Ref<TAnimalSlot>& animal = nullptr) {
    recvSwitch[id](id, animal);
  }

  // --- nothing here calls these
  static void removeRecvHandler(E_Rangeland_LOBBY_MSG_ID id, const Listener& one) { recvSwitch[id].Remove(one); }
  static void removeRecvHandler(E_Rangeland_LOBBY_MSG_ID id) { recvSwitch[id].Clear(); }

 private:
  static inline std::array<HandlerList<E_Rangeland_LOBBY_MSG_ID, const Ref<TAnimalSlot>&>, 6> recvSwitch;
};
