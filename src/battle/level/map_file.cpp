#include "battle/level/map_file.h"

#include <algorithm>

#include "battle/level/map_mgr.h"
#include "battle/world/battle_context.h"
#include "config/tables.h"
#include "config/tables/levels.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"
#include "platform/formats/xml.h"

// --- what the ids stand for

ERoomObjType CMapMgr::GetGoodType(int id) {
  if (id <= 0 || id == 99999 || id > 999999) return ERoomObjType::Empty;
  if (id >= 10900 && id <= 10999) return ERoomObjType::NeutralTrap;
  if (id < 99999) return ERoomObjType::Goods;
  if (id >= 160000 && id <= 169999) return ERoomObjType::Assist;
  if (id >= 200000 && id <= 299999) return ERoomObjType::MonsterEco;
  const int kind = id % 100000;
  return kind >= 50000 && kind <= 50999 ? ERoomObjType::Boss : ERoomObjType::Monster;
}
bool CMapMgr::IsMonster(int id) {
  const ERoomObjType type = GetGoodType(id);
  return type == ERoomObjType::Monster || type == ERoomObjType::Boss || type == ERoomObjType::Tower;
}

// From the editor's number of a tile to the id of its object. These are objects, monsters, and pits: a pit becomes one
// of its monsters by chance, or 0.
static int TmxID2EntityID(int tmxID, int themeID) {
  if (tmxID >= 1001 && tmxID <= 99998) return tmxID - 1;
  if (tmxID >= 100001 && tmxID <= 999998) return tmxID - 100000;
  if (tmxID >= 1000001 && tmxID <= 9999998) {
    return CDTMgr::Instance().DT_Stage_Monster.GetMonsterIdByPitId(tmxID - 1100000, themeID,
                                                                   BattleContext::Get().TeamCount());
  }
  return tmxID;
}

// --- rooms

static bool Contains(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }

const RoomLayerInfo* CRoomTmxInfo::GetBaseLayerInfo() const {
  const auto found =
      std::ranges::find_if(roomLayerInfos, [](const auto& layer) { return Contains(layer.LayerName, "obstacle"); });
  return found == roomLayerInfos.end() ? nullptr : &*found;
}
int CRoomTmxInfo::GetMonsterLayerCount() const {
  return int(
      std::ranges::count_if(roomLayerInfos, [](const auto& layer) { return Contains(layer.LayerName, "monster"); }));
}
static bool HasAny(const CRoomTmxInfo& room, bool (*test)(int id)) {
  return std::ranges::any_of(room.roomLayerInfos,
                             [&](const auto& layer) { return std::ranges::any_of(layer.RoomLayerMap, test); });
}
bool CRoomTmxInfo::IsMonsterRoom() const { return HasAny(*this, CMapMgr::IsMonster); }
bool CRoomTmxInfo::IsBossRoom() const { return HasAny(*this, CMapMgr::IsBoss); }

// --- the file

namespace {

class MapReader {
 public:
  MapReader(std::string_view text, int themeID) : document(text), themeID(themeID), cells(text.size()) {}
  LevelMap Read();

 private:
  // Reads the cells of a row one by one, from a column on.
  class Row {
   public:
    Row(std::string_view text, int column) : rest(text) {
      for (; column > 0; --column) NextCell();
    }
    int Next() {
      const std::string_view cell = NextCell();
      if (const auto number = ParseInt(cell)) return *number;
      throw Failure("damaged map: a cell holds \"" + std::string(cell.substr(0, 20)) + "\"");
    }

   private:
    std::string_view NextCell() {
      if (!rest) throw Failure("damaged map: a row is too short");
      const std::size_t comma = rest->find(',');
      const std::string_view cell = rest->substr(0, comma);
      if (comma == cell.npos)
        rest.reset();
      else
        rest->remove_prefix(comma + 1);
      return cell;
    }
    std::optional<std::string_view> rest;
  };

  // The rows of a layer. The text before the first line feed is no row.
  static std::vector<std::string_view> Rows(const XmlNode& layer) {
    const auto data = layer.Children("data");
    if (data.empty() || layer.Attribute("name").empty())
      throw Failure("damaged map: a layer without its name or its data");
    auto rows = Split(data[0].Text(), '\n');
    rows.erase(rows.begin());
    return rows;
  }

  void ReadBaseLayers(const std::vector<XmlNode>& layers);
  std::optional<CRoomTmxInfo> ReadRoomName(std::string_view name);
  void ReadRoom(const XmlNode& group);

