#include "battle/town/ad_offer.h"

#include "battle/entity/player.h"
#include "shell/post.h"

void OfferAd(Player& hero, BaseEntity& seller, LMEvent_ShowAdPopPanel offer) {
  hero.BlockMove(BlockReason::Dialog);
  // Runs when the player has answered. By then, both may have left the world.
  offer.CallBackInLogic = [hero = Weak<Player>(&hero), seller = Weak<BaseEntity>(&seller)](OptStatusEnum) {
    if (hero) hero->UnblockMove(BlockReason::Dialog);
    if (auto* const used = dynamic_cast<Interactable*>(seller.Get())) used->ReleaseButton();
  };
  X2MBridge::Post(std::move(offer));
}
