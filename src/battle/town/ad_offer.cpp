#include "battle/town/ad_offer.h"

#include "battle/entity/player.h"
#include "shell/post.h"

void OfferAd(Player& hero, BaseEntity& seller, LMEvent_ShowAdPopPanel offer) {
  hero.BlockMove(BlockReason::Dialog);
  // Both may have left the world when the player answers.
  offer.CallBackInLogic = [player = Weak<Player>(&hero), thing = Weak<BaseEntity>(&seller)](OptStatusEnum) {
    if (player) player->UnblockMove(BlockReason::Dialog);
    if (auto* const sold = dynamic_cast<Interactable*>(thing.Get())) sold->ReleaseButton();
  };
  X2MBridge::Post(std::move(offer));
}
