// Which class shows whom. There are no template files: a path gives an object with the class that is listed for it, and
// with the children that the class names (platform/engine/children.h). Each folder lists its own classes.
#pragma once

#include "platform/engine/assets.h"
#include "platform/engine/node.h"

void ListEntityTemplates();  // all that a battle shows

void ListHud();            // view/hud: what hangs over somebody
void ListEffects();        // view/bullets
void ListBulletViews();    // view/bullets
void ListCreatureViews();  // view/creatures
void ListObjectViews();    // view/objects

// One class for a range of ids: ListViews<CRoomObjGoodView10300>("Prefab/Map/Goods/", 10300, 10303).
template <class View>
void ListViews(const std::string& prefix, int first, int last) {
  for (int id = first; id <= last; ++id) Assets::AddTemplate<View>(prefix + std::to_string(id));
}
template <class View>
void ListView(const std::string& prefix, int id) {
  ListViews<View>(prefix, id, id);
}

// For the other ids of a kind: ListOthers<MonsterView, HasCharacter>("Prefab/Monster/"). The beginning of the path ends
// with "/" or "_".
int IdAtEnd(std::string_view name);              // of "MonsterNode110001"; 0 for none
inline bool IsNumber(int id) { return id > 0; }  // there is one of each
bool HasCharacter(int id);                       // there is a row for it among the figures
template <class View, bool (*exists)(int id) = IsNumber>
void ListOthers(const std::string& beginning) {
  Assets::AddTemplate(beginning, [](Node& root) {
    if (exists(IdAtEnd(root.name)))
      root.Add<View>();
    else
      root.Destroy();
  });
}
