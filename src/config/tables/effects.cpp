/*
 * Picks an effect's path: a filled sPath_cn in a Chinese build comes first, then a path set by
 * ResetFxPath(), then the row's sPath.
 */
#include "config/tables/effects.h"

#include <utility>

#include "core/config/build.h"

std::string CDT_Fx_Fx::GetFxPath(Row<TFx_fx> item) const {
  if (!item) return "";
  if (Build::IsChinaVer && !item->sPath_cn.empty()) return std::string(item->sPath_cn);
  const auto other = replaced.find(item.Get());
  return other == replaced.end() ? std::string(item->sPath) : other->second;
}
void CDT_Fx_Fx::ResetFxPath(Row<TFx_fx> item, std::string fxPath) { replaced[item.Get()] = std::move(fxPath); }