  const XmlDocument document;
  const int themeID;
  const std::size_t cells;  // a file of this length can't have more
  LevelMap map;
};

LevelMap MapReader::Read() {
  const XmlNode root = document.Root();
  const int64_t width = ParseInt(root.Attribute("width")).value_or(0),
                height = ParseInt(root.Attribute("height")).value_or(0);
  if (root.Name() != "map" || width < 1 || height < 1 || std::size_t(width * height) > cells) {
    throw Failure(Format("damaged map: a size of {0} x {1}", width, height));
  }
  map.mapBase1_floor = map.mapBase2_wall = CellGrid(int(width), int(height));
  const auto layers = root.Children("layer");
  if (layers.empty()) throw Failure("地图中没有基础层");
  if (layers.size() != 2) Diagnostic::Error("地图中的基础层数量错误，必须有两层基础！名字中包含base1、base2");
  if (layers.size() < 2) throw Failure("damaged map: one base layer");
  ReadBaseLayers(layers);
  for (const XmlNode& group : root.Children("group")) ReadRoom(group);
  std::ranges::stable_sort(map.RoomTmxInfos, {}, [](const auto& room) { return room->RoomStartX + room->RoomStartY; });
  return std::move(map);
}

void MapReader::ReadBaseLayers(const std::vector<XmlNode>& layers) {
  const bool floorFirst = Contains(layers[0].Attribute("name"), "floor");
  const auto floor = Rows(layers[floorFirst ? 0 : 1]), objects = Rows(layers[floorFirst ? 1 : 0]);
  const std::size_t height = std::size_t(map.MapHeight());
  if (floor.size() != height + 1 || objects.size() != height + 1)
    throw Failure("damaged map: a base layer of another height");
  for (int y = 0; y < map.MapHeight(); ++y) {
    Row floorRow(floor[std::size_t(y)], 0), objectRow(objects[std::size_t(y)], 0);
    for (int x = 0; x < map.MapWidth(); ++x) {
      map.mapBase1_floor(x, y) = TmxID2EntityID(floorRow.Next(), themeID);
      map.mapBase2_wall(x, y) = TmxID2EntityID(objectRow.Next(), themeID);
    }
  }
}

// Reads a name such as "start_0_9_9_1_1_0_2_0_0_0_0_1_3": a label, the type, width and height, column and row, and four
// corridors. In some names, four numbers for the room map follow. The rest is a remark.
std::optional<CRoomTmxInfo> MapReader::ReadRoomName(std::string_view name) {
  const auto fields = Split(name, '_');
  const std::size_t ofRoom = 9, ofMap = 4, known = fields.size() > ofRoom + ofMap ? ofRoom + ofMap : ofRoom;
  if (fields.size() <= known) return std::nullopt;
  std::vector<int> numbers;
  for (std::size_t i = 1; i <= known; ++i) {
    if (const auto number = ParseInt(fields[i]))
      numbers.push_back(*number);
    else
      return std::nullopt;
  }
  CRoomTmxInfo room;
  room.RoomName = name;
  room.RoomType = ERoomType(numbers[0]);
  room.RoomWidth = numbers[1], room.RoomHeight = numbers[2];
  room.RoomStartX = numbers[3], room.RoomStartY = numbers[4];
  room.Corridor_E = numbers[5], room.Corridor_S = numbers[6], room.Corridor_W = numbers[7],
  room.Corridor_N = numbers[8];
  if (known > ofRoom) map.miniMap = {numbers[9], numbers[10], numbers[11], numbers[12]};
  return room;
}

void MapReader::ReadRoom(const XmlNode& group) {
  const std::string_view name = group.Attribute("name");
  const auto layers = group.Children("layer");
  const bool hasBase =
      std::ranges::any_of(layers, [](const auto& layer) { return Contains(layer.Attribute("name"), "obstacle"); });
  const bool isKnown = std::ranges::any_of(map.RoomTmxInfos, [&](const auto& room) { return room->RoomName == name; });
  auto room = ReadRoomName(name);
  if (!room || !hasBase || isKnown) {
    Diagnostic::Error("地图中没有房间组的配置信息:" + std::string(name));
    return;
  }
  const auto fits = [](int start, int size, int all) {
    return start >= 0 && size > 0 && size <= all && start <= all - size;
  };
  if (!fits(room->RoomStartX, room->RoomWidth, map.MapWidth()) ||
      !fits(room->RoomStartY, room->RoomHeight, map.MapHeight())) {
    throw Failure("damaged map: outside of it lies the room " + room->RoomName);
  }
  for (const XmlNode& layer : layers) {
    const auto rows = Rows(layer);
    if (rows.size() < std::size_t(room->RoomStartY + room->RoomHeight))
      throw Failure("damaged map: too few rows in " + room->RoomName);
    CellGrid cells(room->RoomWidth, room->RoomHeight);
    for (int y = 0; y < room->RoomHeight; ++y) {
      Row row(rows[std::size_t(room->RoomStartY + y)], room->RoomStartX);
      for (int x = 0; x < room->RoomWidth; ++x) cells(x, y) = TmxID2EntityID(row.Next(), themeID);
    }
    room->roomLayerInfos.push_back({std::string(layer.Attribute("name")), std::move(cells)});
  }
  map.RoomTmxInfos.push_back(std::make_shared<const CRoomTmxInfo>(std::move(*room)));
}

}  // namespace

std::optional<LevelMap> ReadLevelMap(std::string_view text, int themeID, std::string_view file) {
  try {
    return MapReader(text, themeID).Read();
  } catch (const std::exception& error) {
    Diagnostic::Error("{0}: {1}", file, error.what());
    return std::nullopt;
  }
}
