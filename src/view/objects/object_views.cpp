/*
 * Gives five folders a general view class; only the one for food sets AutoDeleteView.
 */
#include "view/objects/object_views.h"

#include "view/entity_templates.h"

void ListObjectViews() {
  ListOthers<BaseEntityView>("Prefab/Map/Goods/");
  ListOthers<BaseEntityView>("Resource/CreateSkill/");
  ListOthers<BaseEntityView>("Prefab/Mechanism/");
  ListOthers<BaseEntityView>("Prefab/Npc/");
  ListOthers<CGameObjFoodView>("Prefab/Food/");
}
