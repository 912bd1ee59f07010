/*
 * Writes the keys of a curve, in their order, as one line of text; the log shows the same rounded
 * numbers.
 */
#include "ui/widgets/custom_curve.h"

#include <cmath>

#include "core/log/diagnostic.h"
#include "platform/text.h"

// Despite its name, this rounds to two decimals.
double CustomCurve::ClampData(float value) { return std::nearbyint(double(value) * 100) / 100; }

std::string CustomCurve::ToCell() const {
  std::string text;
  for (const auto& key : curve.keys) {
    // The text is empty only before the first key, so the separator never stands in front.
    if (!text.empty()) text += "|";
    text += Format("{0};{1};{2};{3}", ClampData(key.time), ClampData(key.value), ClampData(key.inTangent),
                   ClampData(key.outTangent));
  }
  return text;
}

void CustomCurve::LogParam() const { Diagnostic::Log("曲线参数:" + ToCell()); }  // "parameters of the curve"
