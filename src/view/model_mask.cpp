#include "view/model_mask.h"

#include "platform/engine/renderer.h"

static void BuildFigure(Node& root) {
  ClipPlayer& body = *root.Add<ModelMask>().AnimatorBodyObj;
  for (const char* const name : {"Idle", "Run", "Victory", "Defeat"}) {
    const auto clip = Make<AnimationClip>();
    clip->loop = name == std::string_view("Idle") || name == std::string_view("Run");
    body.Add(name, clip);
  }
  body.defaultClip = "Idle";
}

void ListModels() {
  Assets::AddTemplate("ModelPrefab/", BuildFigure);
  Assets::AddTemplate<MeshRenderer>("Prefab/Weapon/");
}
