#include "shell/app/common_function.h"
#include "boot/client_windows.h"

#include <gmock/gmock.h>

#include "lobby/item_tips/item_tips_module.h"
#include "platform/date_time.h"
#include "platform/failure.h"
#include "support/config.h"
#include "support/engine.h"
#include "support/recorder.h"
#include "support/ui.h"

using testing::ElementsAre;

TEST(CommonFunction, ChecksIdentityNumbers) {
  struct {
    const char* number;
    bool valid;
  } const cases[] = {
      {"11010519491231002X", true},
      {"11010519491231002x", true},
      {" 440524188001010014 ", true},
      {"110105194912310021", false},
      {"01010519491231002X", false},
      {"10010519491231002X", false},
      {"11010519490230002X", false},
      {"1101051949123100X", false},
      {"11010519491231002Y", false},
      {"1101051949123100-X", false},
      {"", false},
  };
  for (const auto& [number, valid] : cases) EXPECT_EQ(CommonFunction::IsIdNumbValid(number), valid) << number;

  const DateTime today = DateTime::Of(2026, 5, 1);  // by months of 30 days
  for (const auto& [born, bracket] : std::map<const char*, int>{
           {"20080501", 2}, {"20080430", 1}, {"20100501", 4}, {"20100430", 2}, {"20180430", 4}, {"20180501", 5}}) {
    EXPECT_EQ(CommonFunction::IsIDNumberAdult(Format("110105{0}0021", born), today), bracket) << born;
  }
}

TEST(CommonFunction, ChecksAccountNames) {
  for (const char* right :
       {"a12345", "Abcdefghijklmnop_9", "a晨风小石头", "a晨风小石头晨风小石头晨风小石头云雀", "aéßЯ٣あ"}) {
    EXPECT_TRUE(CommonFunction::IsInputAccountValid(right)) << right;
  }
  for (const char* wrong : {"a1234", "1abcde", "Abcdefghijklmnop_90", "abc def", "abc'--x", "", "晨风小石头云", "a晨风",
                            "a晨风，小石头", "abcde😀"}) {
    EXPECT_FALSE(CommonFunction::IsInputAccountValid(wrong)) << wrong;
  }
}

TEST(CommonFunction, ShortensNumbersAndTexts) {
  for (const auto& [number, text] : std::map<int64_t, const char*>{
           {-5000, "-5000"}, {999, "999"}, {1234, "1.23K"}, {1999999, "1.99M"}, {1000000000000, "1.00T"}}) {
    EXPECT_EQ(CommonFunction::GetUnitStr(number), text);
  }
  EXPECT_EQ(CommonFunction::GetStringLen("abcd"), 2);
  EXPECT_EQ(CommonFunction::GetStringLen("a中b"), 2);
  EXPECT_EQ(CommonFunction::GetStringLen("a?"), 1);
  EXPECT_EQ(CommonFunction::SplitStrToLines("0123456789", 4), "0123\n4567\n89");
  EXPECT_EQ(CommonFunction::SplitStrToLines("中文字", 2), "中文\n字");
  EXPECT_EQ(CommonFunction::SplitStrToLines("a😀b😀", 2), "a😀\nb😀");
  EXPECT_EQ(CommonFunction::SplitStrToLines("", 4), "");
}

TEST(CommonFunction, ReadsDropsAndFindsTheWeaponOfALevel) {
  const auto drops = CommonFunction::ParseDropItemList("1;2001;5|2;3");
  ASSERT_EQ(drops.size(), 2);
  EXPECT_EQ(drops[0].iCount, 5);
  EXPECT_EQ(drops[1].iID * 10 + drops[1].iCount, 31);
  EXPECT_THROW(CommonFunction::ParseDropItemOne("7"), Failure);

  LoadConfig(
      "[Character_Char]\niID sStrengthen\n7 1;101|2;102|3;103\n"
      "[Character_Strengthen]\niID iStrengthenWeaponID\n101 80001\n102 80002\n103 0\n");
  for (const auto& [level, weapon] : {std::pair{0, 5}, {1, 80001}, {2, 80002}, {3, 80002}}) {
    EXPECT_EQ(CommonFunction::GetStrengthenWeaponID(7, level, 5), weapon) << level;
  }
}

TEST_F(UiTest, AnOpenItemTipShowsNewContent) {
  RegisterWindows();
  Recorder recorder;
  Node& slot = Node::Create("slot");
  ItemTips_Module::ShowItemTipInternal(5, &slot, 1, 2, ItemTipType::Item, "more");
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_ItemTip));
  ItemTips_Module::ShowItemTipCustom(&slot, 3, 4, "name", "content");
  EXPECT_THAT(Recorder::Take(), ElementsAre("news Mode_ItemTip_ReOpenUI"));
  const auto& tip = ItemTips_Module::GetModule().GetModuleData();
  EXPECT_EQ(
      Format("{0} {1} {2} {3} {4}", tip.itemID, tip.offsetX, tip.customName, tip.customContent, tip.addtionalContent),
      "5 3 name content more");
}

TEST(CommonFunction, CalculatesPointsOfBezierCurves) {
  const std::vector<TSVector2> points = {{0, 0}, {4, 8}, {8, 0}};
  EXPECT_EQ(CommonFunction::Bezier(0.5_fp, points), (TSVector2{4, 4}));
  EXPECT_EQ(CommonFunction::Bezier(0, points), points[0]);
  EXPECT_EQ(CommonFunction::Bezier(1, points), points[2]);
}
