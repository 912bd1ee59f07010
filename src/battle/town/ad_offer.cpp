#include "battle/town/ad_offer.h"

#include "battle/entity/player.h"
#include "shell/post.h"

void OfferAd(Player& hero, BaseEntity& seller, LMEvent_ShowAdPopPanel offer) {
  hero.Stay(Stays::Decides);
  // By the time of the answer each of them may have gone.
  offer.CallBackInLogic = [player = Weak<Player>(&hero), thing = Weak<BaseEntity>(&seller)](OptStatusEnum) {
    if (player) player->Stay(Stays::Decides, false);
    if (auto* const sold = dynamic_cast<ContextThing*>(thing.Get())) sold->Withdraw();
  };
  X2MBridge::Post(std::move(offer));
}
