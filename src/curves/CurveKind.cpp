#include "curves/CurveKind.h"

#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"

CurveKind getCurveKind(GCurve const& curve) {
  auto const checked = [&curve](ARuntimeClass const* runtimeClass, CurveKind kind) {
    return curve.isKindOf(runtimeClass) ? kind : CurveKind::unsound;
  };
  switch (curve.curveType()) {
    case GCT_LINE:
      return checked(GLine::s_GetARunTimeClass(), CurveKind::line);
    case GCT_ARC:
      return checked(GArc::s_GetARunTimeClass(), CurveKind::arc);
    case GCT_ELLIPSE:
      return checked(GEllipse::s_GetARunTimeClass(), CurveKind::ellipse);
    case GCT_HELIX:
      return checked(GCylindricalHelix::s_GetARunTimeClass(), CurveKind::helix);
    default:
      return CurveKind::general;
  }
}
