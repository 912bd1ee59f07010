#include "battle/town/ad_offer.h"

#include "battle/entity/player.h"
#include "shell/post.h"

void OfferAd(Player& hero, BaseEntity& seller, LMEvent_ShowAdPopPanel offer) {
  hero.Stay(Stays::Decides);
  // Both may have left the world when the player answers.
  offer.CallBackInLogic = [player = Weak<Player>(&hero), thing = Weak<BaseEntity>(&seller)](OptStatusEnum) {
    if (player) player->Stay(Stays::Decides, false);
    if (auto* const sold = dynamic_cast<ContextThing*>(thing.Get())) sold->Withdraw();
  };
  X2MBridge::Post(std::move(offer));
}
