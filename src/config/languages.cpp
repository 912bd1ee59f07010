#include "config/languages.h"

#include <memory>

#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/equipment.h"
#include "config/tables/events.h"
#include "config/tables/items.h"
#include "config/tables/levels.h"
#include "config/tables/skills.h"
#include "config/tables/texts.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "platform/formats/protobuf.h"

using namespace Protobuf;

namespace {

// A field of a row, and the column with its translation, in the sheet of the texts.
template <class T, class Text>
struct TranslatedField {
  std::string_view T::*field;
  std::string_view Text::*column;
};

// A copy of the loaded data. Translate() replaces the texts of one sheet, and EncodeBlob() returns the result as a
// config blob.
class Translation {
 public:
  explicit Translation(const TAllGameCfg& loaded) : config(loaded) {}
  TAllGameCfg config;

  // textKey: the field of a row that has the key of its texts. textsName and rowsName are for errors.
  template <class T, class Text>
  void Translate(const char* textsName, const char* rowsName, Sheet<T>& rows, const Sheet<Text>& texts,
                 int32_t T::*textKey, std::initializer_list<TranslatedField<T, Text>> fields) {
    if (texts.IsMissing()) return Diagnostic::Error("OnLangueChange allGameCfg Error {0}", textsName);
    if (rows.IsMissing()) return Diagnostic::Error("OnLangueChange allGameCfg Error {0}", rowsName);
    const auto translated = std::make_shared<std::vector<T>>(rows.begin(), rows.end());
    for (T& row : *translated) {
      const auto text = DataTableMgr::Instance().Find<Text>(row.*textKey);
      if (!text) continue;
      for (const auto& [field, column] : fields) row.*field = (*text).*column;
    }
    rows = Sheet<T>(translated->data(), translated->size());
    translatedRows.push_back(translated);
  }

  std::string EncodeBlob() const {
    std::string bytes;
    for (std::size_t i = 0; i < configSheets.size(); ++i) {
      // Sheets only differ in the type of their rows.
      const auto& rows = reinterpret_cast<const Sheet<char>*>(&config)[i];
      for (std::size_t row = 0; row < rows.size(); ++row) {
        AppendField(bytes, i + 1,
                    EncodeRow(configSheets[i], const_cast<char*>(rows.begin()) + row * configSheets[i].size));
      }
    }
    return bytes;
  }

 private:
  static std::string EncodeRow(const ConfigSheet& sheet, void* row) {
    std::string bytes;
    for (std::size_t i = 0; i < sheet.fields.size(); ++i) {
      const ConfigField& field = sheet.fields[i];
      if (field.isText) {
        if (!TextAt(row, field).empty()) AppendField(bytes, i + 1, TextAt(row, field));
      } else if (IntAt(row, field) != 0) {
        AppendVarint(bytes, (i + 1) << 3 | varint);
        AppendVarint(bytes, uint64_t(int64_t(IntAt(row, field))));
      }
    }
    return bytes;
  }
  std::vector<std::shared_ptr<void>> translatedRows;  // `config` points to them
};

}  // namespace

