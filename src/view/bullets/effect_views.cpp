#include "view/bullets/effect_views.h"

#include "platform/engine/renderer.h"
#include "ui/widgets/effects.h"
#include "view/entity_templates.h"

void EffectView::BindView(Ref<BaseEntity> entity) {
  AutoDeleteView = AutoDelView;
  BaseEntityView::BindView(std::move(entity));
}

// What is played once goes by itself. Areas end with their entity, and somebody holds the others.
void ListEffects() {
  Assets::AddTemplate<EffectView>("Effect/Area/");
  Assets::AddTemplate<ParticleSystem>("Effect/Held/");
  Assets::AddTemplate("Effect/", [](Node& root) {
    root.Add<ParticleSystem>();
    root.Add<AutoRelease>();
  });
}
