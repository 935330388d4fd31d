#include "curves/CurveKind.h"

#include "pictor/curves/GArc.h"
#include "pictor/curves/GCylindricalHelix.h"
#include "pictor/curves/GEllipse.h"
#include "pictor/curves/GLine.h"

CurveKind getCurveKind(GCurve const& curve) {
  auto const checked = [&curve](ARuntimeClass const* runtimeClass, CurveKind kind) {
    return curve.isKindOf(runtimeClass) ? kind : CurveKind::unsound;
  };
  switch (curve.curveType()) {
    case 1:
      return checked(GLine::s_GetARunTimeClass(), CurveKind::line);
    case 2:
      return checked(GArc::s_GetARunTimeClass(), CurveKind::arc);
    case 3:
      return checked(GEllipse::s_GetARunTimeClass(), CurveKind::ellipse);
    case 6:
      return checked(GCylindricalHelix::s_GetARunTimeClass(), CurveKind::helix);
    default:
      return CurveKind::general;
  }
}
