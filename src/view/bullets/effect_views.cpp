#include "view/bullets/effect_views.h"

#include "platform/engine/renderer.h"
#include "ui/widgets/effects.h"
#include "view/entity_templates.h"

void EffectView::BindView(Ref<BaseEntity> entity) {
  AutoDeleteView = AutoDelView;
  BaseEntityView::BindView(std::move(entity));
}

// What is played once goes by itself; areas end with their entity.
void ListEffects() {
  Assets::AddTemplate<EffectView>("Effect/Area/");
  Assets::AddTemplate("Effect/", [](Node& root) {
    root.Add<ParticleSystem>();
    root.Add<AutoRelease>();
  });
}
