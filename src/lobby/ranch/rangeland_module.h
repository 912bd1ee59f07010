// The ranch in the town: its animals, their droppings, and the store of fodder. The lobby server owns it. During a
// visit, this is the friend's ranch: then nothing can be done there, and replies about the player's own ranch are
// ignored.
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
enum E_RANGELAND_PANEL_TYPE { E_RANGELAND_UPGRADE, E_RANGELAND_FEED };  // the pages of the ranch's window

class Rangeland_Module : public Module<Rangeland_Module> {
 public:
  struct Growth {  // times by Time::RealNow()
    double nextStageTime;
    double nextQueryTime;  // when to request the animal again
  };
  struct Pasture {
    int usLevel = 1;
    Records<TAnimalSlot> vAnimal;                   // each has a slot of its own: iSlotID
    std::map<int, Growth> growths;                  // by slot. Hungry and grown animals don't grow, and aren't listed
    std::set<int> reaping;                          // slots of animals that are being reaped. A refresh clears the set
    int usShitNum = 0;                              // droppings
    int iFodderNum = 0;                             // fodder in the store. The animals eat from it by themselves
    bool CanReap(const TAnimalSlot& animal) const;  // it has grown, and isn't being reaped yet
  };
  struct ModuleData : Pasture {
    E_RANGELAND_PANEL_TYPE CurrentType = E_RANGELAND_FEED;
    std::optional<Pasture> ownPasture;  // during a visit: the player's own ranch. The fields above are the friend's
    bool isStale = false;               // the last request for the whole ranch was refused or lost
    std::set<int> reapedForAd;          // slots whose reaping for an ad has no reply yet
    int pendingPickUps = 0;             // droppings that are being picked up: requests without a reply
  };

  void Refresh() { SendQueryPastureInfoReq(); }
  void RefreshIfStale();  // requests the ranch again if isStale
  void SendQueryPastureInfoReq();
  void SendPastureUpReq();                // buys the next level
  void SendPastureGrazeReq(int eggItem);  // hatches an egg
  void SendPastureQueryOneReq(int slot);  // requests the newest state of one animal
  void SendPastureAddFodderReq(int count);
  void SendPastureFeedReq(int slot, int item, int bagCell);
  void SendPasturePickupShitReq();
  void SendPastureReapReq(int slot, bool isDouble = false);  // isDouble: the player has watched an ad for it

  // Feeds an animal with an item from this cell of the bag. False: it doesn't like the item, and gets nothing. Empty:
  // it has grown and doesn't eat any more, and the player sees a tip.
  std::optional<bool> Feed(const TAnimalSlot& animal, int item, int bagCell);
  void Reap(int slot);  // if the animal has grown. Offers an ad first, while there are ads left for today

  Ref<TAnimalSlot> GetAnimalSlotBySlotID(int slot);  // null: the slot is empty
  double NextStageTime(const TAnimalSlot& animal);   // of a fed animal, by Time::RealNow()
  void RefreshDueAnimals();                          // requests animals whose next stage is due. In each rendered frame

  static Vector3 GetRandomPosInRangland();  // relative to the scene's ranch
  static bool IsHeroOnPasture();
  static void OpenRangelandPanel(E_RANGELAND_PANEL_TYPE page);
  // Hatches an egg by SendPastureGrazeReq(). False: the hero isn't on the ranch, and the player sees a tip.
  static bool GrazeAnimation(int eggItem);

  // --- a visit to a friend
  void BeginVisit(const Ref<TMsgResQueryPastureInfo>& friendRanch);  // null: shows an empty ranch
  void EndVisit();  // shows the own ranch as it was, and requests its new state

 private:
  void OnCreate() override;
  void OnPasture(const TMsgReqQueryPastureInfo&, const Ref<TMsgResQueryPastureInfo>& reply);
  void OnUpgraded(const TMsgReqPastureUp&, const Ref<TMsgResPastureUp>& reply);
  void OnAnimalAdded(const TMsgReqPastureGraze&, const Ref<TMsgResPastureGraze>& reply);
  void OnAnimal(const TMsgReqPastureQueryOne&, const Ref<TMsgResPastureQueryOne>& reply);
  void OnFodderAdded(const TMsgReqPastureAddFodder&, const Ref<TMsgResPastureAddFodder>& reply);
  void OnFed(const TMsgReqPastureFeed&, const Ref<TMsgResPastureFeed>& reply);
  void OnPickedUp(const TMsgReqPasturePickupShit&, const Ref<TMsgResPasturePickupShit>& reply);
  void OnReaped(const TMsgReqPastureReap&, const Ref<TMsgResPastureReap>& reply);
  void OnZeroTime(const Ref<TMsgZeroTimeNotify>& notification);
  void OnReapChoice(int slot, OptStatusEnum choice);
  void RepeatLostReaping();
  void SetPasture(const TMsgResQueryPastureInfo& ranch);
  static void UpdateScene();
  void UpdateGrowth(const TAnimalSlot& animal);
  bool Replace(const Ref<TAnimalSlot>& animal);  // replaces the animal in its slot; false: the slot was empty
};

// Notifications for the ranch in the town's scene (ranch_land.h).
enum E_Rangeland_LOBBY_MSG_ID {
  E_MSG_UpdateAnimalNum,
  E_MSG_UpdateAllAnimals,  // with an animal: only this one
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
  static void removeRecvHandler(E_Rangeland_LOBBY_MSG_ID id, const Listener& listener) {
    recvSwitch[id].Remove(listener);
  }
  static void removeRecvHandler(E_Rangeland_LOBBY_MSG_ID id) { recvSwitch[id].Clear(); }  // all of this notification

 private:
  static inline std::array<HandlerList<E_Rangeland_LOBBY_MSG_ID, const Ref<TAnimalSlot>&>, 6> recvSwitch;
};
