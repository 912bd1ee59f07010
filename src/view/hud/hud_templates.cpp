#include "view/entity_templates.h"
#include "view/hud/event_name.h"
#include "view/hud/hero_hp_slider.h"
#include "view/hud/hp_change_text.h"

template <class C>
static void Add(const char* path) {
  Assets::AddTemplate(path, [](Node& root) {
    root.Add<Rectangle>();  // first: what stands in it is one, too
    root.Add<C>();
  });
}

void ListHud() {
  Add<HpSlider>("Prefab/UI/HpSlider");
  Add<HeroHpSlider>("Prefab/UI/HeroHpSlider");
  Add<HeroReviveSlider>("Prefab/UI/HeroReviveSlider");
  Add<HpChangeText>("Prefab/UI/HpChangeText");
  Add<CRoomObjEventName>("Prefab/Map/Goods/Event_Name");
}
