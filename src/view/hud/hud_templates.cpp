#include "view/entity_templates.h"
#include "view/hud/event_name.h"
#include "view/hud/hero_hp_slider.h"
#include "view/hud/hp_change_text.h"
#include "view/hud/text_tips.h"

void ListHud() {
  Assets::AddTemplate<TextTips>("Prefab/UI/TextTips");
  Assets::AddTemplate<TaskFinishTextTips>("Prefab/UI/TaskFinishTextTips");
  ListOnScreen<HpSlider>("Prefab/UI/HpSlider");
  ListOnScreen<HeroHpSlider>("Prefab/UI/HeroHpSlider");
  ListOnScreen<HeroReviveSlider>("Prefab/UI/HeroReviveSlider");
  ListOnScreen<HpChangeText>("Prefab/UI/HpChangeText");
  ListOnScreen<CRoomObjEventName>("Prefab/Map/Goods/Event_Name");
  ListOnScreen<CRoomObjEventTips>("Prefab/Map/Goods/Event_Tips");
  ListOnScreen<CRoomObjEventPreview>("Prefab/Map/Goods/Event_Rwd_Preview");
}
