// Which of the curve classes with closed forms a curve belongs to.
#pragma once

class GCurve;

enum class CurveKind {
  line,
  arc,
  ellipse,
  helix,
  general,  // a spline or a curve of no class with a closed form
  unsound   // its type names a class that it isn't of
};

CurveKind getCurveKind(GCurve const& curve);
