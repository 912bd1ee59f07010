// The map of the level's rooms in a corner of the screen. It shows the rooms that the hero has visited, and those next
// to his room.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

enum class ERoomType;
struct CRoomRelation;
struct LMEvent_MapRelationData;

class MiniMapRoomItem : public Component {
 public:
  enum MiniRoomState { EHadBeen = 1, EUnlock, EUnknow };  // visited; next to the hero's room; not shown (never set)
  enum Side { West = 1, East, South, North };
  void InitRoomType(ERoomType type);
  void SetRoomState(MiniRoomState state);
  void SetCurRoomImage(bool bShow) { Img_cur->GetNode().SetActive(bShow); }
  void ShowAisle(Side side);  // this room's half of the corridor to its neighbour

 private:
  void Reset();
  void Show(Image& image, const std::string& path);
  Child<Image> Img_Room{this, "Img_Room"}, Img_n{this, "Img_n"}, Img_s{this, "Img_s"}, Img_w{this, "Img_w"},
      Img_e{this, "Img_e"}, Img_Type{this, "Img_Type"}, Img_cur{this, "Img_cur"};
  ERoomType eRoomType{};
};

class MiniMapPanel : public Component {
 public:
  void SetRoomRelation(const LMEvent_MapRelationData& level);  // a new level has begun
  // curName: the room of the hero. hadBeenNames: the rooms that he has visited.
  void SetRoomShow(const std::string& curName, const std::vector<std::string>& hadBeenNames);
  void ShowMapeName(const std::string& name);
  static void OnMapChangeThemeID(int themeID);  // changes the pictures of the sky, not those of the map

 private:
  void AddRoom(const CRoomRelation& room, Vector2 place);
  Child<Node> Panel_Base{this, "Panel_Base"};
  ChildList<MiniMapRoomItem> RoomItem{this, "RoomItem"};  // below Panel_Base, each at the place of its room
  Child<Text> Map_Name{this, "Map_Name"};
  std::map<std::string, Ref<CRoomRelation>> rooms;         // by name
  std::map<std::string, Weak<MiniMapRoomItem>> roomItems;  // by name
};
