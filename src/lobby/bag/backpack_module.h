// The player's bag, as the lobby server keeps it. The battle gets a copy of it with each change
// (battle/world/battle_run.h).
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "core/framework/module.h"
#include "lobby/bag/bag_ledger.h"
#include "proto/forward.h"
#include "shell/events/prop_data.h"

enum class OrginType : int16_t { Other, Battle };  // where several items at once come from

class BackPack_Module : public Module<BackPack_Module> {
 public:
  using Change = BagLedger::Change;
  static constexpr int shortcuts = 6;  // so many slots are at hand in town and run: 0 to 5
  static constexpr int stack = 99;     // so many of a kind lie in one slot

  struct ModuleData {
    std::vector<PropData> _Item;                       // one for each slot in use, in no order
    int GetItemCount(int id) const;                    // what he asked to take out counts as gone
    int GetAllItemCount(int id) const;                 // coins by their balance
    const PropData* At(int slot) const;                // null: nothing
    const PropData* Find(const PropData& item) const;  // where it lies by now. Null: it has gone
    int Left(const PropData& item) const { return ledger.Left(item); }

    BagLedger ledger;                            // what he has asked for
    std::vector<std::function<void()>> waiting;  // for things to lie still
    bool isStale = false;                        // the server's last list could not be read, or was refused
  };

  void Refresh() { SendPropAllDataReq(); }
  void SendPropAllDataReq();
  void LookAgain();                       // for whoever looks into it: asks for what did not come
  void PickUp(const PropData& item);      // what finds no place lies before the hero again
  Ref<Change> Use(const PropData& item);  // so many of it
  void Eat(PropData food);                // one, if the battle lets him
  bool Discard(const PropData& item);     // all of it, before the hero. False: it has gone, or he has it in hand
  // What he has earned (earnings.h). Until he has taken it, it is kept and not sent.
  void SendChangeItemReq(const std::vector<PropData>& props, OrginType orginType, bool isTaken = true);
  void OnEarned(const TMsgReqBatchChangeItemNum&, const Ref<TMsgResBatchChangeItemNum>&);
  static bool IsTool(int id);
  static bool IsWare(int id);  // it comes into the warehouse. A tool wears by itself, so it is none
  // What another feature asks for may come into the bag, too, and is not to be taken for something that he picks up.
  using Changes = std::vector<Ref<Change>>;
  Changes Expect(const std::vector<PropData>& items);
  void OnExpected(const Changes& changes, bool haveCome);
  // While things change their places, or a list is to tell what lies where, whoever names a place waits.
  void WhenStill(std::function<void()> then);
  void Move(const PropData& item, int to, bool isInBag);  // or else in the bar of what is at hand
  void SendPropSwapReq(int index1, int index2);
  void SendPropTidyReq();
  bool IsBackPackFull(int id, int count);     // for so many more of an item
  static std::optional<int> Capacity();       // slots; none: the data don't say
  void UpdateItemWear(const PropData& tool);  // of a run, which knows it by the slot that it had then

  void OnWorld(bool stands);  // with its hero, who has brought along what lay in the bag

 private:
  void OnCreate() override;
  void Forget() override;
  Ref<Change> TakeOut(Change::Kind kind, const PropData& item);
  void SendChange(const Ref<Change>& change);
  void LayDown(const Change& change);
  void GoOn();  // with what waits for things to lie still
  void EndMove(const Ref<Change>& move, bool isAnswered);
  void OnList(const TMsgReqBagList&, const Ref<TMsgRspBagList>& answer);
  void OnChanged(const TMsgReqGetItem&, const Ref<TMsgRspGetItem>& answer, const Ref<Change>& change);
  void OnSwapped(const TMsgReqSwapBagItem&, const Ref<TMsgRspSwapBagItem>& answer, const Ref<Change>& move);
  void OnTidied(const TMsgReqTidyBag&, const Ref<TMsgRspTidyBag>& answer, const Ref<Change>& move);
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& news);
  void Replace(const std::vector<Ref<TBagSlot>>& slots);
  void OnSwapBagItem(const TBagSlot& slot);
  void Take(const TChangeItem& change);
  void TellPicked(const PropData& item) const;
  void LieThereAgain(const PropData& item);
  void ThrowDown(const PropData& item);
  void Changed();  // tells the battle and the windows

  bool worldStands = false;
  std::vector<PropData> thrown;  // while there was none
};
