#include "view/bullets/bullet_views.h"

#include "view/entity_templates.h"

void ListBulletViews() { ListOthers<BulletBaseView>("Prefab/Bullet/"); }
