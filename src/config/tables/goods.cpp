/*
 * Parses texts such as "Attack + 10" into a type and a signed number, and turns such data into an
 * icon name, a label and a value to show. Percentages are stored times 100 and divided again for
 * display. Water rows are found by their sCheckID.
 */
#include "config/tables/goods.h"

#include <algorithm>

#include "config/cells.h"

// Reads a text such as "Attack + 10".
GoodData CDT_Goods_Goods::GetGoodData(std::string_view text) {
  const auto parts = Split(text, ' ');
  const auto report = [&] {
    const std::string error = "error get goods:" + std::string(text);
    LogErrorOnce(error, error.c_str());
  };
  if (parts.size() != 3) report();  // a fourth part is an error, but the first three still count
  GoodData data;
  if (parts.size() < 3) return data;
  const auto number = ParseFloat(parts[2]);
  if (!number) {
    if (parts.size() == 3) report();
    return data;
  }
  data.goodType = parts[0];
  data.percent = parts[0].find('%') != parts[0].npos;
  FP value = FP::FromFloat(*number);
  if (data.percent) value *= 100;  // hundredths of a percent
  // Rounds up before the sign is applied, so "Attack - 2.1" gives -3. "Attack% + 10" gives 1000. A
  // sign other than + or - makes the value 0.
  data.value = int64_t(value.Ceil()) * GetSymbol(parts[1]);
  return data;
}
GoodShowData CDT_Goods_Goods::GetGoodShowData(const GoodData& data) {
  GoodShowData show;
  show.iconname = Format("Attr_{0}", data.goodType);
  show.goodType = DataTableMgr::Instance().getCommonAttrTextBySTID(show.iconname);
  show.symbol = data.value <= 0 ? "-" : "+";
  show.value = data.percent ? Format("{0}{1}", float(std::abs(data.value)) / 100.0f, "%") : Format("{0}", data.value);
  return show;
}
Row<TGoods_Water> CDT_Goods_Water::GetItemByID(std::string_view id) const {
  const auto rows = GetAllItems();
  if (rows.IsMissing()) LogLookupError("CDT_Goods_Water GetItemByID Error ", id);
  const auto found = std::ranges::find(rows, id, &TGoods_Water::sCheckID);
  return found == rows.end() ? nullptr : found;
}
