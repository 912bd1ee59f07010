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
  struct Growth {  // in Time::Real()
    double nextStageTime;
    double nextQueryTime;  // when to request the animal again
  };
  struct Pasture {
    int usLevel = 1;
    Records<TAnimalSlot> vAnimal;
    std::map<int, Growth> growths;                  // by slot, without hungry and grown animals
    std::set<int> reaping;                          // slots whose animals the server has been asked to reap
    bool CanReap(const TAnimalSlot& animal) const;  // can be reaped
    int usShitNum = 0;                              // droppings
    int iFodderNum = 0;                             // in the store: animals eat from it by themselves
  };
  struct ModuleData : Pasture {
    E_RANGELAND_PANEL_TYPE CurrentType = E_RANGELAND_FEED;
    std::optional<Pasture> ownPasture;  // the player's ranch, while the rest of this is a friend's
  };

  void Refresh() { SendQueryPastureInfoReq(); }
  void SendQueryPastureInfoReq();
  void SendPastureUpReq();                          // buys the next level
  void SendPastureGrazeReq(int animal, int index);  // hatches an egg: `animal` is its item id, the index is always 0
  void SendPastureQueryOneReq(int slot);
  void SendPastureAddFodderReq(int count);
  void SendPastureFeedReq(int slot, int item, int cell);  // from this cell of the bag
  void SendPasturePickupShitReq();
  void SendPastureReapReq(int slot, bool isDouble);

  // Feeds an animal from this cell of the bag. False: it doesn't like the item, and gets nothing. Empty: it has grown
  // and eats no more, and the player sees a tip.
  std::optional<bool> Feed(const TAnimalSlot& animal, int item, int cell);
  void Reap(int slot);  // if the animal has grown. Offers an ad first, while there are ads left for today

  Ref<TAnimalSlot> GetAnimalSlotBySlotID(int slot);  // null: the slot is empty
  double NextStageTime(const TAnimalSlot& animal);   // the time of its next stage, in Time::Real()
  void RefreshDueAnimals();                          // requests animals whose next stage is due. In each rendered frame

  static Vector3 GetRandomPosInRangland();  // relative to the scene's ranch
  static bool IsHeroOnPasture();
  static void OpenRangelandPanel(E_RANGELAND_PANEL_TYPE page);
  // Hatches an egg: its animal grazes from now on. False: the hero isn't on the ranch, and the player sees a tip.
  static bool GrazeAnimation(int egg);

  // --- a visit to a friend
  void BeginVisit(const Ref<TMsgResQueryPastureInfo>& ranch);
  void EndVisit();  // shows the own ranch as it was, and requests its new state

 private:
  void OnCreate() override;
  void OnPasture(const TMsgReqQueryPastureInfo&, const Ref<TMsgResQueryPastureInfo>& answer);
  void OnUpgraded(const TMsgReqPastureUp&, const Ref<TMsgResPastureUp>& answer);
  void OnAnimalAdded(const TMsgReqPastureGraze&, const Ref<TMsgResPastureGraze>& answer);
  void OnAnimal(const TMsgReqPastureQueryOne&, const Ref<TMsgResPastureQueryOne>& answer);
  void OnFodderAdded(const TMsgReqPastureAddFodder&, const Ref<TMsgResPastureAddFodder>& answer);
  void OnFed(const TMsgReqPastureFeed&, const Ref<TMsgResPastureFeed>& answer);
  void OnPickedUp(const TMsgReqPasturePickupShit&, const Ref<TMsgResPasturePickupShit>& answer);
  void OnReaped(const TMsgReqPastureReap&, const Ref<TMsgResPastureReap>& answer);
  void OnZeroTime(const Ref<TMsgZeroTimeNotify>& news);
  void OnReapChoice(int slot, OptStatusEnum choice);
  void SetPasture(const TMsgResQueryPastureInfo& ranch);
  static void UpdateScene();
  void UpdateGrowth(const TAnimalSlot& animal);
  bool Replace(const Ref<TAnimalSlot>& animal);  // the one in the same slot; false: that slot was empty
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
  static void removeRecvHandler(E_Rangeland_LOBBY_MSG_ID id, const Listener& one) { recvSwitch[id].Remove(one); }
  static void removeRecvHandler(E_Rangeland_LOBBY_MSG_ID id) { recvSwitch[id].Clear(); }

 private:
  static inline std::array<HandlerList<E_Rangeland_LOBBY_MSG_ID, const Ref<TAnimalSlot>&>, 6> recvSwitch;
};
