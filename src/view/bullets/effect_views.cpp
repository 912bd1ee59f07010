#include "view/bullets/effect_views.h"

#include "platform/engine/children.h"
#include "platform/engine/renderer.h"
#include "ui/widgets/effects.h"
#include "view/entity_templates.h"

void EffectView::BindView(Ref<BaseEntity> entity) {
  AutoDeleteView = AutoDelView;
  BaseEntityView::BindView(std::move(entity));
}

namespace {

struct LineView : EffectView {  // a warning on the floor, as long as its monster says
  Child<SpriteRenderer> line{this, "line"};
};

}  // namespace

// What is played once goes by itself. Areas end with their entity, and somebody holds the others.
void ListEffects() {
  Assets::AddTemplate<EffectView>("Effect/Area/");
  Assets::AddTemplate<EffectView>("Prefab/Monster/Bullet/");
  Assets::AddTemplate<LineView>("Prefab/Monster/Pev/Line_Pev");
  Assets::AddTemplate<ParticleSystem>("Effect/Held/");
  Assets::AddTemplate("Effect/", [](Node& root) {
    root.Add<ParticleSystem>();
    root.Add<AutoRelease>();
  });
}