// clang-format off
// TEXTS translates a sheet: its table (for errors), the sheet, the sheet of its texts without the start "CommonText_",
// and the field with the key of a row's texts. Each TEXT is a field and, without "sCN_", the column of its translation.
#define TEXTS(table, sheet, texts, textKey) {                                                                         \
    using Own = T##sheet;                                                                                             \
    using Texts = TCommonText_##texts;                                                                                \
    data.Translate<Own, Texts>(#table " reptCommonText_" #texts, #table " rept" #sheet, data.config.rept##sheet,      \
                               data.config.reptCommonText_##texts, &Own::textKey, {
#define TEXT(field, column) {&Own::field, &Texts::sCN_##column},
#define END }); }

void OnLangueChange() {
  const TAllGameCfg* const loaded = DataTableMgr::Instance().AllGameCfg();
  if (!loaded) return;
  Translation data(*loaded);
  TEXTS(CDT_BossDialog, BossDialog, BossDialog, iID) TEXT(sContent, Content) TEXT(sMonsName, MonsName) END
  TEXTS(CDT_Buff_Alone, Buff_alone, Buff_alone, iID) TEXT(sNotes, Notes) END
  TEXTS(CDT_Character_Char, Character_Char, Char, iID)
    TEXT(sName, Name) TEXT(sTitle, Title) TEXT(sVerylong, Verylong) TEXT(sHeroIntro, HeroIntro) END
  TEXTS(CDT_Character_Skin, Character_Skin, Character_Skin, iID)
    TEXT(sName, Name) TEXT(sSkinIntro, SkinIntro) TEXT(sGainWay, GainWay) TEXT(sDescInTip, DescInTip) END
  TEXTS(CDT_Equip, Equip, Equip, iID) TEXT(sName, Name) TEXT(sDesc, Desc) END
  TEXTS(CDT_EquipPrefix, EquipPrefix, EquipPrefix, iID) TEXT(sPrefixName, Notes) END
  TEXTS(CDT_EquipAtlas, EquipAtlas, EquipAtlas, iID) TEXT(sAtlasName, Name) TEXT(sAtlasDesc, Desc) END
  TEXTS(CDT_Event_Body, Event_Body, Event_Body, iID) TEXT(sTitle, Title) END
  TEXTS(CDT_Event_Custom_Angel, Event_Custom_Angel, Event_Custom_Angel, iID)
    TEXT(sTitle, Title) TEXT(sDesc, Desc) TEXT(sOp1Text, Op1Text) TEXT(sOp2Text, Op2Text) END
  TEXTS(CDT_Event_Custom_Demon, Event_Custom_Demon, Event, iID)
    TEXT(sTitle, Name) TEXT(sDesc, Desc1) TEXT(sOpTexts, Desc2) END
  TEXTS(CDT_Event_Custom_Task, Event_Custom_Task, Event_Custom_Task, iID) TEXT(sDesc, Desc) END
  TEXTS(CDT_Hero_Intro, Hero_Intro, Hero_Intro, iID)
    TEXT(sModeName, ModeName) TEXT(sGoodAt, GoodAt) TEXT(sBadAt, BadAt) END
  TEXTS(CDT_Item, Item, Item, iID) TEXT(sName, Name) TEXT(sDec, Desc) TEXT(sDescInTip, DescInTip) END
  TEXTS(CDT_Relique_Relique, Relique_Relique, Relique, iID)
    TEXT(sName, Name) TEXT(sDesc, Desc) TEXT(sGetWay, GetWay) END
  TEXTS(CDT_Relique_Tab, Relique_Tab, ReliqueTab, iID) TEXT(sName, Name) END
  TEXTS(CDT_Relique_Draw, Relique_Draw, ReliqueDraw, iID) TEXT(sDrawName, DrawName) END
  TEXTS(CDT_Relique_Suit, Relique_Suit, ReliqueSuit, iSuitID) TEXT(sSuitName, SuitName) END
  TEXTS(CDT_Skill_Skill, Skill_skill, Skill, iID) TEXT(sSkillName, Name) TEXT(sSkillDesc, Desc) END
  TEXTS(CDT_Soldier_Slave, Soldier_slave, slave, iID)
    TEXT(sName, Name) TEXT(sDesc, Desc) TEXT(sBirthPlace, Place) TEXT(sRequire, Require)
    TEXT(sProbability, Probability) END
  TEXTS(CDT_Stage_Multi_Mode, Stage_Multi_Mode, Stage_Multi_Mode, iID)
    TEXT(sName, Name) TEXT(sTipsText, TipsText) END
  TEXTS(CDT_StepText, StepText, StepText, iID) TEXT(sDesc, Desc) END
  TEXTS(CDT_SystemLock, SystemLock, SystemLock, iID) TEXT(sname, name) TEXT(sDesc, Desc) END
  TEXTS(CDT_TaskInfo, TaskInfo, TaskInfo, iID) TEXT(sTaskDesc, TaskDesc) END
  DataTableMgr::Instance().Publish(data.EncodeBlob());
  CDTMgr::Instance().Reset();
}
// clang-format on
