// Which view class belongs to which path of a template. There are no template files: loading a path makes an object
// with the listed class, and with the children that the class names (platform/engine/children.h). Each folder has a
// function that lists its classes.
#pragma once

#include "platform/engine/assets.h"
#include "platform/engine/node.h"

void RegisterEntityTemplates();  // calls all the others

void RegisterHudTemplates();     // view/hud: bars, labels and texts above entities
void RegisterEffectTemplates();  // view/bullets
void RegisterBulletViews();      // view/bullets
void RegisterCreatureViews();    // view/creatures
void RegisterObjectViews();      // view/objects

// One class for a range of ids: RegisterViews<BreakableBoxView>("Prefab/Map/Goods/", 10300, 10303).
template <class View>
void RegisterViews(const std::string& prefix, int first, int last) {
  for (int id = first; id <= last; ++id) Assets::AddTemplate<View>(prefix + std::to_string(id));
}
template <class View>
void RegisterView(const std::string& prefix, int id) {
  RegisterViews<View>(prefix, id, id);
}

// One class for all paths with this beginning that aren't listed by their id, such as
// RegisterDefaultView<AssistView, HasCharacter>("Prefab/Assist/"). The beginning ends with "/" or "_". `exists` tells
// for which ids there is a template.
int IdAtEnd(std::string_view name);               // "MonsterNode110001" → 110001; 0: the name ends without a number
inline bool IsValidId(int id) { return id > 0; }  // for `exists`: there is a template for each id
bool HasCharacter(int id);                        // for `exists`: the table Character_Char has this id
template <class View, bool (*exists)(int id) = IsValidId>
void RegisterDefaultView(const std::string& beginning) {
  Assets::AddTemplate(beginning, [](Node& root) {
    if (exists(IdAtEnd(root.name)))
      root.Add<View>();
    else
      root.Destroy();  // there is no such template
  });
}
