// Gives each entity of the logic its object in the scene. Main thread.
#pragma once

#include <map>

#include "battle/forward.h"
#include "platform/engine/assets.h"
#include "platform/engine/node.h"

class Image;
struct PropData;
enum class ETypeEntity;

class MarlGameViewMgr {
 public:
  static MarlGameViewMgr& Get();
  void CallAwake();  // a scene has loaded
  void CallDestroy();

  void BindView(Ref<BaseEntity> entity);
  void BindEffView(Ref<EffectEntity> entity, const std::string& path);
  void UnBindViewByID(int id);
  BaseEntityView* ViewOf(int id) const;
  BaseEntityView* HostView() const { return ViewOf(mHostID); }  // of the own hero; null for none
  void PropEntityPick(const PropData& prop);                    // for the bag

  void SendCreateLobbyEntity();  // what stands in the town's scene
  void CamDirectFocusTarget();
  void FinishZoom(float timeScale);

  // Pictures for the windows.
  static Ref<Sprite> GetItemIcon(std::string_view name);
  static void SetQualityFrame(Image* image, int qualityLevel);

 private:
  template <class View>
  void MakeView(Ref<BaseEntity> entity);
  Weak<Node> mEntRoot;
  int mHostID = -1;                            // of the own hero
  std::map<int, Ref<BaseEntityView>> ViewDic;  // by the entity's run-time id
};
